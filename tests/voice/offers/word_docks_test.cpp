#include "voice/offers/word_docks.h"

#include <QDockWidget>
#include <QMainWindow>

#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/fields/voice_line_edit.h"

class WordDocksTest : public QObject {
  Q_OBJECT
 private slots:
  void they_wait_until_they_are_wanted() {
    TestCanvas canvas;
    QMainWindow window;
    window.show();
    for (const auto make : {make_dock_widget_buquan, make_dock_widget_zuheci}) {
      const QDockWidget* dock = make(canvas.host(), &window);
      QCoreApplication::processEvents();
      QVERIFY(dock->isFloating() && !dock->isVisible());
    }
  }

  void signs_are_listed_by_their_number_and_words_cannot_be_changed() {
    TestCanvas canvas;
    QMainWindow window;
    const QDockWidget* sign_dock = make_dock_widget_buquan(canvas.host(), &window);
    auto* signs = static_cast<VoiceLineEdit*>(sign_dock->widget());
    const QStringList lines = signs->toPlainText().split('\n');
    QCOMPARE(lines.size(), 17);
    QCOMPARE(lines[0], "1. =\t18. >=\t35. |");
    QCOMPARE(lines[13], "14. !=\t31. ->");
    QTest::keySequence(signs, QKeySequence::Undo);
    QCOMPARE(signs->toPlainText().split('\n'), lines);
    QCOMPARE(numbered_from_1({"if :", "%1"}), "1. if :\n2. %1");

    const QDockWidget* dock = make_dock_widget_zuheci(canvas.host(), &window);
    set_zuheci_text(*dock, "self.name\nself.draught");
    QTest::keyClicks(dock->widget(), "a");
    QTest::keySequence(dock->widget(), QKeySequence::Undo);
    QCOMPARE(static_cast<VoiceLineEdit*>(dock->widget())->toPlainText(), "self.name\nself.draught");
  }
};

const AddTest<WordDocksTest> add("word_docks_test");
#include "word_docks_test.moc"
