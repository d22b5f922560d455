#include "voice/candidate_word_bar.h"

#include "base/list_tools.h"
#include "canvas/canvas_host.h"
#include "voice/word_counts.h"
#include "voice/word_prediction.h"

namespace {

bool is_alphabetic(const QString& text) {
  return !text.isEmpty() &&
         std::ranges::all_of(text, [](QChar character) { return character.isLetter(); });
}

bool is_separator(const QString& text) {
  return std::ranges::none_of(text, [](QChar character) { return character.isLetterOrNumber(); });
}

}  // namespace

CandidateWordBar::CandidateWordBar(CanvasHost& host, const ProjectWords& words,
                                   const QHash<QString, QStringList>& similar_dict)
    : QWidget(host.window()), host_(host), words_(words), similar_dict_(similar_dict) {
  hide();
  setFocusPolicy(Qt::NoFocus);
  show_timer_.setSingleShot(true);  // with no interval: once everything is painted
  connect(&show_timer_, &QTimer::timeout, this, &CandidateWordBar::show_words);
}

CandidateWordBar::SpokenWord CandidateWordBar::jieshou_text(const VoiceEditTarget& target,
                                                            const QString& text) {
  if (text.isEmpty()) return {};
  const auto [line, cursor] = target.get_line_text_and_cursor_pos();
  const QString before = line.first(cursor);
  if (const auto* object = dynamic_cast<const QObject*>(&target); target_ != object) {
    line_ = {};
    target_ = object;
  }
  line_.follow(before);

  SpokenPart part = meant_part(text);
  // What the last word is about to become.
  const bool corrects = !line_.parts().isEmpty() && !line_.parts().last().correction.isEmpty();
  QString corrected = before;
  if (corrects)
    corrected.replace(before.size() - line_.parts().last().text.size(), before.size(),
                      line_.parts().last().correction);
  const QStringList separators = separators_before_word(words_, corrected, part.text);
  if (!separators.isEmpty()) line_.add({separators.first(), separators.sliced(1)});
  line_.add(part);
  pre_word_ = QDeadlineTimer(is_alphabetic(part.text) ? 1500 : 0);
  show_timer_.start();
  const QString written = line_.text().sliced(before.size());
  return {written.chopped(part.text.size()), part.text};
}

// The heard text, or what was meant by it.
SpokenPart CandidateWordBar::meant_part(const QString& text) {
  if (is_separator(text)) return {text, create_similar_list(text).sliced(1), text};
  QStringList similar = similar_dict_.value(text);
  std::ranges::stable_sort(similar, std::ranges::greater(),
                           [this](const QString& word) { return words_.counts().value(word); });
  now_homophones_ = similar;
  QStringList heard = host_.shared_completion.voice_similar_words;
  std::ranges::stable_sort(heard, {}, &QString::size);
  SpokenPart part{text, merge_missing_items(similar, heard.mid(0, 5)), text};
  part.others.removeAll(text);

  const QList<SpokenPart>& parts = line_.parts();
  if (!is_alphabetic(text) || pre_word_.hasExpired() || parts.isEmpty() ||
      parts.last().end() != line_.text().size())
    return part;
  const SpokenPart& last = parts.last();
  const QString better = get_next_right_word(words_, last.text, text, part.all_texts());
  if (better.isEmpty()) {
    line_.correct(parts.size() - 1, get_pre_right_word(words_, last.all_texts(), text));
  } else {
    part.others.replace(part.others.indexOf(better), text);
    part.text = better;
  }
  return part;
}

void CandidateWordBar::jieshou_text_from_letters(const QString&, const QStringList&) {}

void CandidateWordBar::remove_all_buttons() {
  line_ = {};
  hide();
}

void CandidateWordBar::clear_compile() {
  pre_word_ = {};
  now_homophones_.clear();
}

void CandidateWordBar::show_words() {}
