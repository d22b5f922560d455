#include "canvas/completion/picked_word.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// Notes what would be offered.
class NotedWords : public WordHelpers {
 public:
  QString offer;
  int offers = 0;
  QStringList homophones;

  void show_buquan_for_text_edit_2(VoiceEditTarget&, const QStringList& words,
                                   bool no_del) override {
    offer = words.join(' ') + (no_del ? "|no_del" : "");
    ++offers;
  }
  void hide_words() override { offer = "hidden"; }
  bool take_first_word(const VoiceEditTarget&) override { return takes_first; }
  bool takes_first = false;
  QStringList now_homophones() const override { return homophones; }
};

class WordCanvas : public TestCanvas {
 public:
  // With the first line in edit.
  explicit WordCanvas(const QString& text, int index = -1) : TestCanvas(text) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    view().setFocus();
    scene().edit().enter({line(1), index});
    host().shared_completion.all_words_to_complete = {"print", "private", "Prime",
                                                      "print", "pr",      "other"};
  }
  CanvasCodeLineItem& item() { return *scene().edit().in_edit_text_item; }
  void show_completions(const WordOffer& offer = {}) {
    scene().completion().show_completions(item(), offer);
  }

  NotedWords words;

 private:
  WordHelpers& word_helpers() override { return words; }
};

QStringList letters(const char* text) { return QString(text).split(' '); }

}  // namespace

// Words that are offered for what is typed, and how they come into the line.
class LineCompletionTest : public QObject {
  Q_OBJECT

 private slots:
  void gives_way_to_a_suggestion() {
    WordCanvas canvas("pri\n");
    canvas.show_completions();
    QCOMPARE(canvas.words.offers, 1);
    canvas.suggest("nt()");
    QCOMPARE(canvas.words.offer, "hidden");
    canvas.show_completions();
    QCOMPARE(canvas.words.offers, 1);
  }

  void offers_what_could_be_typed_there() {
    const std::pair<WordOffer, QString> cases[] = {
        {{}, "print private Prime"},
        {{WordOffer::Statements},
         "if : elif : else : for : while : return  self. print(\"\",) break try : except : def : "
         "class : pass continue|no_del"},
        {{.words = letters("a b c")}, "a b c"},
        {{.words = letters("a b c"), .no_del = true}, "a b c|no_del"},
    };
    WordCanvas canvas("x = pr\n");
    for (const auto& [offer, words] : cases) {
      canvas.show_completions(offer);
      QCOMPARE(canvas.words.offer, words);
    }
    canvas.scene().posline = nullptr;
    canvas.words.offers = 0;
    canvas.show_completions();
    QCOMPARE(canvas.words.offers, 0);
  }

  void tab_indents_only_when_it_takes_no_word() {
    WordCanvas canvas("x\n");
    canvas.words.takes_first = true;
    QTest::keyClick(&canvas.view(), Qt::Key_Tab);
    QCOMPARE(canvas.scene().document().text(), "x\n");
    QTest::keyClick(&canvas.view(), Qt::Key_Backtab, Qt::ShiftModifier);
    canvas.words.takes_first = false;
    QTest::keyClick(&canvas.view(), Qt::Key_Tab);
    QCOMPARE(canvas.scene().document().text(), "    x\n");
  }

  void who_types_is_offered_words_once_he_pauses() {
    WordCanvas canvas("x = \n");
    canvas.words.homophones = {"pea"};  // of an earlier word
    QTest::keyClicks(&canvas.view(), "pri");
    QCOMPARE(canvas.words.offers, 0);
    QTRY_COMPARE(canvas.words.offer, "print private Prime");
    QCOMPARE(canvas.words.offers, 1);
    QTest::keyClick(&canvas.view(), Qt::Key_Shift, Qt::ShiftModifier);
    QTest::keyClick(&canvas.view(), Qt::Key_Alt, Qt::AltModifier);
    QCOMPARE(canvas.words.offer, "print private Prime");
    QTest::keyClicks(&canvas.view(), "v");
    QTRY_COMPARE(canvas.words.offer, "private");
  }

  void only_names_in_the_code_are_completed() {
    const std::pair<QString, bool> cases[] = {{"x = p|", true},        {"x = p| + 1", true},
                                              {"x = p|q", false},      {"# p|", false},
                                              {"x = 'p|", false},      {"x = 'a' + p|", true},
                                              {"x = f'{p|}'", true},   {"x = f'{a} p|'", false},
                                              {"x = '''p|'''", false}, {"x = '''{p|'''", true}};
    for (const auto& [text, is_offered] : cases) {
      WordCanvas canvas(QString(text).remove('|') + '\n', int(text.indexOf('|')));
      canvas.show_completions();
      QVERIFY2((canvas.words.offer != "hidden") == is_offered, qPrintable(text));
    }
  }

