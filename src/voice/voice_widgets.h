#pragma once

#include "canvas/completion/word_completion.h"
#include "canvas/word_helpers.h"
#include "voice/offers/edit_buttons.h"
#include "voice/words/word_lists.h"

class CandidateWordBar;
class CanvasHost;
class ProjectWords;

// What floats over the code and offers words or edits. Nothing of it ever has the keyboard, and all
// of it is gone while another program is in front.
class VoiceWidgets : public QObject, public WordHelpers {
  Q_OBJECT
 public:
  VoiceWidgets(CanvasHost& host, const ProjectWords& words);

  WordCompletion completion;
  EditButtons edit_buttons;
  // The bar, made with the first word that is heard.
  CandidateWordBar& edit_buttons_widget();
  void set_bar_corner(int from_right, int y);
  WordLists vocabularies;  // of the user
  // `heard` came while the user was asked to read `word` aloud.
  void add_similar_word_for_word(const QString& heard, const QString& word);

  // For text that was marked before.
  void offer_edits();
  void clear_all_button_widgets();

  void show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList& words,
                                   bool no_del) override;
  void hide_words() override;
  bool take_first_word(const VoiceEditTarget& target) override {
    return completion.take_first_word(target);
  }
  void marked_text_changed(CanvasScene& scene) override { edit_buttons.marked_text_changed(scene); }
  void hide_copy_delete() override { edit_buttons.clear_copy_del_buttons(); }
  void clear_candidates() override;
  QStringList now_homophones() const override;

 signals:
  void letters_picked(const QString& word);

 private:
  CanvasHost& host_;
  const ProjectWords& words_;
  CandidateWordBar* bar_ = nullptr;
};
