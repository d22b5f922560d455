#include "run/run_trace.h"

#include <QFileInfo>

#include "analysis/trace_record_text.h"
#include "analysis/trace_reports.h"
#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "run/trace_parameter_dialog.h"

namespace {

QMap<QString, QList<int>> generate_include_linenos(CanvasHost& host) {
  QMap<QString, QList<int>> linenos;
  for (const CanvasWidget* canvas : host.canvas_widgets()) {
    const QList<int> trace_linenos = canvas->canvas_scene()->trace_linenos();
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
  for (const CanvasWidget* canvas : host_.canvas_widgets())
    canvas->canvas_scene()->set_executed_linenos({});
}

void RunTrace::take_reports(const QStringList& reports) {
  for (const QString& report : reports) take_trace_report(report, records, targets);
  if (!reports.isEmpty() && !mark_timer_.isActive()) mark_timer_.start();
}

void RunTrace::mark_executed_lines() {
  mark_timer_.stop();
  QStringList paths;
  for (const CanvasWidget* canvas : host_.canvas_widgets()) paths += canvas->widget_file_path;
  // The program knows its files by where their links lead.
  const auto follow_links = [paths] {
    QHash<QString, QString> real_paths;
    for (const QString& path : paths) real_paths[path] = QFileInfo(path).canonicalFilePath();
    return real_paths;
  };
  in_background(this, follow_links, [this](const QHash<QString, QString>& real_paths) {
    for (const CanvasWidget* canvas : host_.canvas_widgets()) {
      const QString path = real_paths.value(canvas->widget_file_path);
      const QList<int> linenos = records.trace_line_dict.value(path);
      if (!linenos.isEmpty()) canvas->canvas_scene()->set_executed_linenos(linenos);
    }
  });
}

bool RunTrace::agent_waits() const {
  const QList<DebugAgentState::Stage> stages{
      {"run_for_path_error", 0}, {"run_for_parameter", 0}, {"run_for_parameter", 1}};
  return stages.contains(agent.debug_agent_stage);
}

void RunTrace::get_trace_paremeter() {
  if (!trace_parameter_dialog_)
    trace_parameter_dialog_ = new TraceParameterDialog(
        host_.state, host_.state.up_res_path + "/Plenwick_res/trace_history.txt", host_.window());
  trace_parameter_dialog_->show();
  trace_parameter_dialog_->raise();
  trace_parameter_dialog_->activateWindow();
}

void RunTrace::clear_trace_record() {
  ::clear_trace_record(records, targets);
  for (const CanvasWidget* canvas : host_.canvas_widgets()) {
    canvas->canvas_scene()->executed_lines.clear();  // a program that still runs brings more
    canvas->canvas_scene()->update();
  }
}

QString RunTrace::record_text() const {
  return trace_record_text(records, targets, trace_key_, host_.state.language);
}
