#pragma once

#include "canvas/editing/undo_state.h"

// The text of a file as the last undo step has left it. In a long file it takes time to find the
// place of a changed line, so steps only tell which lines they have changed, and the text follows
// when somebody asks for it.
class RecordedText {
 public:
  void begin_with(const QString& text);
  // The text parts of both states are known once the text has followed. The document must be as the
  // edit has left it, and have the same line ends as before.
  void add(const LineEdit& edit, const CanvasDocument& document, const UndoState& old_state,
           const UndoState& new_state);
  // The same for whatever has led to this text.
  void take(const QString& text, const UndoState& old_state, const UndoState& new_state);
  // As the state wants it.
  void restore(const UndoState& state);
  const QString& text();

 private:
  using Part = std::shared_ptr<UndoState::TextPart>;
  struct Change {
    bool has_mark;  // in front of the first line, which may begin with another one
    int first;      // line, from 0
    int old_count;  // of lines that give way
    QString lines;
    Part before;
    Part after;
  };
  void replace(qsizetype start, qsizetype end, const QString& text, const Part& before,
               const Part& after);

  QString text_;
  QList<Change> changes_;  // that the text does not have yet
};
