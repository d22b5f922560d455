#include "canvas/windows/canvas_data_window.h"

#include <QTextEdit>

#include "canvas/test_canvas.h"
#include "canvas/windows/scene_json.h"
#include "test_registry.h"

class CanvasDataWindowTest : public QObject {
  Q_OBJECT

 private slots:
  void markup_is_shown_as_text() {
    TestCanvas canvas;
    CanvasJsonWindow& window = *canvas.widget.json_window();
    window.setText("old");
    window.setText("if a<b and c>d:\n    pass");
    QCOMPARE(window.findChild<QTextEdit*>()->toPlainText(), "if a<b and c>d:\n    pass");
    QVERIFY(window.isWindow() && window.isHidden());
    QCOMPARE(window.geometry(), QRect(600, 0, 430, 800));
  }

  void a_canvas_comes_back_as_it_was_written() {
    const QString text = "x = '''\n\ta\n\f b'''\nif c:\n\td\n";
    const Result<Json> json = parse_json(canvas_scene_to_json(TestCanvas(text).scene()));
    QVERIFY(json.has_value());
    TestCanvas canvas("old\n");
    QVERIFY(canvas.widget.json_window()->set_items(*json).has_value());
    QCOMPARE(canvas.scene().document().text(), text);
  }
};

const AddTest<CanvasDataWindowTest> add("canvas_data_window_test");
#include "canvas_data_window_test.moc"
