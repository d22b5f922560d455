#pragma once

#include "canvas/canvas_host.h"
#include "canvas/suggestion_source.h"

// For a canvas without a main window. Nobody is there to be told anything.
class QuietHost : public CanvasHost {
 public:
  // Only the search needs a window, to which it leads back.
  explicit QuietHost(QWidget* window = nullptr, WordHelpers* words = nullptr,
                     SuggestionSource* agent = nullptr)
      : window_(window), words_(words), agent_(agent) {}

  QWidget* window() override { return window_; }
  void message_box(const UiText&) override {}
  void show_message(QWidget*, const UiText&, int) override {}
  void ask(const UiText&, const UiText&, const UiText&, const std::function<void(bool)>&) override {
  }
  void clear_all_button_widgets() override {}
  WordHelpers& word_helpers() override { return words_ ? *words_ : CanvasHost::word_helpers(); }
  SuggestionSource& suggestion_source() override {
    return agent_ ? *agent_ : CanvasHost::suggestion_source();
  }

 private:
  QWidget* const window_;
  WordHelpers* const words_;
  SuggestionSource* const agent_;
};
