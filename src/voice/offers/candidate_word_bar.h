#pragma once

#include <QDeadlineTimer>
#include <QTimer>
#include <QWidget>
#include <functional>

#include "canvas/items/voice_edit_target.h"
#include "voice/fields/spoken_line.h"
#include "voice/offers/letter_word_buttons.h"
#include "voice/words/letter_groups.h"

class CanvasHost;
class ProjectWords;
struct WordLists;

// Floats over the main window and shows for each spoken word what else it could have been. Never
// takes the keyboard.
class CandidateWordBar : public QWidget {
  Q_OBJECT
 public:
  // What the user decides here is added to the `vocabularies`, too.
  CandidateWordBar(CanvasHost& host, const ProjectWords& words, WordLists& vocabularies);

  // What to write for a heard text at the cursor of `target`: it may be another word that
  // fits the project better. "jieshou" is to receive.
  struct SpokenWord {
    QString separator;
    QString word;
  };
  SpokenWord jieshou_text(VoiceEditTarget& target, const QString& text);
  // Columns of words that begin with spelled letters, one for each length.
  void jieshou_text_from_letters(const QString& letters);
  void remove_all_buttons();
  // The text may be another one: keeps what still stands there.
  void follow_text();
  // Forgets what was heard last.
  void clear_compile();
  // What sounds like the last text.
  QStringList now_homophones() const { return now_homophones_; }
  // Its upper right corner in the main window, and how far the right edge of that is. The bar may
  // be elsewhere while it would cover the line in edit.
  void set_corner(int from_right, int y);

 signals:
  void letters_picked(const QString& word);  // takes the place of the letters spelled so far

 protected:
  bool eventFilter(QObject* window, QEvent* event) override;

 private:
  using Act = LetterWordButtons::Act;
  using Cells = QList<LetterWordButtons::Cell>;

  VoiceEditTarget* line_in_use() const;  // none when the words are for another one
  void follow_line(const QString& text);
  SpokenPart meant_part(const QString& text);
  void edit_line(qsizetype number, const std::function<void(SpokenLine&, qsizetype)>& edit);
  void act(qsizetype column, Act act, const QString& word);
  void never_offer(const QString& word);

  void follow_words();
  void show_columns();
  QList<Cells> word_cells() const;
  QList<Cells> letter_cells() const;
  void place();
  QRect line_in_edit() const;

  CanvasHost& host_;
  const ProjectWords& words_;
  WordLists& vocabularies_;
  QStringList now_homophones_;

  VoiceEditTargetPointer target_;
  SpokenLine line_;
  QList<SpokenLine> shown_lines_;  // the last ones, for undo and redo
  QDeadlineTimer pre_word_;  // until then the last word and the next one may correct each other
  LetterGroups letter_words_;
  QAction* const switch_to_del_letter_words_;  // checked: clicked words are never offered again

  QList<LetterWordButtons*> columns_;
  QList<SpokenPart> shown_parts_;  // in the columns; words may have come in since
  QTimer show_timer_;
  int from_right_ = 10;
  int top_ = 100;
  int full_height_ = 0;
};
