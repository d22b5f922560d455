#pragma once

#include <QDateTime>
#include <QPointer>
#include <QTimer>

#include "analysis/runs/trace_preparation.h"
#include "canvas/canvas_host.h"

class CanvasScene;
class QFileInfo;
class TraceParameterDialog;

// What the user's programs are watched for, and what the last one has told.
class RunTrace : public QObject {
  Q_OBJECT
 public:
  explicit RunTrace(CanvasHost& host);

  TraceTargets targets;
  RunRecords records;
  // These two belong to the agent that looks for faults.
  DebugAgentState agent;
  CodeIndexHolder analyzer;

  TraceWishes wishes_for(const QString& file) const;
  // A program starts: nothing has been told yet, and no line has run.
  void begin(const PreparedTrace& prepared);
  void take_reports(const QStringList& reports);
  // What is looked into can be renamed.
  void follow_files(const QString& old_path, const QString& new_path);
  // On all canvases; while a program runs, once a second, and when a canvas is opened.
  void mark_executed_lines();

  void get_trace_paremeter();
  void clear_trace_record();
  // What was told of values, and the ticks of the rows that the user has asked for.
  void clear_handle_input_trace_info();
  QString record_text() const;

 private:
  void mark_lines_of(CanvasScene& scene, const QFileInfo& file);

  CanvasHost& host_;
  QString trace_key_;
  QTimer mark_timer_;
  QDateTime begin_time_;
  QList<QPointer<CanvasScene>> scenes_of_run_;  // whose lines have the numbers of the run
  QPointer<TraceParameterDialog> trace_parameter_dialog_;
};
