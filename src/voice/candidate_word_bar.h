#pragma once

#include <QDeadlineTimer>
#include <QHash>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include "voice/spoken_line.h"

class CanvasHost;
class ProjectWords;
class VoiceEditTarget;

// Floats over the main window and shows for each spoken word what else it could have been. Never
// takes the keyboard.
class CandidateWordBar : public QWidget {
  Q_OBJECT
 public:
  CandidateWordBar(CanvasHost& host, const ProjectWords& words,
                   const QHash<QString, QStringList>& similar_dict);

  // What to write for a heard text at the cursor of `target`, where nothing is selected: it may be
  // another word that fits the project better. "jieshou" is to receive.
  struct SpokenWord {
    QString separator;
    QString word;
  };
  SpokenWord jieshou_text(const VoiceEditTarget& target, const QString& text);
  // Columns of words that begin with spelled letters, one for each length.
  void jieshou_text_from_letters(const QString& letters, const QStringList& suggestions);
  void remove_all_buttons();
  // Forgets what was heard last.
  void clear_compile();
  // What sounds like the last text.
  QStringList now_homophones() const { return now_homophones_; }

 signals:
  void letters_picked(const QString& word);  // takes the place of the letters spelled so far

 private:
  SpokenPart meant_part(const QString& text);
  void show_words();

  CanvasHost& host_;
  const ProjectWords& words_;
  QHash<QString, QStringList> similar_dict_;
  QStringList now_homophones_;

  QPointer<const QObject> target_;
  SpokenLine line_;
  QDeadlineTimer pre_word_;  // until then the last word and the next one may correct each other
  QTimer show_timer_;
};
