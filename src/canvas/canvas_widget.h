#pragma once

#include <QAction>
#include <QUndoStack>
#include <QWidget>

#include "canvas/canvas_host.h"

class CanvasImageWindow;
class CanvasJsonWindow;
class CanvasMenu;
class CanvasProgramWindow;
class CanvasScene;
class CanvasView;
class SceneSearchBar;

// The frame of a canvas with text: its view and what belongs to it.
class CanvasWidget : public QWidget {
  Q_OBJECT
 public:
  explicit CanvasWidget(CanvasHost& main_window, CanvasKind kind = CanvasKind::Code);
  ~CanvasWidget() override;

  CanvasHost& main_window() const { return host_; }
  CanvasView* canvas_view() const { return canvas_view_; }
  CanvasScene* canvas_scene() const { return canvas_scene_; }

  QUndoStack undo_stack;
  QAction* const undo_action_menu;
  QAction* const redo_action_menu;

  QPointer<QWidget> sub_window;    // in which the main window shows it
  QString widget_file_path;        // of the Python file that it shows
  QString current_json_save_path;  // of the file with its data

  CanvasMenu& menu() const { return *menu_; }
  // The bar above the canvas, made when it is opened first.
  SceneSearchBar& search_bar();
  bool is_searched() const;
  void hide_search_line();

  // There the user goes on, also when a smaller window of the canvas has had the keyboard.
  void show_in_main_window();

  // Windows with what stands behind the canvas on disk. Only the first has to be shown by the
  // caller.
  CanvasJsonWindow* json_window();
  void show_json_window_content();
  CanvasProgramWindow* program_window();
  void show_program_window_content();
  void add_new_code_to_canvas();
  CanvasImageWindow* image_window();
  void show_image_source_window();

  // Asks whether to save first. `leave` follows when the text is on disk or given up.
  void ask_before_leaving(const UiText& question, const std::function<void()>& leave);

  // Asks for the size of the scene.
  void resize_canvas();

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  // Asks before text is lost that could not be saved.
  void closeEvent(QCloseEvent* event) override;

 private:
  void add_shortcut(const char* keys, void (CanvasWidget::*operation)());
  void replace_pictures();

  CanvasHost& host_;
  CanvasView* canvas_view_;
  CanvasJsonWindow* json_window_ = nullptr;
  CanvasProgramWindow* program_window_ = nullptr;
  CanvasImageWindow* image_window_ = nullptr;
  CanvasScene* canvas_scene_;
  CanvasMenu* const menu_;
  SceneSearchBar* search_bar_ = nullptr;
  bool is_given_up_ = false;  // the user lets the text go that is not saved
};
