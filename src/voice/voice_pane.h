#pragma once

#include <QWidget>

#include "base/ui_text.h"

class CanvasHost;
class CursorMarks;
class QLabel;
class VoiceLineEdit;

// What the voice input is doing, and what can be said now.
struct VoiceHint {
  UiText stage;
  UiText mode;
  UiText advice;
  QString heard;
};
// `has_target` says that some line takes words.
VoiceHint hint_for(bool letter_mode, bool has_target, const QString& heard);
VoiceHint hint_without_voice();

// The pane beside the canvases that belongs to the voice input. Its lower part stays free for what
// floats there.
class VoicePane : public QWidget {
  Q_OBJECT
 public:
  explicit VoicePane(CanvasHost& host);

  void show_hint(const VoiceHint& hint);
  bool is_empty() const;  // nothing stands in the field
  // A splitter would keep the room for a wider hint free.
  QSize sizeHint() const override { return minimumSize(); }

  QLabel* const command_cursor_position_label;
  VoiceLineEdit* const zimu_input_edit;
  CursorMarks* const cursor_position_label;

 signals:
  void close_wanted();
  void mode_switch_wanted();  // from words to letters, or back

 private:
  const Language language_;
};
