#pragma once

#include "canvas/canvas_host.h"

class Messenger;
class ProjectFiles;

// What the canvases get from the main window: hands their calls to whoever answers them.
class CanvasServices : public CanvasHost {
 public:
  // Without `files`, canvases open none.
  CanvasServices(QWidget& window, Messenger& messenger, ProjectFiles* files = nullptr)
      : window_(window), messenger_(messenger), files_(files) {}

  QWidget* window() override { return &window_; }
  void message_box(const UiText& text) override;
  void show_message(QWidget* over, const UiText& text, int duration) override;
  void ask(const UiText& question, const UiText& yes, const UiText& no,
           const std::function<void(bool)>& answer) override;
  void open_py_file(const QString& path, const std::function<void(CanvasWidget*)>& then) override;
  QTextEdit* make_text_pane(const QString& title) override;
  void clear_all_button_widgets() override {}

 private:
  QWidget& window_;
  Messenger& messenger_;
  ProjectFiles* const files_;
};
