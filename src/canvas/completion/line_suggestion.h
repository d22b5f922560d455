#pragma once

#include <QString>

class CanvasCodeLineItem;
class CanvasScene;

// What the completion agent would write at the text cursor: the canvas shows it, but the file does
// not have it.
class LineSuggestion {
 public:
  explicit LineSuggestion(CanvasScene& scene) : scene_(scene) {}

  QString super_completion;
  bool show_supermaven = true;     // it is drawn
  QString add_completion_content;  // not empty while it is pasted

  // Asks the agent what could follow the text cursor of this item.
  void send_message_to_super_from_item(CanvasCodeLineItem& item) const;
  bool is_shown() const { return show_supermaven && !super_completion.isEmpty(); }
  void hide();
  void clear_super_completion();
  // The canvas gets another text.
  void forget_lines();

 private:
  CanvasScene& scene_;
};
