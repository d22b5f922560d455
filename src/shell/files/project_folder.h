#pragma once

#include "canvas/document/file_writer.h"

class CanvasHost;
class CanvasRegistry;
class FolderScene;

// The folder that the user works in. It is shown on the folder canvas and offered again at the next
// start; what is open in it is noted in a backup folder of its own.
class ProjectFolder : public QObject {
  Q_OBJECT
 public:
  ProjectFolder(CanvasHost& host, CanvasRegistry& registry, FolderScene& folder_scene);

  // The folder named at the start. Without one it is the default folder, and the folders opened
  // before are offered.
  void begin(const QString& input_directory_path);
  // What is no folder changes nothing; the user is told.
  void open_folder(const QString& directory_path);
  // Offers the folders opened before or, when there are none, all that the disk has.
  void open_history_of_folder_or_open_input_folder();
  // Reads the folder canvas anew.
  void open_folder_renew();
  // Shows the resource folder in the desktop's file browser.
  void open_source_folder();

  // The place of the window and, for each file with a tab, which part of it is in sight. The file
  // in front is the last.
  void save_scenes_state();
  void finish_writing(QDeadlineTimer patience);

 private:
  void save_folder_state();
  QString folder_history_file_path() const;
  void select_folder_dialog(const QStringList& history_paths);
  void ask_for_folder();
  void write_state(FileWriter& writer, const QString& name, const QString& text) const;

  CanvasHost& host_;
  CanvasRegistry& registry_;
  FolderScene& folder_scene_;
  FileWriter folder_state_{"folder_state.txt"};
  FileWriter scenes_state_{"scene_state.txt"};
};
