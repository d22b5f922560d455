#pragma once

#include "canvas/canvas_host.h"
#include "shell/look/messenger.h"

// For canvases without a main window. The user is told and asked as there.
struct TestHost : CanvasHost {
  explicit TestHost(QWidget& main_window)
      : messenger(main_window, state), main_window_(main_window) {}

  QWidget* window() override { return &main_window_; }
  void message_box(const UiText& text) override { messenger.show_tips(text); }
  void show_message(QWidget* over, const UiText& text, int duration) override {
    messenger.show_message(over, text, duration);
  }
  void ask(const UiText& question, const UiText& yes, const UiText& no,
           const std::function<void(bool)>& answer) override {
    messenger.message_box({.text = question, .accept_word = yes, .cancel_word = no},
                          [answer](std::optional<bool> accepted, const QString&) {
                            answer(accepted.value_or(false));
                          });
  }
  void clear_all_button_widgets() override {}

  Messenger messenger;

 private:
  QWidget& main_window_;
};
