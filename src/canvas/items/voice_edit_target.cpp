#include "canvas/items/voice_edit_target.h"

#include "base/python_text.h"
#include "canvas/items/word_occurrence.h"

bool VoiceEditTarget::delete_nth_abs_before_cursor(int n, const QString& del_word) {
  return instead_nth_abs_before_cursor(n, del_word, {});
}

bool VoiceEditTarget::instead_nth_abs_before_cursor(int n, const QString& del_word,
                                                    const QString& instead_word) {
  const auto [text, cursor] = get_text_and_cursor_pos();
  const auto start = nth_word_before_end(text.first(cursor), del_word, n);
  if (start) replace_characters(*start, int(del_word.size()), instead_word);
  return start.has_value();
}

void VoiceEditTarget::insert_text_before_first_non_space_in_line(const QString& text_to_insert) {
  const auto [text, cursor] = get_text_and_cursor_pos();
  const QString rest = text.sliced(cursor - get_line_text_and_cursor_pos().second);
  replace_characters(int(text.size() - strip_left(rest).size()), 0, text_to_insert);
}

void VoiceEditTarget::insert_picked(const QString& word) {
  insertPlainText(word);
  if (word.endsWith(" :") || word.endsWith(",)")) move_cursor_left();
}
