#include "voice/word_completion.h"

#include <QPushButton>

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/voice_word_list_popup.h"

namespace {

// A canvas in front, while the voice input runs.
class SpokenCanvas : public TestCanvas {
 public:
  explicit SpokenCanvas(const QString& text) : TestCanvas(text), words(host()) {
    scene().words().complete_counter_zuheci = {
        {"name_of_port", 1}, {"name_on_chart", 3}, {"Name_plate", 2}, {"tide_table", 9}};
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
  }

  // The text cursor goes to "|" in line 1, which also begins with that text.
  CanvasCodeLineItem& type(const QString& text) {
    const LinePtr line = this->line(1);
    const int index = int(text.indexOf('|'));
    scene().document().set_text(line, QString(text).remove('|'));
    scene().changed_layer_lists_check_subitems_and_boundary();
    scene().edit().enter({line, index});
    return *scene().edit().in_edit_text_item;
  }
  VoiceWordListPopup* popup() { return widget.findChild<VoiceWordListPopup*>(); }
  QList<QPushButton*> buttons() {
    QList<QPushButton*> shown = popup()->findChildren<QPushButton*>();
    shown.removeIf([](const QPushButton* button) { return !button->isVisible(); });
    return shown;
  }

  WordCompletion words;

 private:
  VoiceInput& voice_input() override {
    static struct : VoiceInput {
      bool vosk_ready() const override { return true; }
    } listening;
    return listening;
  }
};

}  // namespace

class WordCompletionTest : public QObject {
  Q_OBJECT
 private slots:
  void words_are_offered_for_what_is_typed() {
    const QStringList names{"name_on_chart", "Name_plate", "name_of_port"};
    const struct {
      QString typed;
      QStringList words;
      bool no_del;
      QStringList offered;
    } cases[] = {{"x = na|", {}, false, names},
                 {"self.Na|", {}, false, names},
                 {"na |", {}, false, names},
                 {"name_of_port|", {}, false, {}},
                 {"na(|", {}, false, {}},
                 {"na|",
                  {"nail", "na", "name_of_port"},
                  false,
                  {"nail", "name_of_port", "name_on_chart", "Name_plate"}},
                 {"na|", {"na", "return "}, true, {"na", "return "}},
                 {"q|", QString("a b c d e f g h i j k l").split(' '), false,
                  QString("a b c d e f g h i j").split(' ')}};
    SpokenCanvas canvas("x\n");
    for (const auto& [typed, words, no_del, offered] : cases) {
      canvas.words.show_buquan_for_text_edit_2(canvas.type(typed), words, no_del);
      QCOMPARE(canvas.words.numbered_zuheci_buquan_words(), offered);
      QCOMPARE(canvas.popup()->isVisible(), !offered.isEmpty());
    }
    QCOMPARE(canvas.words.zuheci_buquan_text().split('\n').mid(7),
             QStringList({"98.   h", "i", "j"}));
  }

  void a_clicked_word_takes_the_place_of_what_is_typed() {
    SpokenCanvas canvas("x\n");
    canvas.words.show_buquan_for_text_edit_2(canvas.type("x = na| + 1"));
    const QSignalSpy picked(&canvas.words, &WordCompletion::word_picked);
    QTest::mouseClick(canvas.buttons()[1], Qt::LeftButton);
    QTest::keyClicks(QApplication::focusWidget(), ".b");
    QCOMPARE(canvas.scene().document().text(), "x = Name_plate.b + 1\n");
    QCOMPARE(picked.value(0).value(0), "Name_plate");
    QVERIFY(!canvas.popup()->isVisible());
  }
};

const AddTest<WordCompletionTest> add("word_completion_test");
#include "word_completion_test.moc"
