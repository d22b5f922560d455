#include "canvas/canvas_widget.h"

#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTextEdit>

#include "base/files.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/test_canvas.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/canvas_image_window.h"
#include "canvas/windows/canvas_menu.h"
#include "canvas/windows/canvas_program_window.h"
#include "hanging_file.h"
#include "test_registry.h"

namespace {

// A canvas with a file in a project of its own.
struct FileCanvas : TestCanvas {
  FileCanvas() {
    host().state.folder_path = folder.path();
    if (!QDir().mkpath(folder.filePath("tools")) || !write_file(path, text)) qFatal("no file");
    scene().saving().take_file(path, text);
    scene().create_canvas_scene_content_from_py(text);
  }
  void type(const QString& letters) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    scene().edit().enter({line(1), -1});
    QTest::keyClicks(&view(), letters);
  }

  const QTemporaryDir folder;
  const QString path = folder.filePath("tools/net.py");
  const QByteArray text = "if a<b and c>d: x = 1\n";
};

}  // namespace

class CanvasWidgetTest : public QObject {
  Q_OBJECT
 private slots:
  void the_program_window_shows_the_file() {
    FileCanvas canvas;
    canvas.type("2");
    canvas.widget.show_program_window_content();
    const CanvasProgramWindow& window = *canvas.widget.program_window();
    QTRY_VERIFY(window.isVisible());
    const auto shown = [&window] { return window.findChild<QTextEdit*>()->toPlainText(); };
    QCOMPARE(shown(), "if a<b and c>d: x = 12\n");
    QCOMPARE(window.windowTitle(), canvas.path);

    QVERIFY(canvas.scene().saving().finish_writing());
    QVERIFY(write_file(canvas.path, "y = 2\n"));
    canvas.widget.show_program_window_content();
    QTRY_COMPARE(shown(), "y = 2\n");
    QVERIFY(QFile::remove(canvas.path));  // what the canvas still has comes back
    canvas.widget.show_program_window_content();
    QTRY_COMPARE(shown(), "if a<b and c>d: x = 12\n");
    QTRY_VERIFY(QFileInfo::exists(canvas.path));
  }

  void the_program_window_waits_for_no_disk() {
    FileCanvas canvas;
    canvas.type("2");
    const HangingFile hanging(canvas.path);
    if (!hanging) QSKIP("no file can be made to hang here");
    canvas.widget.show_program_window_content();
    const auto* edit = canvas.widget.program_window()->findChild<QTextEdit*>();
    QCOMPARE(edit->toPlainText(), "if a<b and c>d: x = 12\n");
  }

  void the_data_window_shows_the_data_as_they_are() {
    FileCanvas canvas;
    canvas.widget.current_json_save_path = canvas.folder.filePath("data.json");
    QVERIFY(write_file(canvas.widget.current_json_save_path, "{\"a\":  <b>1</b>"));
    for (int time = 0; time < 2; ++time) canvas.widget.show_json_window_content();
    const auto* edit = canvas.widget.json_window()->findChild<QTextEdit*>();
    QTRY_COMPARE(edit->toPlainText(), "{\"a\":  <b>1</b>");
  }

  void the_picture_window_shows_those_of_the_names_in_the_file() {
    FileCanvas canvas;
    const QImage picture(4, 4, QImage::Format_RGB32);
    for (const char* name : {"a.png", "x.png", "other.png"})
      QVERIFY(picture.save(canvas.folder.filePath(name)));
    const auto shown = [&canvas] {
      canvas.widget.show_image_source_window();
      const auto& list = *canvas.widget.image_window()->findChild<QListWidget*>();
      QStringList texts;
      for (int i = 0; i < list.count(); ++i) texts += list.item(i)->text();
      return texts;
    };
    canvas.host().state.pics_path = canvas.folder.filePath("missing");
    QTRY_VERIFY(shown().value(0).startsWith("No picture in "));
    canvas.host().state.pics_path = canvas.folder.path();
    QTRY_COMPARE(shown(), QStringList({"a.png", "x.png"}));
    QCOMPARE(canvas.widget.image_window()->windowTitle(), "Pictures in net.py");
  }

  void everything_speaks_the_users_language() {
    for (const Language language : {Language::English, Language::Chinese}) {
      TestCanvas host;
      host.host().state.language = language;
      CanvasWidget canvas(host.host());
      canvas.show();
      canvas.search_bar().open_singal_scene_text_search();
      canvas.resize_canvas();
      canvas.menu().open({});
      QStringList texts;
      for (const QAction* action : canvas.findChildren<QAction*>())
        texts += {action->text(), action->toolTip()};
      for (const QWidget* widget : canvas.findChildren<QWidget*>())
        for (const char* property : {"text", "placeholderText", "toolTip", "windowTitle"})
          texts += widget->property(property).toString();
      for (QString text : texts) {
        static const QRegularExpression names("ctrl|ok|cancel|\\.py|</?\\w+>",
                                              QRegularExpression::CaseInsensitiveOption);
        static const QRegularExpression english("[a-z]{2}");
        static const QRegularExpression chinese("\\p{Han}");
        const bool is_foreign =
            text.remove(names).contains(language == Language::Chinese ? english : chinese);
        QVERIFY2(!is_foreign, qPrintable(text));
      }
      QVERIFY(texts.size() > 60);
    }
  }

  void a_new_size_can_be_undone() {
    TestCanvas canvas("a = 1\n");
    canvas.scene().setSceneRect(0, 0, 812.7, 20000);
    canvas.widget.resize_canvas();
    auto* dialog = canvas.widget.findChild<QDialog*>();
    const QList<QSpinBox*> boxes = dialog->findChildren<QSpinBox*>();
    QCOMPARE(boxes[0]->value(), 812);
    QCOMPARE(boxes[1]->value(), 10000);
    boxes[0]->setValue(900);
    boxes[1]->setValue(600);
    dialog->accept();
    QCOMPARE(canvas.scene().sceneRect(), QRectF(0, 0, 900, 600));
    QCOMPARE(canvas.widget.undo_stack.undoText(), "Resize canvas to 900x600");
    canvas.widget.undo_stack.undo();
    QCOMPARE(canvas.scene().sceneRect(), QRectF(0, 0, 813, 20000));
  }

  void asks_before_unsaved_text_is_lost() {
    FileCanvas canvas;
    canvas.type("2");
    QVERIFY(QFile::rename(canvas.folder.filePath("tools"), canvas.folder.filePath("aside")));
    const auto close_and_answer = [&canvas](QMessageBox::StandardButton answer) {
      QVERIFY(!canvas.widget.close());
      auto* box = canvas.widget.findChild<QMessageBox*>();
      QVERIFY(box);
      box->button(answer)->click();
      QTRY_VERIFY(!canvas.widget.findChild<QMessageBox*>());
    };
    close_and_answer(QMessageBox::Cancel);
    QVERIFY(canvas.widget.isVisible());
    close_and_answer(QMessageBox::Yes);  // still in vain
    QVERIFY(canvas.widget.isVisible());
    close_and_answer(QMessageBox::No);
    QVERIFY(!canvas.widget.isVisible());
  }
};

const AddTest<CanvasWidgetTest> add("canvas_widget_test");
#include "canvas_widget_test.moc"
