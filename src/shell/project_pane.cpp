#include "shell/project_pane.h"

#include <QGuiApplication>
#include <QVBoxLayout>

#include "base/paths.h"
#include "canvas/canvas_host.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/files/project_files.h"
#include "shell/files/tool_panel.h"
#include "shell/files/tool_request.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"

ProjectPane::ProjectPane(CanvasHost& host, Messenger& messenger, const MainMenuBar& menu_bar,
                         CanvasRegistry& registry, ProjectFiles& project_files)
    : tool_request(new ToolRequest(host.state.language)),
      tool_panel(new ToolPanel(usual_scraper_folder(), host.state.language)),
      file_canvas_view(new CanvasView(host)),
      file_canvas_scene(*new FolderScene(host, file_canvas_view)),
      project_folder(host, registry, file_canvas_scene),
      name_dialog(*host.window(), host.state),
      new_files(host, name_dialog, project_files),
      folder_commands(file_canvas_scene, registry, messenger, name_dialog, new_files),
      registry_(registry),
      project_files_(project_files) {
  connect_menu(menu_bar);
  connect_files();
}

void ProjectPane::connect_menu(const MainMenuBar& menu_bar) {
  const auto on_menu = [](const QAction* action, auto* service, auto operation) {
    connect(action, &QAction::triggered, service, [=] { (service->*operation)(); });
  };
  on_menu(menu_bar.new_canvas_action, &new_files, &NewFiles::create_empty_canvas);
  on_menu(menu_bar.open_folder_action, &project_folder,
          &ProjectFolder::open_history_of_folder_or_open_input_folder);
  on_menu(menu_bar.open_source_folder_action, &project_folder, &ProjectFolder::open_source_folder);
}

void ProjectPane::connect_files() {
  connect(&file_canvas_scene, &FolderScene::file_chosen, &project_files_,
          qOverload<const QString&, bool>(&ProjectFiles::open_file));
  connect(&file_canvas_scene, &FolderScene::menu_wanted, &folder_commands,
          &FolderCommands::show_menu);
  connect(&file_canvas_scene, &FolderScene::folder_read, tool_panel, &ToolPanel::renew);
  connect(&new_files, &NewFiles::made, &file_canvas_scene, &FolderScene::show_path);
  connect(&folder_commands, &FolderCommands::folder_changed, &file_canvas_scene,
          &FolderScene::show_path);
  // A disk in the network does not tell what others do in the folder.
  connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState now) {
    if (now != Qt::ApplicationActive) return;
    project_folder.open_folder_renew();
    tool_panel->renew();
  });
  connect(&registry_, &CanvasRegistry::active_canvas_changed, this, [this] {
    const CanvasWidget* canvas = registry_.get_active_canvas_widget();
    file_canvas_scene.mark_file(canvas ? canvas->widget_file_path : QString());
    project_folder.save_scenes_state();
  });
}

void ProjectPane::set_layout(QWidget& pane) {
  auto* column = new QVBoxLayout(&pane);
  column->setContentsMargins(10, 0, 10, 0);
  column->setSpacing(0);
  column->addWidget(tool_request);
  column->addWidget(tool_panel);
  column->addWidget(file_canvas_view, 1);
}
