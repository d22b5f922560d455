#pragma once

#include <QObject>
#include <QPointer>
#include <QUuid>
#include <functional>

#include "base/result.h"
#include "canvas/document/file_writer.h"

class CanvasHost;
class CanvasMdiArea;
class CanvasScene;
class CanvasSubWindow;
class CanvasWidget;
class FileTabBar;
class QMdiSubWindow;

// Knows all canvases of Python files. Each lies in a sub-window; those on display have a tab, the
// others are hidden and keep their undo steps until somebody wants to see them again.
class CanvasRegistry : public QObject {
  Q_OBJECT
 public:
  CanvasRegistry(CanvasHost& host, CanvasMdiArea& mdi_area, FileTabBar& tab_bar);

  // The canvas that the user sees and works on; none while no canvas is on display.
  CanvasWidget* get_active_canvas_widget() const;
  // Hidden ones, too.
  QList<CanvasWidget*> canvas_widgets() const;
  CanvasWidget* canvas_of_file(const QString& path) const;
  // Of the file, or of all files in the folder.
  QList<CanvasWidget*> canvases_below(const QString& path) const;
  bool is_hidden(const CanvasWidget& canvas) const;

  // For whoever takes a file or folder elsewhere. `move` runs in the background and gives the new
  // path, or none for the trash. Before it, what is open there is written; afterwards the canvases
  // follow or, without a file, close.
  using Moved = std::function<void(const Result<QString>&)>;
  void move_files(const QString& path, const std::function<Result<QString>()>& move,
                  const Moved& done);

  CanvasWidget* create_new_canvas(bool hide = false, bool empty = false);
  // Brings a canvas to the front, hidden or not.
  void show_hidden_canvas(CanvasWidget* canvas);
  // Gives a hidden one its tab. What is in front stays there, with the keyboard.
  void show_tab(const CanvasWidget& canvas);
  // The hidden ones come up, and all are written to their files.
  void save_all_py_files();
  // Has all texts written and waits for the disk. The error tells of all that is not on it.
  Result<> save_before_closing() const { return save_before_closing(canvas_widgets()); }
  static Result<> save_before_closing(
      const QList<CanvasWidget*>& canvases,
      QDeadlineTimer deadline = QDeadlineTimer(FileWriter::patience));
  void hide_sub_window(int tab_index);
  void hide_canvas(const CanvasWidget& canvas);
  void close_sub_window(int tab_index);

  CanvasSubWindow* get_sub_window_by_tab_index(int index) const;
  // On which the user has worked last, of those on display.
  CanvasScene* get_non_folder_the_last_paint_scene() const;

 signals:
  // Somebody wanted to see a canvas, perhaps the same again.
  void canvas_shown();
  // Another canvas is the one that the user sees and works on, or its file has another path.
  void active_canvas_changed();
  // The new path is empty for the trash.
  void files_moved(const QString& old_path, const QString& new_path);

 private:
  void focus_on_sub_window(int tab_index);
  void on_sub_window_focus_changed(QMdiSubWindow* activated);
  void append_the_last_paint_scene(CanvasScene* scene);
  void forget(CanvasSubWindow* sub_window);
  void name_tab(int index, const CanvasWidget& canvas);
  void follow_files(const QString& old_path, const QString& new_path);
  CanvasSubWindow* get_sub_window_by_uuid(const QUuid& uuid) const;
  int find_tab_index_for_subwindow(const CanvasSubWindow& sub_window) const;
  QList<CanvasSubWindow*> sub_windows() const;

  CanvasHost& host_;
  CanvasMdiArea& mdi_area_;
  FileTabBar& tab_bar_;
  QList<QPointer<CanvasScene>> the_last_paint_scene_list_;  // the newest last
};
