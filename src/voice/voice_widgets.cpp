#include "voice/voice_widgets.h"

#include <QGuiApplication>
#include <QWindow>

#include "base/word_text.h"
#include "canvas/canvas_host.h"
#include "voice/offers/candidate_word_bar.h"
#include "voice/offers/similar_words.h"
#include "voice/word_commands.h"
#include "voice/words/spoken_numbers.h"

namespace {

bool is_command(const QString& text) { return is_command_word(text) || is_number_word(text); }

// Whether a recogniser has made this of the word, and the user does not say it at other times and
// then means it.
bool is_misheard(const QString& heard, const QString& word) {
  if (heard.isEmpty() || word.isEmpty() || heard == word || heard.contains(' ') ||
      is_command(heard))
    return false;
  return !is_command(word) || contains_cjk_ideograph(heard);  // else it is a word for the code
}

}  // namespace

VoiceWidgets::VoiceWidgets(CanvasHost& host, const ProjectWords& words)
    : completion(host), edit_buttons(host), host_(host), words_(words) {
  // They go with the focus. Behind another window the marked text stays.
  connect(qApp, &QGuiApplication::focusWindowChanged, this, &VoiceWidgets::offer_edits,
          Qt::QueuedConnection);
}

CandidateWordBar& VoiceWidgets::edit_buttons_widget() {
  if (!bar_) {
    bar_ = new CandidateWordBar(host_, words_, vocabularies);
    connect(bar_, &CandidateWordBar::letters_picked, this, &VoiceWidgets::letters_picked);
  }
  return *bar_;
}

void VoiceWidgets::set_bar_corner(int from_right, int y) {
  if (bar_) bar_->set_corner(from_right, y);
}

void VoiceWidgets::add_similar_word_for_word(const QString& heard, const QString& word) {
  if (is_misheard(heard, word)) ::add_similar_word_for_word(host_, vocabularies, heard, word);
}

void VoiceWidgets::offer_edits() {
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (scene) edit_buttons.marked_text_changed(*scene);
}

void VoiceWidgets::clear_all_button_widgets() {
  completion.hide_words();
  edit_buttons.clear_copy_del_buttons();
  clear_candidates();
}

void VoiceWidgets::show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList& words,
                                               bool no_del) {
  completion.show_buquan_for_text_edit_2(target, words, no_del);
  if (bar_) bar_->follow_text();
}

void VoiceWidgets::hide_words() {
  completion.hide_words();
  if (bar_) bar_->follow_text();
}

void VoiceWidgets::clear_candidates() {
  if (!bar_) return;
  bar_->remove_all_buttons();
  bar_->clear_compile();
}

QStringList VoiceWidgets::now_homophones() const {
  return bar_ ? bar_->now_homophones() : QStringList();
}
