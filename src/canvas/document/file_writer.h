#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <functional>
#include <memory>

#include "base/result.h"

// Writes one file in the background. What is handed over while it is busy replaces what waits, so
// the newest always ends up on disk. It writes at once, but no faster than keys repeat.
class FileWriter : public QObject {
  Q_OBJECT
 public:
  struct Outcome {
    Result<> result;
    // Only the user can decide whether to write. Until then nothing is, and the newest waits.
    bool needs_answer = false;
  };
  // Runs on another thread, perhaps longer than the writer lives: it owns all that it uses.
  using Write = std::function<Outcome()>;

  explicit FileWriter(const QString& path);
  // Waits like finish_writing(), but only once. A disk that takes longer still gets the newest
  // content.
  ~FileWriter() override;

  void write(const QByteArray& content);
  void write_with(Write write);
  // The file has been moved.
  void set_path(const QString& path) { path_ = path; }

  // True while something waits for the disk, but not while it waits for an answer.
  bool is_writing() const;
  static constexpr int patience = 5000;
  // Waits no longer than that and handles no events. An error whenever the newest content is not on
  // disk.
  Result<> finish_writing(QDeadlineTimer deadline = QDeadlineTimer(patience));

  bool needs_answer() const;
  void write_again();
  // Somebody needs the file: the next failure is told, whatever has been told before.
  void tell_again();
  // Forgets what waits for an answer; finish_writing() gives `result` from now on.
  void drop(const Result<>& result);

 signals:  // from the event loop only, never from within a call
  void file_written(const QString& path);
  // Told once until writing succeeds again.
  void write_failed(const UiText& error);
  void answer_needed(const QString& path);

 private:
  struct State;
  void tell();

  QString path_;
  const std::shared_ptr<State> state_;
};
