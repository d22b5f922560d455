#include "base/line_diff.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

#include "base/files.h"
#include "base/list_tools.h"
#include "base/python_text.h"

namespace {

QString join_around(const QString& content, int ahead, int behind, const QStringList& new_lines) {
  const QStringList lines = split_lines(content);
  return (slice(lines, 0, ahead) + new_lines + slice(lines, behind, lines.size())).join('\n');
}

// A part of both lists that is still to be searched.
struct Window {
  int first_begin, first_end;
  int second_begin, second_end;
  int longest;  // no run in it can be longer, because the search around it found none
};

class RunSearch {
 public:
  RunSearch(const QStringList& first, const QStringList& second);
  std::vector<EqualRun> all_runs();

 private:
  struct Ending {
    qint64 row = 0;
    int size = 0;
  };

  EqualRun longest_run(const Window& window);
  EqualRun grown(EqualRun run, const Window& window) const;

  // Each different text is a number, by which `places_` tells where it stands in the second list.
  std::vector<int> first_, second_;
  std::vector<std::vector<int>> places_;
  // The run that ends just before a position of the second list, and the row that found it.
  std::vector<Ending> endings_;
  qint64 row_ = 0;
};

RunSearch::RunSearch(const QStringList& first, const QStringList& second)
    : endings_(second.size() + 1) {
  std::unordered_map<QString, int> numbers;
  const auto to_numbers = [&numbers](const QStringList& lines) {
    std::vector<int> result;
    for (const QString& line : lines)
      result.push_back(numbers.try_emplace(line, int(numbers.size())).first->second);
    return result;
  };
  first_ = to_numbers(first);
  second_ = to_numbers(second);

  places_.resize(numbers.size());
  for (int place = 0; place < std::ssize(second_); ++place)
    places_[second_[place]].push_back(place);
  // Blank lines, braces and the like say little about what belongs together.
  if (second_.size() >= 200)
    for (std::vector<int>& places : places_)
      if (places.size() > second_.size() / 100 + 1) places.clear();
}

// Of several longest runs, the one that is first in the first list, then in the second.
EqualRun RunSearch::longest_run(const Window& window) {
  EqualRun best{window.first_begin, window.second_begin, 0};
  ++row_;  // so that the first row continues no run of another window
  for (int i = window.first_begin; i < window.first_end && best.size < window.longest; ++i) {
    ++row_;
    const std::vector<int>& places = places_[first_[i]];
    const auto begin = std::lower_bound(places.begin(), places.end(), window.second_begin);
    auto place = std::lower_bound(begin, places.end(), window.second_end);
    while (place != begin) {  // backwards, since each place reads the ending before it
      const int j = *--place;
      const int size = endings_[j].row == row_ - 1 ? endings_[j].size + 1 : 1;
      endings_[j + 1] = {row_, size};
      const EqualRun run{i + 1 - size, j + 1 - size, size};
      if (size > best.size || (size == best.size && run.first == best.first)) best = run;
    }
  }
  return best;
}

// Frequent lines start no run, but belong to the run beside them.
EqualRun RunSearch::grown(EqualRun run, const Window& window) const {
  while (run.first > window.first_begin && run.second > window.second_begin &&
         first_[run.first - 1] == second_[run.second - 1])
    run = {run.first - 1, run.second - 1, run.size + 1};
  while (run.first + run.size < window.first_end && run.second + run.size < window.second_end &&
         first_[run.first + run.size] == second_[run.second + run.size])
    ++run.size;
  return run;
}

std::vector<EqualRun> RunSearch::all_runs() {
  const int first_size = int(first_.size());
  const int second_size = int(second_.size());
  std::vector<EqualRun> found;
  std::vector<Window> windows{{0, first_size, 0, second_size, std::numeric_limits<int>::max()}};
  while (!windows.empty()) {
    const Window window = windows.back();
    windows.pop_back();
    const EqualRun core = longest_run(window);
    const EqualRun run = grown(core, window);
    if (run.size == 0) continue;
    found.push_back(run);
    windows.push_back({window.first_begin, run.first, window.second_begin, run.second, core.size});
    windows.push_back({run.first + run.size, window.first_end, run.second + run.size,
                       window.second_end, core.size});
  }
  std::sort(found.begin(), found.end());

  std::vector<EqualRun> runs;
  for (const EqualRun& run : found) {
    if (!runs.empty() && runs.back().first + runs.back().size == run.first &&
        runs.back().second + runs.back().size == run.second)
      runs.back().size += run.size;
    else
      runs.push_back(run);
  }
  runs.push_back({first_size, second_size, 0});
  return runs;
}

}  // namespace

QString insert_lines_at(const QString& content, int line_number, const QStringList& new_lines) {
  return join_around(content, line_number, line_number, new_lines);
}

QString replace_line_range(const QString& content, int start_line, int end_line,
                           const QStringList& new_lines) {
  return join_around(content, start_line - 1, end_line, new_lines);
}

QString delete_line_range(const QString& content, int start_line, int end_line) {
  return replace_line_range(content, start_line, end_line, {});
}

LineMatcher::LineMatcher(const QStringList& first, const QStringList& second)
    : first_(first), second_(second), runs_(RunSearch(first, second).all_runs()) {}

QList<LineChange> LineMatcher::changes() const {
  QList<LineChange> changes;
  int i = 0;
  int j = 0;
  for (const EqualRun& run : runs_) {
    const QStringList old_lines = first_.mid(i, run.first - i);
    const QStringList new_lines = second_.mid(j, run.second - j);
    if (!old_lines.isEmpty() && !new_lines.isEmpty())
      changes += {ChangeTag::Replace, i + 1, run.first, new_lines};
    else if (!old_lines.isEmpty())
      changes += {ChangeTag::Delete, i + 1, run.first, old_lines};
    else if (!new_lines.isEmpty())
      changes += {ChangeTag::Insert, i, -1, new_lines};
    i = run.first + run.size;
    j = run.second + run.size;
  }
  return changes;
}

Result<FileDiff> diff_file_lines(const QString& file1_path, const QString& file2_path,
                                 const QString& text) {
  const Result<QString> first = read_text(file1_path);
  if (!first) return Error{first.error()};
  const Result<QString> second = file2_path.isEmpty() ? text : read_text(file2_path);
  if (!second) return Error{second.error()};

  const auto trimmed_lines = [](const QString& content) {
    QStringList lines = split_lines(content);
    for (QString& line : lines) line = strip_right(line);
    return lines;
  };
  const QStringList first_lines = trimmed_lines(*first);
  return FileDiff{LineMatcher(first_lines, trimmed_lines(*second)).changes(), first_lines};
}
