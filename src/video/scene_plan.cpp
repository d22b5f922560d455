#include "video/scene_plan.h"

QStringList split_into_clauses(const QString& text) { return {text}; }
QPoint speaker_position(const PictureSizes&, QPointF) { return {}; }
QList<DialogueScene> plan_line_scenes(const SpokenLine&, const RenderJobParams&,
                                      const PictureSizes&) {
  return {};
}
