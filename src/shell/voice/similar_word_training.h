#pragma once

#include <QDockWidget>

#include "base/ui_text.h"

class QLabel;
class QLineEdit;
class QPushButton;

// The panel that asks the user to read words aloud, so that the recogniser knows their sound: the
// command words first, with their meaning beside them, then the numbers and the user's own words.
class SimilarWordTraining : public QDockWidget {
  Q_OBJECT
 public:
  SimilarWordTraining(QWidget* window, Language language);

  // Begins, or goes on with the next word. `short_word_list` are the words that the user says
  // often.
  void create_similar_words_for_all(const QStringList& short_word_list);
  // Empty while no word is asked for.
  QString similar_target_word() const { return similar_target_word_; }
  // How often the recogniser has kept the sound of the word that is asked for.
  void show_sample_count(int count);
  // What a recogniser that keeps no sounds has made of it.
  void show_heard(const QString& text);
  // What was said can't be this word.
  void show_unclear();

 signals:
  void target_changed(const QString& word);  // empty: nothing is asked for
  void word_finished();                      // by the user, who wants the next one
  void take_back_wanted(const QString& word);

 protected:
  void hideEvent(QHideEvent* event) override;

 private:
  void finish_current_word_similar_create();
  void set_new_word_for_similar_words();
  void ask_for(const QString& word);
  void show_end(const UiText& message);
  QString meaning_of(const QString& word) const;

  const Language language_;
  QStringList words_;
  qsizetype now_index_for_similar_word_ = 0;  // of the next one
  QString similar_target_word_;

  QLabel* const request_label_;
  QLabel* const place_label_;
  QLabel* const similar_target_word_label_;
  QLabel* const heard_label_;
  QPushButton* const take_back_button_;
  QLineEdit* const next_similar_text_input_;
};
