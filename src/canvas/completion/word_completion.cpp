#include "canvas/completion/word_completion.h"

#include "base/completion_words.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/picked_word.h"
#include "canvas/completion/voice_word_list_popup.h"
#include "canvas/drawing/code_metrics.h"

namespace {

constexpr int most_offered = 10;

// Where the fragment before the cursor begins, in the height of its line.
QRect place_of_fragment(const VoiceEditTarget& target, const QString& fragment) {
  QRect place = target.cursor_rect_on_screen();
  // Letters of other fonts are about as wide for their height.
  const CodeMetrics& code = CodeMetrics::of();
  place.setLeft(place.left() - qRound(code.width(fragment) * place.height() / code.line_height()));
  return place;
}

}  // namespace

void WordCompletion::show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList& words,
                                                 bool no_del) {
  const auto [text, index] = target.get_line_text_and_cursor_pos();
  const QString typed = no_del ? QString() : split_words_at_punctuation(text, index).last;
  QStringList offered = words;
  if (const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene())
    offered += scene->names_to_complete(typed, most_offered);
  offered.removeDuplicates();
  offered.removeAll(typed);
  if (offered.isEmpty()) return hide_words();
  if (!no_del) offered = offered.first(std::min<qsizetype>(offered.size(), most_offered));

  if (!mini_buquan_widget_) {
    mini_buquan_widget_ = new VoiceWordListPopup(Qt::Vertical, host_.window());
    connect(mini_buquan_widget_, &VoiceWordListPopup::clicked, this, &WordCompletion::pick);
    connect(mini_buquan_widget_, &VoiceWordListPopup::closed, this, &WordCompletion::hide_words);
  }
  if (!mini_buquan_widget_->add_word_list(offered, place_of_fragment(target, typed),
                                          *target.shown_in(), host_.voice_input().vosk_ready()))
    return;
  target_ = &target;
  disconnect(target_goes_);
  target_goes_ = connect(dynamic_cast<QObject*>(&target), &QObject::destroyed, this,
                         &WordCompletion::hide_words);
  no_del_ = no_del;
  typed_ = typed;
  if (std::exchange(words_, offered) != offered) emit words_offered();
}

void WordCompletion::hide_words() {
  if (words_.isEmpty()) return;
  words_.clear();
  if (mini_buquan_widget_) mini_buquan_widget_->hide();
  emit words_offered();
}

QString WordCompletion::zuheci_buquan_text() const {
  QStringList lines = words_;
  int number = VoiceWordListPopup::first_number;
  for (QString& line : lines) {
    if (number > VoiceWordListPopup::last_number) break;
    line.prepend(QString("%1.   ").arg(number++));
  }
  return lines.join('\n');
}

bool WordCompletion::pick_number(int number) {
  const int index = number - VoiceWordListPopup::first_number;
  if (number > VoiceWordListPopup::last_number || index < 0 || index >= words_.size()) return false;
  pick(index);
  return true;
}

bool WordCompletion::take_first_word(const VoiceEditTarget& target) {
  if (words_.isEmpty() || typed_.isEmpty() || target_ != &target) return false;
  if (!words_.first().startsWith(typed_, Qt::CaseInsensitive)) return false;  // heard, not typed
  const auto [text, index] = target.get_line_text_and_cursor_pos();
  const DottedWord typed = split_words_at_punctuation(text, index);
  if (typed.last != typed_ || typed.spaces > 0) return false;
  pick(0);
  return true;
}

void WordCompletion::pick(int index) {
  VoiceEditTarget* target = target_;
  const QString word = words_.value(index);
  hide_words();
  if (target && target->takes_words() && !word.isEmpty()) put_in_word(*target, word, no_del_);
}
