#include "shell/look/messenger.h"

#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTextEdit>

#include "shell/look/text_overlay.h"
#include "shell/look/toast_label.h"
#include "test_registry.h"

namespace {

struct TestMessenger {
  QMessageBox& box() { return *window.findChild<QMessageBox*>(); }
  QStringList buttons() {
    QStringList texts;
    for (const QAbstractButton* button : box().buttons())
      if (button->isVisible()) texts += button->text();
    return texts;
  }
  void press(const QString& text) {
    for (QAbstractButton* button : box().buttons())
      if (button->text() == text && button->isVisible()) return button->click();
  }

  QWidget window;
  UserSettings settings;
  Messenger messenger{window, settings};
};

}  // namespace

class MessengerTest : public QObject {
  Q_OBJECT
 private slots:
  void a_question_has_two_answers_and_a_way_out() {
    TestMessenger test;
    std::optional<bool> answer;
    const auto ask = [&] {
      answer.reset();
      test.messenger.message_box(
          {.text = ui_text("if a<b and c>d", "")},
          [&answer](std::optional<bool> accepted, const QString&) { answer = accepted; });
    };
    ask();
    QCOMPARE(test.box().windowTitle(), "Tips");
    QCOMPARE(test.box().textFormat(), Qt::PlainText);
    QCOMPARE(test.buttons(), QStringList({"ok", "cancel"}));
    test.press("ok");
    QCOMPARE(answer, std::optional(true));
    QTRY_VERIFY(!test.window.findChild<QMessageBox*>());
    ask();
    test.press("cancel");
    QCOMPARE(answer, std::optional(false));
    QTRY_VERIFY(!test.window.findChild<QMessageBox*>());
    ask();
    answer = true;
    QTest::keyClick(&test.box(), Qt::Key_Escape);
    QCOMPARE(answer, std::nullopt);
  }

  void a_note_takes_no_keys_from_whoever_types() {
    TestMessenger test;
    QLineEdit line(&test.window);
    test.window.show();
    line.setFocus();
    QVERIFY(QTest::qWaitForWindowActive(&test.window));
    test.messenger.show_tips(ui_text("Could not read it.", ""));
    QTest::keyClicks(QApplication::focusWidget(), "a b");
    QCOMPARE(line.text(), "a b");
    QCOMPARE(test.window.findChild<ToastLabel*>()->text(), "Could not read it.");
    line.clearFocus();
    test.messenger.show_tips(ui_text("Could not read it.", ""));
    QCOMPARE(test.box().text(), "Could not read it.");
  }

  void a_question_can_stand_at_a_point_and_take_a_text() {
    const QSize screen = QGuiApplication::primaryScreen()->availableGeometry().size();
    for (const QPoint& place : {QPoint(-50, -50), QPoint(400, 300), QPoint(5000, 5000)}) {
      TestMessenger test;
      QString typed;
      test.messenger.message_box(
          {.text = ui_text("Paste ?", ""), .no_icon = true, .place = place, .text_for_edit = "a"},
          [&typed](std::optional<bool>, const QString& text) { typed = text; });
      QVERIFY(QRect(QPoint(0, 0), screen).contains(test.box().frameGeometry()));
      if (place.x() == 400) QVERIFY(test.box().geometry().contains(place));
      test.box().findChild<QTextEdit*>()->insertPlainText("b");
      test.press("ok");
      QCOMPARE(typed, "ba");
    }
  }

  void any_number_of_answers() {
    TestMessenger test;
    std::optional<int> answer;
    test.messenger.message_box_multi(ui_text("Which?", ""),
                                     {ui_text("A", ""), ui_text("B", ""), ui_text("C", "")},
                                     [&answer](std::optional<int> index) { answer = index; });
    QCOMPARE(test.buttons(), QStringList({"A", "B", "C"}));
    test.press("C");
    QCOMPARE(answer, std::optional(2));
  }

