#pragma once

#include "canvas/canvas_host.h"

// Shows what the canvases have to say, over the window that holds them.
class CanvasMessages : public CanvasHost {
 public:
  explicit CanvasMessages(QWidget* window) : window_(window) {}

  QWidget* window() override { return window_; }
  void message_box(const UiText& text) override;
  void show_message(QWidget* over, const UiText& text, int duration) override;
  void ask(const UiText& question, const UiText& yes, const UiText& no,
           const std::function<void(bool)>& answer) override;
  void clear_all_button_widgets() override {}

 private:
  QWidget* const window_;
};
