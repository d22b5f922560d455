#include "shell/files/unsaved_texts.h"

#include <QDateTime>
#include <QDir>

#include "base/error_log.h"
#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"

namespace {

FileWriter::Outcome write_for_owner(const QString& path, const QString& text) {
  QDir().mkpath(QFileInfo(path).path());
  QFile(path).open(QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner);
  return {write_file(path, text.toUtf8())};
}

void put_aside(const CanvasWidget& canvas, const QString& up_res_path, const QString& reason) {
  const QString& file = canvas.widget_file_path;
  const QString end = QDateTime::currentDateTime().toString("'.unsaved-'yyyyMMdd-HHmmss'.py'");
  const QString copy = backup_file_path(
      up_res_path, replace_py_with_json_or_pkl(file.isEmpty() ? canvas.windowTitle() : file, end));
  FileWriter writer(copy);
  writer.write_with([copy, text = canvas.canvas_scene()->document().text()] {
    return write_for_owner(copy, text);
  });
  log_error(reason);  // the writer tells its own failure
  if (writer.finish_writing()) log_error("The text is in " + copy);
}

}  // namespace

void save_or_put_aside(const QList<CanvasWidget*>& canvases, const QString& up_res_path) {
  for (const CanvasWidget* canvas : canvases) canvas->canvas_scene()->saving().try_again();
  const QDeadlineTimer deadline(FileWriter::patience);  // for all: their writers work side by side
  for (const CanvasWidget* canvas : canvases)
    if (const Result<> saved = canvas->canvas_scene()->saving().save_before_closing(deadline);
        !saved)
      put_aside(*canvas, up_res_path, saved.error().english);
}
