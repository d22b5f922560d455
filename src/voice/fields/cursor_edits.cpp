#include "voice/fields/cursor_edits.h"

#include "base/source_text.h"
#include "base/text_difference.h"
#include "base/word_text.h"
#include "canvas/items/voice_edit_target.h"

namespace {

bool is_latin_letter(QChar character) {
  return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}
bool is_latin_digit(QChar character) { return character >= '0' && character <= '9'; }
bool is_value(QChar character) { return is_latin_letter(character) || is_latin_digit(character); }

// Where the characters of a kind begin that end at a place.
template <typename IsKind>
int start_of_run(const QString& text, int end, IsKind is_kind) {
  while (end > 0 && is_kind(text[end - 1])) --end;
  return end;
}

int blanks_before(const QString& line) {
  int count = 0;
  while (count < line.size() && line[count] == ' ') ++count;
  return count;
}

bool opens_block(const QString& code) {
  static const QStringList beginnings{"def ",   "class ", "if ",  "elif ", "else ",   "else:",
                                      "while ", "for ",   "try ", "try:",  "except:", "except "};
  return !first_matching_prefix(code, beginnings).isEmpty();
}

}  // namespace

void delete_value_times(VoiceEditTarget& target, int n) {
  for (; n > 0; --n) {
    const auto [text, cursor] = target.get_text_and_cursor_pos();
    int start = start_of_run(text, cursor, is_latin_letter);
    if (start == cursor) start = start_of_run(text, cursor, is_latin_digit);
    if (start == cursor) start = start_of_run(text, cursor, std::not_fn(is_latin_letter));
    target.replace_characters(start, cursor - start, {});
  }
}

void cursor_move_left_value(VoiceEditTarget& target) {
  const auto [text, cursor] = target.get_text_and_cursor_pos();
  int start = start_of_run(text, cursor, is_value);
  if (start == cursor) start = start_of_run(text, cursor, std::not_fn(is_value));
  target.set_cursor_position(start);
}

void cursor_move_right_value(VoiceEditTarget& target) {
  auto [text, cursor] = target.get_text_and_cursor_pos();
  while (cursor < text.size() && is_value(text[cursor])) ++cursor;
  while (cursor < text.size() && !is_value(text[cursor])) ++cursor;
  target.set_cursor_position(cursor);
}

void set_cursor_end_of_line(VoiceEditTarget& target) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  target.set_cursor_position(target.get_text_and_cursor_pos().second + int(line.size()) - column);
}

void insert_text_after_cursor(VoiceEditTarget& target, const QString& text, bool xinhang) {
  const auto [whole_text, cursor] = target.get_text_and_cursor_pos();
  const bool has_code = !target.get_line_text_and_cursor_pos().first.trimmed().isEmpty();
  const bool begins_line = xinhang && has_code && cursor == whole_text.size();
  target.insertPlainText(begins_line ? '\n' + text : text);
}

void change_line(VoiceEditTarget& target, const QString& text) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  if (text == line) return;
  const auto [start, old_end, new_end] = difference_of(line, text);
  const int line_start = target.get_text_and_cursor_pos().second - column;
  target.replace_characters(line_start + int(start), int(old_end - start),
                            text.sliced(start, new_end - start));
}

void append_text(VoiceEditTarget& target, const QString& text) {
  target.set_cursor_position({}, true);
  target.insertPlainText(text);
}

std::pair<int, QString> get_indent_of_current_line(const VoiceEditTarget& target) {
  const QString line = target.get_line_text_and_cursor_pos().first;
  return {leading_indent_width(line).first, line};
}

QString get_previous_line_text(const VoiceEditTarget& target) {
  const auto [text, cursor] = target.get_text_and_cursor_pos();
  return text.first(cursor).section('\n', -2, -2);
}

void increase_indent(VoiceEditTarget& target) {
  constexpr int step = 4;
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  const int line_start = target.get_text_and_cursor_pos().second - column;
  const int above = blanks_before(get_previous_line_text(target));
  const int deeper = blanks_before(line) - above;
  if (deeper < step) return target.replace_characters(line_start, 0, QString(step, ' '));
  target.replace_characters(line_start + above, deeper, {});
}

void input_cursor_move_left(VoiceEditTarget& target, int n) {
  for (; n > 0; --n) target.move_cursor_left();
  for (; n < 0; ++n) target.move_cursor_right();
}

void input_cursor_move_up(VoiceEditTarget& target, int lines) {
  const auto [text, cursor] = target.get_text_and_cursor_pos();
  const QStringList rows = text.split('\n');
  const int last = int(rows.size()) - 1;
  const int row = int(text.first(cursor).count('\n'));
  if (lines > 0 && row == 0) return target.set_cursor_position(0);
  if (lines < 0 && cursor == text.size()) return target.set_cursor_position(0);
  if (lines < 0 && row == last) return target.set_cursor_position({}, true);

  const int new_row = std::clamp(row - lines, 0, last);
  const qsizetype column = target.get_line_text_and_cursor_pos().second;
  qsizetype place = std::min(column, rows[new_row].size());
  if (place < rows[new_row].size() && rows[new_row][place].isLowSurrogate()) --place;
  for (const QString& above : rows.first(new_row)) place += above.size() + 1;
  target.set_cursor_position(int(place));
}

void delete_cursor_right(VoiceEditTarget& target, int num) { target.delete_cursor_left(-num); }

void new_line_for_text_edit_2(VoiceEditTarget& target) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  const QString code = line.first(column).trimmed();
  int indent = get_indent_of_current_line(target).first;
  if (opens_block(code))
    indent += 4;
  else if (code == "break")
    indent = std::max(indent - 4, 0);
  target.insertPlainText('\n' + QString(indent, ' '));

  const auto [rest, start] = target.get_line_text_and_cursor_pos();
  const int blanks = blanks_before(rest.sliced(start));  // that stood behind the cursor
  target.replace_characters(target.get_text_and_cursor_pos().second, blanks, {});
}
