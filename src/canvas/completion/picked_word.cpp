#include "canvas/completion/picked_word.h"

#include "base/completion_words.h"
#include "canvas/items/voice_edit_target.h"

void put_in_word(VoiceEditTarget& target, const QString& word, bool no_del) {
  if (word_commands.contains(word)) return;
  target.edit_by_voice([&] {
    // More may have been typed since the word was offered.
    const auto [text, index] = target.get_line_text_and_cursor_pos();
    const DottedWord typed = split_words_at_punctuation(text, index);
    const auto length = typed.last.size() + typed.spaces;
    if (!no_del && !typed.last.isEmpty())
      target.delete_nth_abs_before_cursor(1, text.sliced(index - length, length));
    target.insert_picked(word);
  });
}