  void offered_words_go_when_they_do_not_fit_any_more() {
    const auto click_at = [](WordCanvas& canvas, int number) {
      const LinePtr line = canvas.line(number);
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {},
                        canvas.view().mapFromScene(line->left() + 9, line->top() + line->h / 2));
    };
    const auto press = [](int key, Qt::KeyboardModifiers held = {}) {
      return [=](WordCanvas& canvas) { QTest::keyClick(&canvas.view(), Qt::Key(key), held); };
    };
    const std::pair<const char*, std::function<void(WordCanvas&)>> ends[] = {
        {"Enter", press(Qt::Key_Return)},
        {"Escape", press(Qt::Key_Escape)},
        {"another line", press(Qt::Key_Down)},
        {"another place", press(Qt::Key_Left)},
        {"Delete", press(Qt::Key_Delete)},
        {"marked text", press(Qt::Key_Left, Qt::ShiftModifier)},
        {"marked lines", press(Qt::Key_Down, Qt::ShiftModifier)},
        {"a blank", press(Qt::Key_Space)},
        {"undo", press(Qt::Key_Z, Qt::ControlModifier)},
        {"Tab", press(Qt::Key_Tab)},
        {"an input method",
         [](WordCanvas& canvas) {
           QInputMethodEvent event("ni", {});
           QCoreApplication::sendEvent(&canvas.view(), &event);
         }},
        {"a click into the line", [&](WordCanvas& canvas) { click_at(canvas, 1); }},
        {"a click elsewhere", [&](WordCanvas& canvas) { click_at(canvas, 2); }},
        {"another widget", [](WordCanvas& canvas) { canvas.view().clearFocus(); }},
        {"the end of the edit", [](WordCanvas& canvas) { canvas.scene().edit().leave(); }},
    };
    for (const bool is_shown : {true, false}) {  // or is just about to be
      for (const auto& [name, end] : ends) {
        WordCanvas canvas("x = p\ny\n");
        QTest::keyClicks(&canvas.view(), "r");
        if (is_shown) QTRY_COMPARE(canvas.words.offer, "print private Prime");
        end(canvas);
        QVERIFY2(canvas.words.offer == "hidden", name);
        const int offers = canvas.words.offers;
        QTest::qWait(60);  // nothing may come
        QVERIFY2(canvas.words.offers == offers, name);
      }
    }
  }

  void heard_words_come_first_and_commands_last() {
    WordCanvas canvas("x = p\n");
    SharedCompletion& shared = canvas.host().shared_completion;
    canvas.words.homophones = {"pea"};
    shared.voice_similar_words = {"Add.", "pay", "Add."};
    shared.new_add_words_to_complete = {"part", "part", "p1", "p2"};
    canvas.show_completions();
    QCOMPARE(canvas.words.offer, "pea pay Add. part p1 p2 print private Add. Del. Del..");
    QCOMPARE(shared.voice_similar_words, letters("pay Add."));
  }

  void a_picked_word_replaces_the_fragment_before_the_cursor() {
    const struct {
      QString before, word, after;  // "|" is the text cursor
      bool no_del = false;
    } cases[] = {{"x = pri|", "print", "x = print|"},
                 {"x = pri|(1)", "print", "x = print|(1)"},
                 {"x = pri  |", "print", "x = print|"},
                 {"os.pa|", "path", "os.path|"},
                 {"x = |", "print", "x = print|"},
                 {"x = e\u0301😀|", "été", "x = été|"},
                 {"|", "if :", "if |:"},
                 {"|", "print(\"\",)", "print(\"\",|)"},
                 {"|", "return ", "return |"},
                 {"|", "len()", "len()|"},
                 {"pri|", "Add.", "pri|"},
                 {"pri|", "Del..", "pri|"},
                 {"ab.b ab  |", "abc", "ab.b abc|"},
                 {"x |", "y", "x y|", true}};
    for (const auto& [before, word, after, no_del] : cases) {
      const QString old_text = QString(before).remove('|') + '\n';
      WordCanvas canvas(old_text, int(before.indexOf('|')));
      put_in_word(canvas.item(), word, no_del);
      const QString text = canvas.scene().document().text();
      QCOMPARE(text.chopped(1).insert(canvas.item().textCursor().position(), '|'), after);
      canvas.scene().undo().undo();
      QCOMPARE(canvas.scene().document().text(), old_text);
    }
  }
};

const AddTest<LineCompletionTest> add("line_completion_test");
#include "line_completion_test.moc"
