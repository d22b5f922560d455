#include "voice/fields/keyword_entry.h"

#include "analysis/python/python_lexer.h"
#include "voice/fields/cursor_edits.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/words/python_spacing.h"

namespace {

struct Statement {
  QString keyword;
  QString rest;
  bool has_block() const { return rest.contains(':'); }
};

const QList<Statement>& statements() {
  static const QList<Statement> statements{
      {"if", " :"},   {"while", " :"}, {"for", " :"},     {"with", " :"},
      {"elif", ":"},  {"except", ":"}, {"else", ":\n"},   {"finally", ":\n"},
      {"try", ":\n"}, {"def", " ():"}, {"class", " ():"}, {"print", "(\"\")"},
      {"pass", " "},  {"break", " "},  {"continue", " "}, {"return", " "}};
  return statements;
}

// Ends of texts that have a gap for what is said next, and how far from the end that is.
constexpr std::pair<QStringView, int> gaps[] = {
    {u" ():", 3}, {u"():", 2},  {u"(\"\")", 2}, {u"()", 1},    {u"[]", 1},     {u"{}", 1},
    {u"''", 1},   {u"\"\"", 1}, {u" :", 1},     {u"elif:", 1}, {u"except:", 1}};

bool begins_with_word(const QString& text, const QString& word) {
  return text.startsWith(word) && !continues_word(word, QStringView(text).sliced(word.size()));
}

// A keyword can be picked with signs behind it, as in "if :".
const Statement* statement_of(const QString& picked) {
  for (const Statement& statement : statements()) {
    if (!begins_with_word(picked, statement.keyword)) continue;
    const QStringView signs = QStringView(picked).sliced(statement.keyword.size());
    const auto is_text = [](QChar character) { return character.isLetterOrNumber(); };
    return std::ranges::any_of(signs, is_text) ? nullptr : &statement;
  }
  return nullptr;
}

void insert_with_gap(VoiceEditTarget& target, const QString& text) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  target.insertPlainText((needs_blank(line.first(column), text) ? " " : "") + text);
  go_into_gap(target, text);
}

void insert_statement(VoiceEditTarget& target, const Statement& statement) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  const QString code = line.trimmed();
  const bool has_head = std::ranges::any_of(statements(), [&code](const Statement& each) {
    return each.has_block() && begins_with_word(code, each.keyword);
  });
  const QString before = line.first(column);
  const bool is_in_value = before.endsWith('.') || line_shape(before, {}).end.is_open();
  if (is_in_value || (statement.has_block() && code.contains(':') && !has_head))
    return insert_with_gap(target, statement.keyword);

  set_cursor_end_of_line(target);
  if (!code.isEmpty()) new_line_for_text_edit_2(target);
  QString text = statement.keyword + statement.rest;
  const bool follows_plain_code = !code.isEmpty() && !code.contains(':') && !has_head;
  if (follows_plain_code && text.endsWith(' ')) text.chop(1);
  if (text.endsWith('\n')) text += QString(get_indent_of_current_line(target).first + 4, ' ');
  insert_with_gap(target, text);
}

}  // namespace

void go_into_gap(VoiceEditTarget& target, const QString& text) {
  for (const auto& [end, length] : gaps)
    if (text.endsWith(end)) return input_cursor_move_left(target, length);
}

void jieshou_text_from_button_press(VoiceEditTarget& target, const QString& text) {
  const bool is_voice_field = dynamic_cast<VoiceLineEdit*>(&target);
  const Statement* statement = is_voice_field ? statement_of(text) : nullptr;
  target.edit_by_voice(
      [&] { statement ? insert_statement(target, *statement) : insert_with_gap(target, text); });
}
