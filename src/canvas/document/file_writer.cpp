/*
 * Writes a file on a thread of its own pool, so that a slow disk doesn't hold up the caller.
 * write_with() leaves the newest content in `waiting`, and write_all() takes it from there until
 * nothing newer has come. Each outcome goes back through a queued call of tell(), which emits the
 * signal. The state is shared with the worker and may outlive the writer; its mutex guards every
 * field. A write that needs an answer stops the work until write_again() or drop().
 */
#include "canvas/document/file_writer.h"

#include <QThreadPool>
#include <condition_variable>
#include <mutex>

#include "base/error_log.h"
#include "base/files.h"

namespace {

// Not the global pool, where saving would wait behind long work.
QThreadPool& writer_threads() {
  static QThreadPool threads;
  threads.setMaxThreadCount(1000);  // a disk that hangs holds up its own files only
  return threads;
}

FileWriter::Outcome run(const FileWriter::Write& write) {
  // An exception that got out would skip the end of write_all(), and the phase would stay Writing.
  try {
    return write();
  } catch (...) {
    log_unhandled_exception(std::current_exception(), "while writing a file");
    return {unexpected_error()};
  }
}

}  // namespace

struct FileWriter::State {
  enum class Phase { Idle, Writing, NeedsAnswer };

  static void start(const std::shared_ptr<State>& state) {
    // Set under the caller's lock and before the thread runs, so that a second write doesn't start
    // a second worker.
    state->phase = Phase::Writing;
    writer_threads().start([state] { state->write_all(); });
  }
  void write_all();
  void hurry_up() {
    is_urgent = true;
    hurry.notify_all();
  }

  std::mutex mutex;
  std::condition_variable finished;
  std::condition_variable hurry;
  bool is_urgent = false;  // somebody needs the file
  // Long past at first, so the first write goes out at once. If it starts at 0 ms, one that comes
  // at 10 ms waits until 30 ms, and one at 20 ms takes its place.
  std::chrono::steady_clock::time_point pause_end;
  FileWriter* owner = nullptr;  // none once it is gone
  Phase phase = Phase::Idle;
  Write waiting;
  Result<> result;
  bool untold = false;
  // Keeps a failure that repeats itself from being told each time, until a write succeeds or
  // tell_again() is called.
  bool failure_told = false;
  bool is_slow = false;  // somebody has waited in vain
};

void FileWriter::State::write_all() {
  std::unique_lock lock(mutex);
  while (phase == Phase::Writing) {
    // What comes faster than any hand types goes to the disk together.
    hurry.wait_until(lock, pause_end, [this] { return is_urgent; });
    pause_end = std::chrono::steady_clock::now() + std::chrono::milliseconds(30);
    Write write = std::exchange(waiting, nullptr);
    lock.unlock();
    const Outcome outcome = run(write);
    lock.lock();
    // Kept for write_again(), unless newer content came during the write.
    if (outcome.needs_answer && !waiting) waiting = std::move(write);
    phase = outcome.needs_answer ? Phase::NeedsAnswer : waiting ? Phase::Writing : Phase::Idle;
    result = outcome.result;
    if (result) failure_told = false;
    untold = true;
    // The destructor clears `owner` under the same lock, so it can't go away during this call.
    if (owner) QMetaObject::invokeMethod(owner, &FileWriter::tell, Qt::QueuedConnection);
  }
  is_urgent = false;
  finished.notify_all();
}

FileWriter::FileWriter(const QString& path) : path_(path), state_(std::make_shared<State>()) {
  state_->owner = this;
}

FileWriter::~FileWriter() {
  // A disk that has already kept somebody waiting in vain gets no more time.
  const QDeadlineTimer deadline(state_->is_slow ? 0 : patience);
  if (const Result<> result = finish_writing(deadline); !result) log_error(result.error().english);
  const std::lock_guard lock(state_->mutex);
  state_->owner = nullptr;
}

void FileWriter::write(const QByteArray& content) {
  write_with([path = path_, content] { return Outcome{write_file(path, content)}; });
}

void FileWriter::write_with(Write write) {
  const std::lock_guard lock(state_->mutex);
  state_->waiting = std::move(write);
  // While the worker is busy it finds the content itself; while an answer is due, the content
  // waits for it.
  if (state_->phase == State::Phase::Idle) State::start(state_);
}

bool FileWriter::is_writing() const {
  const std::lock_guard lock(state_->mutex);
  return state_->phase == State::Phase::Writing;
}

Result<> FileWriter::finish_writing(QDeadlineTimer deadline) {
  std::unique_lock lock(state_->mutex);
  // A question ends the wait as well, since nothing goes on before its answer.
  const auto finished = [this] { return state_->phase != State::Phase::Writing; };
  const std::chrono::nanoseconds patience_left = deadline.remainingTimeAsDuration();
  state_->hurry_up();
  state_->is_slow = !state_->finished.wait_for(lock, patience_left, finished);
  if (!state_->is_slow) return state_->result;
  return Error{
      ui_text("%1 is not saved yet: the disk does not answer.", "%1 尚未保存：磁盘没有响应。")
          .arg(path_)};
}

bool FileWriter::needs_answer() const {
  const std::lock_guard lock(state_->mutex);
  return state_->phase == State::Phase::NeedsAnswer;
}

void FileWriter::write_again() {
  const std::lock_guard lock(state_->mutex);
  if (state_->phase != State::Phase::NeedsAnswer) return;
  // A tell() that is still queued then finds nothing and doesn't ask the old question again.
  state_->untold = false;
  State::start(state_);
}

void FileWriter::tell_again() {
  const std::lock_guard lock(state_->mutex);
  state_->hurry_up();
  state_->failure_told = false;
}

void FileWriter::drop(const Result<>& result) {
  const std::lock_guard lock(state_->mutex);
  if (state_->phase == State::Phase::Writing) return;
  state_->phase = State::Phase::Idle;
  state_->waiting = nullptr;
  // finish_writing() gives this from now on, in place of what the last write gave.
  state_->result = result;
  state_->untold = false;
}

void FileWriter::tell() {
  std::unique_lock lock(state_->mutex);
  const Result<> result = state_->result;
  if (result && state_->phase == State::Phase::Writing) return;  // the newest is not on disk yet
  // Several calls may be queued; the first one takes the news, the others find none.
  if (!std::exchange(state_->untold, false)) return;
  const bool question = state_->phase == State::Phase::NeedsAnswer;
  const bool told = !result && !question && std::exchange(state_->failure_told, true);
  // Whoever receives the signal may call this writer, and its methods take the same lock.
  lock.unlock();
  if (question)
    emit answer_needed(path_);
  else if (result)
    emit file_written(path_);
  else if (!told)
    emit write_failed(result.error());
}
