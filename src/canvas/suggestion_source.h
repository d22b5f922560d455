#pragma once

#include <QPointer>
#include <QString>

class CanvasScene;

// The completion agent. It gets the text of a file only when the user has agreed to that; without
// a main window there is none.
class SuggestionSource {
 public:
  virtual ~SuggestionSource() = default;

  struct CompletionRequest {
    QPointer<CanvasScene> scene;  // that shows the answer
    qsizetype offset = 0;         // of the text cursor, in bytes of the text
    QString path;
    QString content;
  };
  virtual bool wants_completion_requests() const { return false; }
  // The answer to an earlier request comes no more.
  virtual void send_message_to_super(const CompletionRequest&) {}
};
