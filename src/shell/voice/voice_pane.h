#pragma once

#include <QWidget>

#include "voice/utterance_router.h"

class CanvasHost;
class CursorMarks;
class QLabel;
class QVBoxLayout;
class VoiceLineEdit;

// What the voice input is doing, and what can be said now.
struct VoiceHint {
  UiText stage;
  UiText mode;
  UiText advice;
  QString heard;
  bool can_switch_mode = false;  // with a click
};

struct VoiceSituation {
  Hearing hearing = {};
  std::optional<UiText> hint = {};  // in the place of the stage's own advice
  bool in_duoxuan = false;          // numbers choose several lines
  bool in_field = false;            // which is the voice field
  bool in_search = false;           // or that of a search
  bool menu_has_numbers = false;
  QString heard = {};
};
VoiceHint hint_for(const VoiceSituation& now);
VoiceHint hint_without_voice();

// The pane beside the canvases that belongs to the voice input. Its lower part stays free for what
// floats there.
class VoicePane : public QWidget {
  Q_OBJECT
 public:
  explicit VoicePane(CanvasHost& host);

  void show_hint(const VoiceHint& hint);
  // Where "finish" puts the text of the field.
  void show_place(const QString& place);
  bool is_empty() const;  // nothing stands in the field
  // What the user waits for there. It takes no room when it goes.
  void show_below_field(QWidget* strip);
  // A splitter would keep the room for a wider hint free.
  QSize sizeHint() const override { return minimumSize(); }

  QLabel* const command_cursor_position_label;
  VoiceLineEdit* const zimu_input_edit;
  CursorMarks* const cursor_position_label;

 signals:
  void close_wanted();
  void mode_switch_wanted();  // from words to letters, or back
  void finish_wanted();       // the text goes back into the file
  void lower_part_moved();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  const Language language_;
  QLabel* const place_label_;
  QVBoxLayout* const below_field_;
};
