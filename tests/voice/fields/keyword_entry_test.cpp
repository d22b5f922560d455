#include "voice/fields/keyword_entry.h"

#include "canvas/completion/picked_word.h"
#include "test_registry.h"
#include "voice/spoken_canvas.h"
#include "voice/words/word_tables.h"

namespace {

// The field with this text, "|" being the cursor.
class PickingField : public VoiceField {
 public:
  using VoiceField::VoiceField;

  void set(const QString& text) {
    field.edit_by_voice([&] {
      field.setPlainText(QString(text).remove('|'));
      field.set_cursor_position(int(text.indexOf('|')));
    });
  }
  QString text() const {
    auto [whole, cursor] = field.get_text_and_cursor_pos();
    return whole.insert(cursor, '|');
  }
  QString pick(const QString& before, const QString& word) {
    set(before);
    jieshou_text_from_button_press(field, word);
    return text();
  }
};

}  // namespace

class KeywordEntryTest : public QObject {
  Q_OBJECT
 private slots:
  void a_keyword_brings_the_rest_of_its_statement() {
    const struct {
      QString before, word, after;
    } cases[] = {
        {"|", "if", "if |:"},
        {"    |", "while", "    while |:"},
        {"x = 1|", "if", "x = 1\nif |:"},
        {"x |= 1\ny", "if", "x = 1\nif |:\ny"},
        {"if a:|", "for", "if a:\n    for |:"},
        {"def f():\n    if a:|", "if", "def f():\n    if a:\n        if |:"},
        {"x: int|", "if", "x: int if|"},
        {"x = [a|]", "for", "x = [a for|]"},
        {"f(|", "print", "f(print|"},
        {"|", "elif", "elif|:"},
        {"  x|", "except", "  x\n  except|:"},
        {"  |", "else", "  else:\n      |"},
        {"x = 1|", "else", "x = 1\nelse:\n    |"},
        {"|", "pass", "pass |"},
        {"if a:|", "pass", "if a:\n    pass |"},
        {"x = {a: b}|", "pass", "x = {a: b}\npass |"},
        {"x = 1|", "pass", "x = 1\npass|"},
        {"|", "def", "def |():"},
        {"f(x)|", "def", "f(x)\ndef |():"},
        {"|", "class", "class |():"},
        {"|", "print", "print(\"|\")"},
        {"f(\"a\")|", "print", "f(\"a\")\nprint(\"|\")"},
        {"def f|", "():", "def f(|):"},
        {"a|", "[]", "a[|]"},
        // These are no keywords.
        {"|", "format", "format|"},
        {"|", "define", "define|"},
        {"|", "class_", "class_|"},
        {"|", "print(x)", "print(x)|"},
        {"self.|", "print", "self.print|"},
        {"x|", "!=", "x !=|"},
        {"return|", "lambda", "return lambda|"},
    };
    TestCanvas canvas;
    PickingField field(canvas.host());
    for (const auto& [before, word, after] : cases) {
      QCOMPARE(field.pick(before, word), after);
      QVERIFY(field.field.undo());
      QCOMPARE(field.field.toPlainText(), QString(before).remove('|'));
    }
  }

  void words_of_the_list_end_like_their_keywords() {
    TestCanvas canvas;
    PickingField field(canvas.host());
    int templates = 0;
    for (const QString& word : python_keywords()) {
      const QString keyword = word.section(QRegularExpression("\\W"), 0, 0);
      if (keyword.isEmpty() || keyword == word) continue;
      ++templates;
      for (const char* before : {"|", "x = 1|", "x = {a: b|"})
        QCOMPARE(field.pick(before, word), field.pick(before, keyword));
    }
    QCOMPARE(templates, 12);
  }

  void an_offered_keyword_takes_the_place_of_what_is_typed() {
    TestCanvas canvas;
    PickingField field(canvas.host());
    field.set("x = 1\nfo|");
    put_in_word(field.field, "for");
    QCOMPARE(field.text(), "x = 1\nfor |:");
    field.field.undo();
    QCOMPARE(field.text(), "x = 1\nfo|");
  }

  void a_line_of_code_gets_the_text_as_it_is() {
    SpokenCanvas canvas("x = a\n");
    canvas.scene().edit().enter({canvas.line(1), -1});
    jieshou_text_from_button_press(*canvas.host().dictation_target.for_words(), "if");
    QCOMPARE(canvas.scene().document().text(), "x = a if\n");
    jieshou_text_from_button_press(*canvas.host().dictation_target.for_words(), "else:");
    QCOMPARE(canvas.scene().document().text(), "x = a if else:\n");
    canvas.scene().undo().undo();
    QCOMPARE(canvas.scene().document().text(), "x = a if\n");
  }
};

const AddTest<KeywordEntryTest> add("keyword_entry_test");
#include "keyword_entry_test.moc"
