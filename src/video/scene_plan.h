#pragma once

#include <QPoint>
#include <QSize>
#include <QStringList>

#include "video/render_job.h"

// One spoken clause.
struct DialogueScene {
  QString speaker = {};
  QString text = {};
  bool is_last_clause = false;  // of its line
  double duration = 0;          // in seconds, with the pause behind a line
  QPoint start_pos = {};        // of the camera's window in the picture, before it shakes
  QString line_audio_path = {};
  double clause_start_time = 0;  // in the sound of the line
  double clause_duration = 0;
};

// The picture, enlarged, and the camera's window on it, which is as large as the film.
struct PictureSizes {
  QSize picture;
  QSize video;
};

struct RecordedLine {
  DialogueEntry entry;
  QString audio_path;
  double duration = 0;
};

// Cuts behind each mark of punctuation. There is always a clause, which may be empty.
QStringList split_into_clauses(const QString& text);

// A scene for each clause of the line, as long as its share of the characters.
QList<DialogueScene> plan_line_scenes(const RecordedLine& line, const RenderJobParams& params,
                                      const PictureSizes& sizes);
