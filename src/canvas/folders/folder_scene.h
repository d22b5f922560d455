#pragma once

#include <QFileSystemWatcher>
#include <QGraphicsScene>
#include <QTimer>

#include "canvas/folders/folder_painter.h"

class CanvasHost;
class SceneView;

// The files and folders of the project as a tree, below the project folder itself. Follows what
// others do in the folders that are open.
class FolderScene : public QGraphicsScene {
  Q_OBJECT
 public:
  // Shows itself in the view, which owns it.
  FolderScene(CanvasHost& host, SceneView* view);

  CanvasHost& main_window() const { return host_; }

  // Reads the project folder and all folders in it that are open, without waiting for the disk.
  void read_in_folder(const QString& path);
  // Opens those of these folders that are closed, where they are in sight.
  void open_folder_state(const QStringList& paths);
  // Reads the folder again, opens what is around this file or folder and goes to its row.
  void show_path(const QString& path);
  // What was open in a folder is still open at its new path.
  void follow_folder(const QString& old_path, const QString& new_path);
  // What is shown, from top to bottom.
  const QList<FolderRowPtr>& list0() const { return list0_; }
  FolderRowPtr posline;  // the chosen one of them
  // Opens a folder or closes it.
  void toggleButtonIcon(const FolderRowPtr& row);
  // While rows have spoken numbers: chooses the one with this number. It opens nothing.
  bool choose_by_label(int label);
  // Others come into sight and get the numbers. False while none has one.
  bool scroll_numbers(int direction);
  // Opens the menu of the chosen row, if there is one.
  bool show_menu();
  // The row of this file is marked as the one in front.
  void mark_file(const QString& path);
  // Hides the toolkit's operation, which forgets the whole picture when a part is painted first.
  void update();

 signals:
  void folder_read();     // list0() is new
  void folder_toggled();  // by the user
  // A click is no wish to see what only other programs can show.
  void file_chosen(const QString& path, bool is_click = false);
  void menu_wanted(const FolderRowPtr& row, const QPoint& screen_place);

 protected:
  bool event(QEvent* event) override;
  void drawBackground(QPainter* painter, const QRectF& exposed) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;

 private:
  void tell_unreadable_folders(const QList<FolderEntry>& entries);
  void show_entries(const QList<FolderEntry>& entries);
  void make_rows(const QList<FolderEntry>& entries);
  void watch_open_folders();
  bool gets_keys() const;
  bool has_numbers() const;
  // Those in sight, from the top, with their spoken numbers.
  QList<std::pair<int, FolderRowPtr>> numbered_rows() const;
  void draw_numbers(QPainter& painter, const QRectF& exposed) const;
  FolderRowPtr row_at(const QPointF& point) const;
  void choose(const FolderRowPtr& row);
  // Chooses a row and brings it into sight.
  void go_to(const FolderRowPtr& row);
  void press(const FolderRowPtr& row, bool is_click = false);
  // Where a key leads, which may be beyond the first or the last row.
  std::optional<qsizetype> index_after(int key) const;

  CanvasHost& host_;
  SceneView& view_;
  FolderPainter painter_;
  QString folder_;
  QSet<QString> open_folders_;  // also those in closed ones
  QString path_to_show_;        // once it is read
  int last_reading_ = 0;
  bool is_reading_ = false;
  bool is_outdated_ = false;  // what is being read, as more is wanted since
  QFileSystemWatcher watcher_;
  QTimer read_again_;
  QList<FolderRowPtr> list0_;
  QString file_in_front_;
  FolderRowPtr first_numbered_;  // while it is in sight; else the first one that is
};
