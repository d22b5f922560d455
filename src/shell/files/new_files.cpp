#include "shell/files/new_files.h"

#include "base/background.h"
#include "base/folder_files.h"
#include "canvas/canvas_host.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/highlighted_text.h"
#include "shell/files/project_files.h"
#include "shell/look/name_dialog.h"

namespace {

// Who types at once replaces the line that a new file begins with.
void mark_first_line(const CanvasWidget* canvas) {
  CanvasScene& scene = *canvas->canvas_scene();
  if (const LinePtr line = scene.document().get_item_line_by_lineno_in_pyfile(1))
    scene.highlighted_text().select({line, 0}, {line, int(line->text_find().size())});
}

}  // namespace

void NewFiles::create_new_canvas_file(const QString& folder_path) {
  const auto open = [this](const QString& path) {
    project_files_.open_py_file(path, mark_first_line);
  };
  ask_and_make("new_canvas.py", open, [folder_path](const QString& name) {
    return make_file(folder_path, name, "# This is a new file\n");
  });
}

void NewFiles::create_new_folder(const QString& folder_path) {
  ask_and_make("new_folder", {},
               [folder_path](const QString& name) { return make_folder(folder_path, name); });
}

void NewFiles::create_empty_canvas() { create_new_canvas_file(host_.state.folder_path); }

void NewFiles::ask_and_make(const QString& proposed_name, const Made& then,
                            const std::function<Result<QString>(const QString&)>& make) {
  const auto finish = [this, then](const Result<QString>& path) {
    if (!path) return host_.message_box(path.error());
    emit made(*path);
    if (then) then(*path);
  };
  name_dialog_.create_dialog_to_input({.default_file_name = proposed_name},
                                      [this, make, finish](const QString& name) {
                                        if (!name.isEmpty())
                                          in_background(
                                              this, [make, name] { return make(name); }, finish);
                                      });
}
