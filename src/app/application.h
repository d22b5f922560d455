#pragma once

#include <QApplication>

// The toolkit's application, which outlives an unexpected error: whatever an event handler, a timer
// or a paint lets escape goes to the error log, and the event loop goes on.
class Application : public QApplication {
  Q_OBJECT
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override;
};

// Starts the program and runs it until its window is closed; gives the exit code. Settings and word
// lists are kept in `up_res_path`, by default in the program's own resource folder.
int run_application(int argc, char** argv, QString up_res_path = {});
