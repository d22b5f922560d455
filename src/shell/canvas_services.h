#pragma once

#include "canvas/canvas_host.h"

class AiArea;
class AssistArea;
class BottomDocks;
class CanvasRegistry;
class LineJumpWindows;
class Messenger;
class ProjectFiles;
class SearchSession;
class VoiceArea;

// They need not exist yet: they get the CanvasServices when they are made, and canvases come later.
struct AnsweringServices {
  ProjectFiles& files;
  CanvasRegistry& registry;
  SearchSession& search;
  LineJumpWindows& line_jumps;
  BottomDocks& docks;
  VoiceArea& voice;
  AssistArea& assist;
  AiArea& ai;
};

// What the canvases get from the main window: hands their calls to whoever answers them.
class CanvasServices : public CanvasHost {
 public:
  CanvasServices(const QString& up_res_path, QWidget& window, Messenger& messenger,
                 const AnsweringServices& services);

  QWidget* window() override { return &window_; }
  void message_box(const UiText& text) override;
  void show_message(QWidget* over, const UiText& text, int duration) override;
  void ask(const UiText& question, const UiText& yes, const UiText& no,
           const std::function<void(bool)>& answer) override;
  void open_py_file(const QString& path, const std::function<void(CanvasWidget*)>& then) override;
  void open_behind(const QString& path, const std::function<void(CanvasWidget*)>& then) override;
  QList<CanvasWidget*> canvas_widgets() override;
  CanvasScene* get_non_folder_the_last_paint_scene() override;
  void show_hidden_canvas(CanvasWidget* canvas) override;
  void close_huabu_from_voice(CanvasWidget* canvas) override;
  void show_matched_info(const UiText& title, const QList<FoundLine>& lines) override;
  void show_past_edit_lines() override;
  void show_tips_of_syntax(CanvasScene& scene) override;
  void tips_changed(CanvasScene& scene) override;
  void open_search_window_for_widget(CanvasWidget* canvas) override;
  void add_lines_for_ai_scene(const QString& text) override;
  QString new_code_from_ai() override;
  void show_subwindow(CanvasScene& scene, const LinePtr& line) override;
  QTextEdit* make_text_pane(const QString& title) override;
  bool check_debugpy_started() override;
  void breakpoints_changed(CanvasScene& scene) override;
  void clear_all_button_widgets() override;
  WordHelpers& word_helpers() override;
  SuggestionSource& suggestion_source() override;
  VoiceInput& voice_input() override;

 private:
  QWidget& window_;
  Messenger& messenger_;
  const AnsweringServices services_;
};
