#pragma once

#include <QDeadlineTimer>
#include <QPointer>
#include <QSet>
#include <QThreadPool>
#include <QTimer>
#include <atomic>

#include "base/result.h"
#include "canvas/marks/syntax_tips.h"

class CanvasHost;
class CanvasScene;

// Looks for mistakes in the canvas on which the user works: Python's own parser reads the text when
// typing pauses, and pylint the file when it is written. What they find shows on the canvas.
class CodeChecks : public QObject {
  Q_OBJECT
 public:
  explicit CodeChecks(CanvasHost& host);
  ~CodeChecks() override;

  // The user works there from now on.
  void follow(CanvasScene& scene);
  // Why some mistakes are not found; none when everything is looked for.
  std::optional<UiText> missing_check() const;
  void close(QDeadlineTimer deadline);

 private:
  using Check = SyntaxTips::Check;
  // No list: what was found before still holds.
  using Findings = Result<std::optional<QList<SyntaxTip>>>;
  struct Look {
    QPointer<CanvasScene> scene;
    Check check;
    size_t text;  // its hash
    bool operator==(const Look&) const = default;
  };

  void leave_text();
  void look(Check check);
  void take(const Look& look, const Findings& findings);

  CanvasHost& host_;
  QPointer<CanvasScene> scene_;
  QTimer typing_pause_;
  QTimer written_pause_;  // each Enter writes the file
  // Tells all who look at a text that the canvas has another one.
  std::shared_ptr<std::atomic<bool>> is_outdated_ = std::make_shared<std::atomic<bool>>(false);
  QSet<Check> begun_;  // with the present text
  QList<Look> looks_;  // that are done, the last of each check at each canvas
  QMap<Check, UiText> missing_;
  QThreadPool pylint_thread_;
};
