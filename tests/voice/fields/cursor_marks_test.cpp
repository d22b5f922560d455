#include "voice/fields/cursor_marks.h"

#include <QClipboard>
#include <QLayout>
#include <QMenu>

#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/fields/voice_line_edit.h"

namespace {

// The marks and the field beside a canvas.
class MarkedCanvas : public TestCanvas {
 public:
  MarkedCanvas() : TestCanvas("tide = 1\nsea = 2\n") {
    widget.layout()->addWidget(field);
    widget.layout()->addWidget(label);
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    QGuiApplication::clipboard()->setText("old");
  }
  // In the line that takes words.
  void mark(int position) {
    host().dictation_target.for_words()->set_cursor_position(position);
    QTest::mouseClick(label, Qt::LeftButton);
  }
  void choose(const QString& entry) {
    QContextMenuEvent event(QContextMenuEvent::Mouse, {1, 1}, label->mapToGlobal(QPoint()));
    QCoreApplication::sendEvent(label, &event);
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    for (QAction* action : menu->actions())
      if (action->text() == entry) action->trigger();
    menu->close();
  }
  QString copied() {
    choose("Copy");
    return QGuiApplication::clipboard()->text();
  }

  VoiceLineEdit* field = new VoiceLineEdit(host(), "one\ntwo three");
  CursorMarks* label = new CursorMarks(host());
};

}  // namespace

class CursorMarksTest : public QObject {
  Q_OBJECT
 private slots:
  void copies_what_is_between_the_last_two_marks() {
    MarkedCanvas canvas;
    QTest::mouseClick(canvas.label, Qt::LeftButton);  // nothing takes words
    QCOMPARE(canvas.label->text(), "Cursor Position: [], []");
    canvas.field->setFocus();
    canvas.mark(0);
    QCOMPARE(canvas.copied(), "old");
    canvas.mark(7);
    QCOMPARE(canvas.label->text(), "Cursor Position: [0, 0, 0], [1, 3, 7]");
    QCOMPARE(canvas.copied(), "one\ntwo");
    canvas.mark(4);
    QCOMPARE(canvas.copied(), "two");
    canvas.choose("Clear");
    QCOMPARE(canvas.label->text(), "Cursor Position: [], []");
    QCOMPARE(canvas.copied(), "two");
  }

  void marks_keep_their_places_when_the_text_changes() {
    MarkedCanvas canvas;
    canvas.field->setFocus();
    canvas.mark(4);
    canvas.mark(7);
    canvas.field->set_cursor_position(0);
    QTest::keyClicks(canvas.field, "more ");
    QCOMPARE(canvas.copied(), "two");
    canvas.label->delete_text_between_positions();
    QCOMPARE(canvas.field->toPlainText(), "more one\n three");
    QCOMPARE(canvas.label->text(), "Cursor Position: [], []");
    canvas.field->undo();
    QCOMPARE(canvas.field->toPlainText(), "more one\ntwo three");
  }

  void marks_count_only_in_their_own_line() {
    MarkedCanvas canvas;
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.mark(0);
    canvas.mark(4);
    QCOMPARE(canvas.copied(), "tide");
    canvas.scene().edit().enter({canvas.line(2), 0});
    QGuiApplication::clipboard()->setText("old");
    QCOMPARE(canvas.copied(), "old");
    canvas.mark(3);
    QCOMPARE(canvas.copied(), "old");
    canvas.mark(0);
    QCOMPARE(canvas.copied(), "sea");
  }
};

const AddTest<CursorMarksTest> add("cursor_marks_test");
#include "cursor_marks_test.moc"
