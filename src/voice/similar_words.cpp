#include "voice/similar_words.h"

#include "base/background.h"
#include "base/word_text.h"
#include "canvas/canvas_host.h"
#include "voice/word_commands.h"
#include "voice/words/spoken_numbers.h"
#include "voice/words/word_lists.h"

void add_to_vocabulary(CanvasHost& host, const QString& name, const QStringList& words) {
  const auto write = [folder = host.state.res_path(), name, words] {
    return write_word_list_and_recreate_recognizer(folder, name, words, false);
  };
  in_background(host.window(), write, [&host](const Result<QStringList>& written) {
    if (!written) host.show_message(host.window(), written.error());
  });
}

void add_similar_word_for_word(CanvasHost& host, WordLists& vocabularies, const QString& heard,
                               const QString& word) {
  if (vocabularies.similar_dict.value(heard).contains(word)) return;
  vocabularies.similar_dict[heard] += word;
  vocabularies.similar_dict[word] += heard;
  add_to_vocabulary(host, "similar", {heard + ' ' + word, word + ' ' + heard});
}

bool is_misheard(const QString& heard, const QString& word) {
  const auto is_command = [](const QString& text) {
    return is_command_word(text) || is_number_word(text);
  };
  if (heard.isEmpty() || word.isEmpty() || heard == word || heard.contains(' ') ||
      is_command(heard))
    return false;
  return !is_command(word) || contains_cjk_ideograph(heard);  // else it is a word for the code
}
