#include "shell/files/project_files.h"

#include <QDir>
#include <QFileDialog>
#include <QStringDecoder>

#include "base/background.h"
#include "base/paths.h"
#include "base/state_file_names.h"
#include "base/system_opener.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_state_files.h"

namespace {

constexpr qint64 megabyte = 1'000'000;
constexpr qint64 large_file = 10 * megabyte;

// By its beginning: a film is never read as a whole. What can't be opened counts as text, since
// reading it tells the user why.
bool is_text(const QString& path) {
  if (path.endsWith(".txt")) return true;
  if (!QFileInfo(path).isFile()) return false;
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return true;
  constexpr qint64 beginning = 64'000;
  const QByteArray bytes = file.read(beginning);
  QStringDecoder decoder(QStringDecoder::Utf8);  // the last character may be cut
  std::ignore = QString(decoder(bytes));
  return !decoder.hasError() && !bytes.contains('\0');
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
      new QFileDialog(host_.window(), ui_text("Open File", "打开文件").in(language), "./");
  dialog->setFileMode(QFileDialog::ExistingFile);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFileDialog::fileSelected, this,
          [this](const QString& path) { open_file(path); });
  dialog->open();
}

void ProjectFiles::open_file(const QString& path, bool only_text) {
  if (path.endsWith(".py")) return open_py_file(path);
  const bool is_opening = others_opening_.contains(path);
  others_opening_[path] |= !only_text;  // a double click begins with a click
  if (!is_opening) read_text_file(path, false);
}

void ProjectFiles::read_text_file(const QString& path, bool is_large_too) {
  const auto work = [path, is_large_too]() -> std::optional<File> {
    if (!is_text(path)) return {};
    const qint64 size = QFileInfo(path).size();
    if (size > large_file && !is_large_too) return File{size};
    return File{size, PyFileStore(path, {}).read()};
  };
  const auto show = [this, path, note = note_of_opening(path)](const std::optional<File>& file) {
    if (file && !file->text)
      return ask_about_size(path, file->size, [this, path](bool opens) {
        opens ? read_text_file(path, true) : void(others_opening_.remove(path));
      });
    const bool opens_others = others_opening_.take(path);
    if (file)
      *file->text ? emit text_file_read(path, **file->text)
                  : host_.message_box(file->text->error());
    else if (opens_others)
      open_path_in_system(path, this, [this](const UiText& error) { host_.message_box(error); });
  };
  in_background(this, work, show);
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
