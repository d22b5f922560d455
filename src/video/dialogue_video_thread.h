#pragma once

#include <QThread>

#include "base/result.h"
#include "base/stop_flag.h"
#include "video/render_job.h"

// One run, beside the window.
class DialogueVideoThread : public QThread {
  Q_OBJECT
 public:
  explicit DialogueVideoThread(const RenderJobParams& params);
  // Gives the film up and waits until nothing of the run is left.
  ~DialogueVideoThread() override;

  // The outcome is then an error without words.
  void cancel() { is_stopped_ = true; }

  // Once finished() has told that the run is over.
  const Result<>& outcome() const { return outcome_; }

 signals:
  void progress_updated(const QString& text);
  void scenes_rendered(int done, int count);

 protected:
  void run() override;

 private:
  const RenderJobParams params_;
  StopFlag is_stopped_ = false;
  Result<> outcome_;
};