  void a_toast_lies_across_the_window_and_goes() {
    TestMessenger test;
    test.window.resize(800, 410);
    test.settings.language = Language::Chinese;
    test.messenger.show_message(ui_text("Saved.", "已保存。"), 50, 2);
    test.messenger.show_message(ui_text("Far down", "Far down"), 50, 9);
    const QList<ToastLabel*> toasts = test.window.findChildren<ToastLabel*>();
    QCOMPARE(toasts[0]->text(), "已保存。");
    QCOMPARE(toasts[0]->pos(), QPoint(0, 200));
    QCOMPARE(toasts[0]->width(), 800);
    QCOMPARE(toasts[0]->textFormat(), Qt::PlainText);  // it may name a file or quote a service
    QCOMPARE(toasts[1]->geometry().bottom(), 409);
    QTRY_VERIFY(!test.window.findChild<ToastLabel*>());
  }

  void a_toast_takes_the_place_of_the_one_before() {
    TestMessenger test;
    test.window.resize(800, 410);
    test.window.show();
    for (const int place : {0, 2, 0})
      test.messenger.show_message(ui_text("Saved.", ""), 5000, place);
    QList<bool> shown;
    for (const ToastLabel* toast : test.window.findChildren<ToastLabel*>())
      shown += toast->isVisible();
    QCOMPARE(shown, QList<bool>({false, true, true}));
  }

  void the_large_text_shows_the_newest() {
    TestMessenger test;
    const auto overlay = [] {
      for (QWidget* each : QApplication::topLevelWidgets())
        if (qobject_cast<TextOverlay*>(each) && each->isVisible()) return each;
      return static_cast<QWidget*>(nullptr);
    };
    const auto shown = [&] { return overlay() ? overlay()->findChild<QLabel*>()->text() : ""; };
    for (const char* text : {"one", "two"}) test.messenger.set_top_text(text);
    QTRY_COMPARE(shown(), "two");
    test.messenger.set_top_text("three");
    QTRY_COMPARE(shown(), "three");
    TextOverlay other(&test.window);
    other.set_text("three");
    QCOMPARE(overlay()->mask(), other.mask());  // nothing is left of the earlier text
    other.hide();
    test.messenger.set_top_text({});
    QTRY_VERIFY(!overlay());
  }

  void the_large_text_can_be_moved_but_not_out_of_sight() {
    TestMessenger test;
    Messenger& messenger = test.messenger;
    QCOMPARE(messenger.top_text_place(), QPoint(10, 500));
    messenger.move_top_text({100, 200});  // before there is any
    messenger.set_top_text("85");
    const auto* overlay = test.window.findChild<TextOverlay*>();
    QTRY_VERIFY(overlay->isVisible());
    QCOMPARE(overlay->pos(), QPoint(100, 200));
    const int top = QRegion(overlay->mask()).boundingRect().top();
    messenger.set_top_text("program 85");  // another text does not jump
    QTRY_COMPARE(overlay->findChild<QLabel*>()->text(), "program 85");
    QCOMPARE(QRegion(overlay->mask()).boundingRect().top(), top);

    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const auto text_place = [overlay] {
      return QRegion(overlay->mask()).boundingRect().translated(overlay->pos());
    };
    constexpr int most = std::numeric_limits<int>::max();
    for (const QPoint& place : {QPoint(most, most), QPoint(-most, -most), QPoint(most, 100)}) {
      messenger.move_top_text(place);
      QVERIFY(screen.contains(text_place()));
      QCOMPARE(messenger.top_text_place(), overlay->pos());
    }
    QCOMPARE(overlay->y(), 100);
    QVERIFY(text_place().right() > screen.right() - 50);  // its window is wider than the text
    messenger.set_top_text("a long text of a program of the user");
    QTRY_COMPARE(overlay->findChild<QLabel*>()->text().size(), 36);
    QVERIFY(screen.contains(text_place()));
  }
};

const AddTest<MessengerTest> add("messenger_test");
#include "messenger_test.moc"
