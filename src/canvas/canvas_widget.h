#pragma once

#include <QAction>
#include <QUndoStack>
#include <QWidget>

#include "canvas/canvas_host.h"

class CanvasJsonWindow;
class CanvasScene;
class CanvasView;

// The frame of one canvas: its view and what belongs to it.
class CanvasWidget : public QWidget {
  Q_OBJECT
 public:
  explicit CanvasWidget(CanvasHost& main_window, QWidget* parent = nullptr,
                        bool folder_canvas_scene = false);
  ~CanvasWidget() override;

  CanvasHost& main_window() const { return host_; }
  CanvasView* canvas_view() const { return canvas_view_; }
  CanvasScene* canvas_scene() const { return canvas_scene_; }
  CanvasJsonWindow* json_window() const { return json_window_; }

  QUndoStack undo_stack;
  QAction* const undo_action_menu;
  QAction* const redo_action_menu;

  QString widget_file_path;  // of the Python file that it shows
  bool stop_jump = false;    // jumps are refused while found text is replaced

 private:
  CanvasHost& host_;
  CanvasView* canvas_view_;
  CanvasJsonWindow* json_window_;
  CanvasScene* canvas_scene_;
};
