#include "shell/files/project_files.h"

#include <QDir>
#include <QFileDialog>

#include "base/background.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_state_files.h"

namespace {

constexpr qint64 megabyte = 1'000'000;
constexpr qint64 large_file = 10 * megabyte;

Result<QString> text_of_file(const QString& path) {
  const Result<QString> text = PyFileStore(path, {}).read();
  return text ? python_source(*text) : text;
}

}  // namespace

struct ProjectFiles::File {
  qint64 size = 0;
  std::optional<Result<QString>> text = {};  // none of a large file
  QStringList structure_list = {};
};

ProjectFiles::ProjectFiles(CanvasHost& host, Messenger& messenger, CanvasRegistry& registry)
    : host_(host), messenger_(messenger), registry_(registry) {
  connect(&registry, &CanvasRegistry::files_moved, this, &ProjectFiles::follow_files);
}

void ProjectFiles::open_file() {
  const Language language = host_.state.language;
  auto* dialog =
      new QFileDialog(host_.window(), ui_text("Open File", "打开文件").in(language), "./",
                      ui_text("Files (*.py *.txt)", "文件 (*.py *.txt)").in(language));
  dialog->setFileMode(QFileDialog::ExistingFile);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFileDialog::fileSelected, this,
          [this](const QString& path) { open_file(path); });
  dialog->open();
}

void ProjectFiles::open_file(const QString& path) {
  path.endsWith(".txt") ? read_text_file(path, false) : open_py_file(path);
}

void ProjectFiles::read_text_file(const QString& path, bool is_large_too) {
  const auto work = [path, is_large_too]() -> File {
    const qint64 size = QFileInfo(path).size();
    if (size > large_file && !is_large_too) return {size};
    return {size, text_of_file(path)};
  };
  in_background(this, work, [this, path, note = note_of_opening(path)](const File& file) {
    if (!file.text)
      return ask_about_size(path, file.size, [this, path](bool opens) {
        if (opens) read_text_file(path, true);
      });
    *file.text ? emit text_file_read(**file.text) : host_.message_box(file.text->error());
  });
}

void ProjectFiles::open_py_file(const QString& path, const Opened& then) {
  open(path, [this, then](CanvasWidget* canvas) {
    registry_.show_hidden_canvas(canvas);
    if (then) then(canvas);
  });
}

void ProjectFiles::open_behind(const QString& path, const Opened& then) {
  open(path, [this, then](CanvasWidget* canvas) {
    registry_.show_tab(*canvas);
    then(canvas);
  });
}

void ProjectFiles::open(const QString& path, const Opened& then) {
  if (!path.endsWith(".py")) return;
  if (CanvasWidget* canvas = registry_.canvas_of_file(path)) return then(canvas);
  const bool is_opening = opening_.contains(path);
  opening_[path] += then;
  if (!is_opening) read(path, false);
}

void ProjectFiles::read(const QString& path, bool is_large_too) {
  const auto work = [path, is_large_too, up_res_path = host_.state.up_res_path]() -> File {
    const qint64 size = QFileInfo(path).size();
    if (size > large_file && !is_large_too) return {size};
    const Result<QString> text = PyFileStore(path, {}).read();
    if (!text) return {size, text};
    return {size, text, check_json_file_existed(up_res_path, path)};
  };
  in_background(this, work,
                [this, path, note = note_of_opening(path)](const File& file) { take(path, file); });
}

void ProjectFiles::take(const QString& path, const File& file) {
  if (!opening_.contains(path)) return;  // it has moved meanwhile
  if (!file.text)
    return ask_about_size(path, file.size, [this, path](bool opens) {
      if (opens)
        read(path, true);
      else
        opening_.remove(path);
    });
  const QList<Opened> waiting = opening_.take(path);
  if (!*file.text) return host_.message_box(file.text->error());
  CanvasWidget* canvas = open_py_file_hideen(path, file);
  for (const Opened& then : waiting) then(canvas);
}

CanvasWidget* ProjectFiles::open_py_file_hideen(const QString& path, const File& file) {
  CanvasWidget* canvas = registry_.create_new_canvas(true);
  CanvasScene& scene = *canvas->canvas_scene();
  scene.saving().take_file(path, **file.text);
  canvas->current_json_save_path = json_file_path(host_.state.up_res_path, path);
  scene.saving().structure_list = file.structure_list;
  scene.create_canvas_scene_content_from_py(**file.text, false);
  // Not earlier: threads share one store of memory and would hold up the reading of the canvas.
  emit file_read(&scene, **file.text);
  return canvas;
}

// What was being read opens from its new place.
void ProjectFiles::follow_files(const QString& old_path, const QString& new_path) {
  for (const QString& path : opening_.keys()) {
    if (!is_path_inside_folder(old_path, path)) continue;
    const QList<Opened> waiting = opening_.take(path);
    if (new_path.isEmpty()) continue;
    for (const Opened& then : waiting) open(new_path + path.mid(old_path.size()), then);
  }
}

// A disk may have to wake up, and a large file takes a while.
Messenger::ProgressNote ProjectFiles::note_of_opening(const QString& path) const {
  return messenger_.show_progress(
      ui_text("Opening %1...", "正在打开 %1...").arg(QFileInfo(path).fileName()));
}

void ProjectFiles::ask_about_size(const QString& path, qint64 size,
                                  const std::function<void(bool opens)>& answer) {
  host_.ask(ui_text("%1 has %2 MB. Opening it can take minutes and much memory. Open it?",
                    "%1 有 %2 MB。打开它可能需要几分钟和大量内存。要打开吗？")
                .arg(path, QString::number(size / megabyte)),
            ui_text("Open", "打开"), ui_text("Cancel", "取消"), answer);
}
