#pragma once

#include <QDockWidget>

#include "base/ui_text.h"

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

 signals:
  void target_changed(const QString& word);  // empty: the training has ended
  void take_back_wanted(const QString& word);

 private:
  QString similar_target_word_;
};
