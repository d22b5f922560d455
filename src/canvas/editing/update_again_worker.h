#pragma once

#include <QString>
#include <memory>

// Rewrites single lines of Python files in the background, in the order in which they come.
class UpdateAgainWorker {
 public:
  struct Line {
    QString pyfile_path;
    int number = 0;  // in the file, from 1
    QString text;    // without its indentation
    int indent = 0;  // in blanks
  };

  UpdateAgainWorker();
  // Can be called from every thread. What fails is told in the error log.
  void update_again(const Line& line);

 private:
  struct Queue;
  static void write_first(const std::shared_ptr<Queue>& queue);

  const std::shared_ptr<Queue> wait_for_update_again_;
};
