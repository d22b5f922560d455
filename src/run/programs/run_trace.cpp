#include "run/programs/run_trace.h"

#include <QFileInfo>

#include "analysis/runs/trace_record_text.h"
#include "analysis/runs/trace_reports.h"
#include "base/background.h"
#include "base/paths.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/marks/traced_lines.h"
#include "run/programs/trace_parameter_dialog.h"

namespace {

QMap<QString, QList<int>> generate_include_linenos(CanvasHost& host) {
  QMap<QString, QList<int>> linenos;
  for (const CanvasWidget* canvas : host.canvas_widgets()) {
    const QList<int> trace_linenos = canvas->canvas_scene()->traced_lines().trace_linenos();
    if (!canvas->widget_file_path.isEmpty() && !trace_linenos.isEmpty())
      linenos[canvas->widget_file_path] = trace_linenos;
  }
  return linenos;
}

}  // namespace

RunTrace::RunTrace(CanvasHost& host) : host_(host) {
  mark_timer_.setSingleShot(true);
  mark_timer_.setInterval(1000);
  connect(&mark_timer_, &QTimer::timeout, this, &RunTrace::mark_executed_lines);
}

TraceWishes RunTrace::wishes_for(const QString& file) const {
  const QString& folder = host_.state.folder_path;
  return {.file = file,
          .folder_path = folder,
          .ask_ai_history_folder = folder + "/ask_ai_history",
          .targets = targets,
          .agent = agent,
          .analyzer = analyzer,
          .rows = trace_parameter_dialog_ ? trace_parameter_dialog_->rows() : QList<TraceRow>(),
          .trace_stops = generate_include_linenos(host_)};
}

void RunTrace::begin(const PreparedTrace& prepared) {
  targets = prepared.targets;
  records = prepared.records;
  trace_key_ = prepared.trace_key;
  mark_timer_.stop();
  begin_time_ = QDateTime::currentDateTimeUtc();
  scenes_of_run_.clear();
  for (const CanvasWidget* canvas : host_.canvas_widgets()) {
    canvas->canvas_scene()->traced_lines().set_executed_linenos({});
    scenes_of_run_ += canvas->canvas_scene();
  }
}

void RunTrace::take_reports(const QStringList& reports) {
  for (const QString& report : reports) take_trace_report(report, records, targets);
  if (!reports.isEmpty() && !mark_timer_.isActive()) mark_timer_.start();
}

void RunTrace::follow_files(const QString& old_path, const QString& new_path) {
  for (QString* file :
       {&agent.source_code_info.file, &targets.trace_target_file, &records.target_file})
    *file = path_after_move(*file, old_path, new_path);
}

void RunTrace::mark_executed_lines() {
  mark_timer_.stop();
  if (records.trace_line_dict.isEmpty()) return;
  QStringList paths;
  for (const CanvasWidget* canvas : host_.canvas_widgets()) paths += canvas->widget_file_path;
  // The program knows its files by where their links lead.
  const auto look = [paths] {
    QHash<QString, QFileInfo> files;
    for (const QString& path : paths) {
      QFileInfo file(QFileInfo(path).canonicalFilePath());
      file.stat();
      files[path] = file;
    }
    return files;
  };
  in_background(this, look, [this](const QHash<QString, QFileInfo>& files) {
    for (const CanvasWidget* canvas : host_.canvas_widgets())
      mark_lines_of(*canvas->canvas_scene(), files.value(canvas->widget_file_path));
  });
}

void RunTrace::mark_lines_of(CanvasScene& scene, const QFileInfo& file) {
  const QList<int> linenos = records.trace_line_dict.value(file.filePath());
  if (linenos.isEmpty()) return;
  if (!scenes_of_run_.contains(&scene)) {
    // Opened since then. In a file that has changed the numbers mean other lines.
    if (file.lastModified() > begin_time_) return;
    scenes_of_run_ += &scene;
  }
  scene.traced_lines().set_executed_linenos(linenos);
}

void RunTrace::get_trace_paremeter() {
  if (!trace_parameter_dialog_)
    trace_parameter_dialog_ = new TraceParameterDialog(
        host_.state, host_.state.res_path() + "/trace_history.txt", host_.window());
  trace_parameter_dialog_->show();
  trace_parameter_dialog_->raise();
  trace_parameter_dialog_->activateWindow();
}

void RunTrace::clear_trace_record() {
  ::clear_trace_record(records, targets);
  for (const CanvasWidget* canvas : host_.canvas_widgets()) {
    CanvasScene& scene = *canvas->canvas_scene();
    scene.traced_lines().executed_lines.clear();  // a program that still runs brings more
    scene.update();
  }
}

void RunTrace::clear_handle_input_trace_info() {
  clear_trace_info(records, targets);
  if (trace_parameter_dialog_) trace_parameter_dialog_->untick_rows();
}

QString RunTrace::record_text() const {
  return trace_record_text(records, targets, trace_key_, host_.state.language);
}
