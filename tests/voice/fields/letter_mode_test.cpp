#include "voice/fields/letter_mode.h"

#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>

#include "test_registry.h"

class LetterModeTest : public QObject {
  Q_OBJECT
 private slots:
  void alt_is_for_words_and_letters_follow_it() {
    QMainWindow window;
    QMenu* menu = window.menuBar()->addMenu("&File");
    menu->addAction("New");
    auto* edit = new QLineEdit;
    window.setCentralWidget(edit);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    edit->setFocus();
    QWindow* keyboard = window.windowHandle();
    const auto tap = [&] { QTest::keyClick(keyboard, Qt::Key_Alt); };

    LetterMode mode;
    QString modes;
    connect(&mode, &LetterMode::changed, &mode,
            [&] { modes += mode.letter_mode_on() ? "letters " : "words "; });
    tap();
    QVERIFY(!edit->hasFocus());  // as everywhere, while nobody speaks
    tap();
    edit->setFocus();

    mode.begin();
    tap();
    QVERIFY(edit->hasFocus());
    QCOMPARE(modes, "letters ");
    QTest::keyPress(keyboard, Qt::Key_Alt, Qt::AltModifier);
    QCOMPARE(modes, "letters words ");
    QTest::keyRelease(keyboard, Qt::Key_Shift);
    QTest::keyRelease(keyboard, Qt::Key_Alt);
    QCOMPARE(modes, "letters words letters ");

    // With a letter it opens a menu.
    modes.clear();
    QTest::keyPress(keyboard, Qt::Key_Alt, Qt::AltModifier);
    QTest::keyClick(keyboard, Qt::Key_F, Qt::AltModifier);
    QVERIFY(menu->isVisible());
    menu->hide();
    QTest::keyRelease(keyboard, Qt::Key_Alt);
    QCOMPARE(modes, "words letters ");

    // The window manager has taken the other key, and with it the release.
    modes.clear();
    QTest::keyPress(keyboard, Qt::Key_Alt, Qt::AltModifier);
    QMainWindow other;
    other.show();
    QVERIFY(QTest::qWaitForWindowActive(&other));
    QCOMPARE(modes, "words letters ");
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));

    mode.switch_letter_and_word();
    QVERIFY(!mode.letter_mode_on());
    tap();
    QVERIFY(mode.letter_mode_on());
    mode.end();
    tap();
    QVERIFY(!mode.letter_mode_on());
  }
};

const AddTest<LetterModeTest> add("letter_mode_test");
#include "letter_mode_test.moc"
