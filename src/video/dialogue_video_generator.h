#pragma once

#include <QDeadlineTimer>
#include <QPointer>

#include "video/dialogue_video_thread.h"
#include "video/generator_columns.h"
#include "video/generator_settings.h"

class QProgressBar;

// The window in which a picture and a dialogue become a film. When it is closed, the run goes on.
class DialogueVideoGenerator : public QWidget {
  Q_OBJECT
 public:
  // What the first start shows stands in `sample_folder`.
  DialogueVideoGenerator(Language language, const QString& sample_folder, QWidget* parent);

  // Ends a run, which leaves nothing behind.
  void end_run();

 signals:
  void generation_wanted();  // whether or not there is enough for a film

 private:
  const Language language_;
};
