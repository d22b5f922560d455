#include "canvas/editing/update_again_worker.h"

#include <mutex>

#include "base/background.h"
#include "canvas/document/py_file_store.h"

struct UpdateAgainWorker::Queue {
  std::mutex mutex;
  QList<Line> lines;  // the first one is being written
};

UpdateAgainWorker::UpdateAgainWorker() : wait_for_update_again_(std::make_shared<Queue>()) {}

void UpdateAgainWorker::update_again(const Line& line) {
  const std::lock_guard lock(wait_for_update_again_->mutex);
  wait_for_update_again_->lines += line;
  if (wait_for_update_again_->lines.size() == 1) write_first(wait_for_update_again_);
}

// With the queue locked. The next line follows whatever happens to this one.
void UpdateAgainWorker::write_first(const std::shared_ptr<Queue>& queue) {
  in_background([queue, line = queue->lines.first()] {
    const auto go_on = qScopeGuard([&queue] {
      const std::lock_guard lock(queue->mutex);
      queue->lines.removeFirst();
      if (!queue->lines.isEmpty()) write_first(queue);
    });
    const Result<> written = PyFileStore::tihuan_from_start_line_to_end_line(
        line.pyfile_path, line.number, line.number + 1,
        QString(line.indent, ' ') + line.text + '\n');
    if (!written) log_error(written.error().english);
  });
}
