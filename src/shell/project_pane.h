#pragma once

#include "shell/files/folder_commands.h"
#include "shell/files/new_files.h"
#include "shell/files/project_folder.h"
#include "shell/look/name_dialog.h"

class CanvasView;
class MainMenuBar;
class ToolPanel;
class ToolRequest;

// The project's folder in the left pane of the window, all that the user does with the files in it,
// and above them the user's tools.
class ProjectPane : public QObject {
  Q_OBJECT
 public:
  ProjectPane(CanvasHost& host, Messenger& messenger, const MainMenuBar& menu_bar,
              CanvasRegistry& registry, ProjectFiles& project_files);

  ToolRequest* const tool_request;
  ToolPanel* const tool_panel;
  CanvasView* const file_canvas_view;
  FolderScene& file_canvas_scene;

  ProjectFolder project_folder;
  NameDialog name_dialog;
  NewFiles new_files;
  FolderCommands folder_commands;

  void set_layout(QWidget& pane);

 private:
  void connect_menu(const MainMenuBar& menu_bar);
  void connect_files();

  CanvasRegistry& registry_;
  ProjectFiles& project_files_;
};
