#include "voice/offers/similar_words.h"

#include "base/background.h"
#include "canvas/canvas_host.h"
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
