#pragma once

#include <QHash>
#include <QRectF>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// What is drawn of a suggestion: one part within its line, one below.
struct SuggestedPart {
  QRectF place;
  QStringList texts;

  bool operator==(const SuggestedPart&) const = default;
};

// The lines and houses that a view has shown, and the suggestion over them. It tells where
// something else is to be painted now.
class SeenRows {
 public:
  // Where these differ from what they were at the last call.
  QList<QRectF> renew(CanvasScene& scene, const QRectF& visible);
  QList<QRectF> renew_suggestion(const CanvasScene& scene);
  // It was painted in the meantime, or everything was.
  void forget(const CodeLine& line) {
    if (const auto row = seen_.find(&line); row != seen_.end()) row->look = 0;
  }
  void forget(const CanvasScene& scene) {
    visible_ = {};
    renew_suggestion(scene);
  }

 private:
  struct Row {
    QRectF place;
    const Box* around = nullptr;
    size_t look = 0;

    bool operator==(const Row&) const = default;
  };

  QRectF visible_;
  QHash<const Box*, Row> seen_;
  QList<SuggestedPart> suggestion_;
};
