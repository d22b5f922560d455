#include "shell/files/project_folder.h"

#include <QDir>
#include <QFileDialog>

#include "base/background.h"
#include "base/error_log.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "base/system_opener.h"
#include "base/text_files.h"
#include "canvas/canvas_view.h"
#include "canvas/folders/folder_scene.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/files/folder_select_dialog.h"

namespace {

// "path, x, y", where x and y are the place at the upper left corner of the view.
QString state_line(const CanvasWidget& canvas) {
  const QPointF corner = canvas.canvas_view()->mapToScene(QPoint());
  return canvas.widget_file_path + ", " + float_text(corner.x()) + ", " + float_text(corner.y()) +
         '\n';
}

}  // namespace

ProjectFolder::ProjectFolder(CanvasHost& host, CanvasRegistry& registry, FolderScene& folder_scene)
    : host_(host), registry_(registry), folder_scene_(folder_scene) {
  connect(&folder_scene, &FolderScene::folder_read, this, &ProjectFolder::save_folder_state);
  connect(&folder_scene, &FolderScene::folder_toggled, this, &ProjectFolder::save_folder_state);
}

QString ProjectFolder::folder_history_file_path() const {
  return host_.state.res_path() + "/folder_history.txt";
}

void ProjectFolder::begin(const QString& input_directory_path) {
  const auto prepare = [history = folder_history_file_path()] {
    QDir().mkpath(usual_scraper_folder());  // when that fails, the folder canvas tells
    return read_recent_lines(history);
  };
  in_background(this, prepare, [=, this](const Result<QStringList>& history) {
    host_.state.folder_path = usual_scraper_folder();
    if (!input_directory_path.isEmpty()) return open_folder(input_directory_path);
    open_folder_renew();
    if (const QStringList paths = history.value_or({}); !paths.isEmpty())
      select_folder_dialog(paths);
  });
}

void ProjectFolder::open_folder(const QString& directory_path) {
  const QString path = whole_path(directory_path);
  const auto check = [path, history = folder_history_file_path()] {
    if (!QFileInfo(path).isDir()) return false;
    if (const Result<> recorded = add_recent_line(history, path); !recorded)
      log_error(recorded.error().english);
    return true;
  };
  in_background(this, check, [this, path](bool is_folder) {
    constexpr int time_to_read = 6000;
    if (is_folder)
      host_.state.folder_path = path;
    else
      host_.show_message(host_.window(),
                         ui_text("The path is not a valid directory or does not exist: %1",
                                 "该路径不是有效的文件夹或不存在：%1")
                             .arg(path),
                         time_to_read);
    open_folder_renew();
  });
}

void ProjectFolder::open_folder_renew() {
  const QString& path = host_.state.folder_path;
  if (!path.isEmpty()) folder_scene_.read_in_folder(path);  // else the start is not over
}

void ProjectFolder::open_history_of_folder_or_open_input_folder() {
  const auto read = [path = folder_history_file_path()] { return read_recent_lines(path); };
  in_background(this, read, [this](const Result<QStringList>& history) {
    if (!history) host_.message_box(history.error());
    const QStringList paths = history.value_or({});
    paths.isEmpty() ? ask_for_folder() : select_folder_dialog(paths);
  });
}

void ProjectFolder::select_folder_dialog(const QStringList& history_paths) {
  auto* dialog = new FolderSelectDialog(history_paths, host_.state.language, host_.window());
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QDialog::finished, this, [this, dialog](int result) {
    if (result == FolderSelectDialog::THIRD_BUTTON_CODE) return ask_for_folder();
    if (result != QDialog::Accepted) return;
    if (const QString path = dialog->selected_folder_path(); !path.isEmpty()) open_folder(path);
  });
  dialog->open();
}

void ProjectFolder::ask_for_folder() {
  auto* dialog =
      new QFileDialog(host_.window(), ui_text("Open Folder", "打开文件夹").in(host_.state.language),
                      QFileInfo(host_.state.folder_path).path());
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFileDialog::fileSelected, this, &ProjectFolder::open_folder);
  dialog->open();
}

void ProjectFolder::open_source_folder() {
  open_path_in_system(host_.state.up_res_path, this,
                      [this](const UiText& error) { host_.message_box(error); });
}

void ProjectFolder::save_folder_state() {
  QString text;
  for (const FolderRowPtr& row : folder_scene_.list0())
    if (row->is_folder && !row->icon_is_right) text += row->folder_path + '\n';
  write_state(folder_state_, "folder_state.txt", text);
}

void ProjectFolder::save_scenes_state() {
  const QRect place = host_.window()->geometry();
  QString text =
      QString("%1 %2 %3 %4\n").arg(place.x()).arg(place.y()).arg(place.width()).arg(place.height());
  const CanvasWidget* active = registry_.get_active_canvas_widget();
  for (int index = 0;; ++index) {
    const CanvasSubWindow* sub_window = registry_.get_sub_window_by_tab_index(index);
    if (!sub_window) break;
    if (sub_window->canvas_widget() != active) text += state_line(*sub_window->canvas_widget());
  }
  if (active) text += state_line(*active);
  write_state(scenes_state_, "scene_state.txt", text);
}

void ProjectFolder::write_state(FileWriter& writer, const QString& name,
                                const QString& text) const {
  const CanvasHostState& state = host_.state;
  const QString folder =
      state.up_res_path + "/Plenwick_backup/" + QFileInfo(state.folder_path).fileName() + "_backup";
  writer.write_with([folder, name, text]() -> FileWriter::Outcome {
    QDir().mkpath(folder);
    return {write_file(folder + '/' + name, text.toUtf8())};
  });
}

void ProjectFolder::finish_writing(QDeadlineTimer patience) {
  for (FileWriter* writer : {&folder_state_, &scenes_state_})
    if (const Result<> written = writer->finish_writing(patience); !written)
      log_error(written.error().english);
}
