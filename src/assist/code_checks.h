#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <optional>

#include "base/ui_text.h"

class CanvasHost;
class CanvasScene;

// Looks for mistakes in the canvas on which the user works: Python's own parser reads the text when
// typing pauses, and pylint the file when it is written. What they find shows on the canvas.
class CodeChecks : public QObject {
  Q_OBJECT
 public:
  explicit CodeChecks(CanvasHost& host) : host_(host) {}

  // The user works there from now on.
  void follow(CanvasScene& scene);
  // Why some mistakes are not found; none when everything is looked for.
  std::optional<UiText> missing_check() const { return std::nullopt; }
  void close(QDeadlineTimer deadline);

 private:
  CanvasHost& host_;
};
