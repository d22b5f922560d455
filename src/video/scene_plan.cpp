#include "video/scene_plan.h"

#include <QRegularExpression>

#include "base/python_text.h"
#include "video/camera.h"

QStringList split_into_clauses(const QString& text) {
  static const QRegularExpression behind_mark("(?<=[，。？！；、,.?!;])");
  QStringList clauses;
  for (const QString& piece : text.split(behind_mark))
    if (const QString clause = strip(piece); !clause.isEmpty()) clauses += clause;
  if (clauses.isEmpty()) return {text};
  for (QString& clause : clauses)
    if (QStringView(u"，。、,.;").contains(clause.back())) clause = strip(clause.chopped(1));
  return clauses;
}

QList<DialogueScene> plan_line_scenes(const RecordedLine& line, const RenderJobParams& params,
                                      const PictureSizes& sizes) {
  const QStringList clauses = split_into_clauses(line.entry.text);
  const double total = std::max<qsizetype>(1, character_count(clauses.join("")));
  DialogueScene scene;
  scene.speaker = line.entry.speaker;
  scene.start_pos = speaker_position(sizes, params.focus_of(scene.speaker));
  scene.line_audio_path = line.audio_path;
  QList<DialogueScene> scenes;
  for (const QString& clause : clauses) {
    scene.text = clause;
    scene.clause_duration = character_count(clause) / total * line.duration;
    scene.duration = scene.clause_duration;
    scenes += scene;
    scene.clause_start_time += scene.clause_duration;
  }
  scenes.last().is_last_clause = true;
  scenes.last().duration += params.pause_duration;
  return scenes;
}
