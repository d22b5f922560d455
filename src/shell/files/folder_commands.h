#pragma once

#include "base/result.h"
#include "base/stop_flag.h"
#include "canvas/folders/folder_scene.h"
#include "shell/look/messenger.h"

class CanvasRegistry;
class NameDialog;
class NewFiles;

// What the user does with the files and folders of the project: the menu of a row and what is
// behind its entries. Open files follow, nothing is overwritten, and no call waits for the disk.
class FolderCommands : public QObject {
  Q_OBJECT
 public:
  FolderCommands(FolderScene& scene, CanvasRegistry& registry, Messenger& messenger,
                 NameDialog& name_dialog, NewFiles& new_files)
      : scene_(scene),
        registry_(registry),
        messenger_(messenger),
        name_dialog_(name_dialog),
        new_files_(new_files) {}

  void show_menu(const FolderRowPtr& row, const QPoint& screen_place);

  void cut_folder_or_file(const FolderRowPtr& row);
  void copy_folder_or_file(const FolderRowPtr& row);
  // Into the folder of the row, or beside its file.
  void paste_folder_or_file(const FolderRowPtr& row);
  void delete_folder_or_file(const FolderRowPtr& row);
  void rename_folder_or_file(const FolderRowPtr& row);

 signals:
  // The new path of what was moved or copied, empty after it went into the trash.
  void folder_changed(const QString& path);
  void search_wanted(const QString& folder_path);

 private:
  void ask_about_unsaved(const QString& path);
  void take_to_trash(const QString& path);
  // Work on the disk that may take long. Then a bar tells of it and can stop it, for as long as
  // somebody keeps the note.
  struct DiskWork {
    std::shared_ptr<StopFlag> is_stopped;
    std::shared_ptr<QObject> note;
  };
  DiskWork begin_work(const UiText& text) const;
  DiskWork begin_move(const QString& path) const;
  void finish(const Result<QString>& path);

  FolderScene& scene_;
  CanvasRegistry& registry_;
  Messenger& messenger_;
  NameDialog& name_dialog_;
  NewFiles& new_files_;
  QString path_to_cut_;  // or path_to_copy_, never both
  QString path_to_copy_;
};
