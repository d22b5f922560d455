#include "canvas/document/line_pairs.h"

#include "base/line_diff.h"
#include "base/text_difference.h"

namespace {

using Lines = QList<const PythonLine*>;

// Where both have the same lines, from the top down, and functions of the same name where no line
// is the same.
std::vector<EqualRun> equal_runs(const Lines& old_lines, const Lines& new_lines,
                                 QString PythonLine::*name = &PythonLine::meaning) {
  const auto names_of = [name](const Lines& lines) {
    QStringList names;
    for (const PythonLine* line : lines) names += line->*name;
    return names;
  };
  const QStringList old_names = names_of(old_lines);
  const QStringList new_names = names_of(new_lines);
  const auto [same, old_end, new_end] = difference_of_sequences(old_names, new_names);
  const LineMatcher matcher(old_names.sliced(same, old_end - same),
                            new_names.sliced(same, new_end - same));
  const bool has_found = matcher.runs().size() > 1;
  std::vector<EqualRun> runs = {{0, 0, int(same)}};
  for (const auto& [first, second, size] : matcher.runs()) {
    const EqualRun run{int(same + first), int(same + second), size};
    const int old_place = runs.back().first + runs.back().size;
    const int new_place = runs.back().second + runs.back().size;
    // The matcher leaves out lines that a text has very often. Between two runs they are fewer.
    if (has_found || name == &PythonLine::meaning)
      for (const EqualRun& more : equal_runs(old_lines.sliced(old_place, run.first - old_place),
                                             new_lines.sliced(new_place, run.second - new_place),
                                             has_found ? name : &PythonLine::name))
        runs.push_back({old_place + more.first, new_place + more.second, more.size});
    runs.push_back(run);
  }
  runs.back().size = int(old_names.size() - old_end);  // the matcher's last run is empty
  std::erase_if(runs, [](const EqualRun& run) { return run.size == 0; });
  return runs;
}

// The lower, the more a reader sees something begin there.
int beginning(const Lines& lines, int index) {
  const PythonLine& line = *lines[index];
  if (line.indent == no_indent) return no_indent;
  const bool is_apart = index == 0 || lines[index - 1]->place < line.place - 1;
  return 2 * line.indent + !is_apart;
}

// Lines that only one text has can often be taken to begin at several places, such as with the end
// of the function above. This moves them to where a reader would see the beginning.
void move_to_beginning(const Lines& old_lines, const Lines& new_lines, EqualRun& above,
                       EqualRun& below) {
  const int old_first = above.first + above.size;
  const int new_first = above.second + above.size;
  const bool is_new = old_first == below.first;
  if (is_new == (new_first == below.second)) return;
  const Lines& lines = is_new ? new_lines : old_lines;
  const int first = is_new ? new_first : old_first;
  const int end = is_new ? below.second : below.first;
  const auto is_equal = [&](int way) {
    return lines[first + way]->meaning == lines[end + way]->meaning;
  };
  int way = 0;
  while (way > -above.size && is_equal(way - 1)) --way;
  int best = way;
  while (way < below.size && is_equal(way)) {
    ++way;
    if (beginning(lines, first + way) < beginning(lines, first + best)) best = way;
  }
  above.size += best;
  below = {below.first + best, below.second + best, below.size - best};
}

Lines lines_that_count(const QList<PythonLine>& lines) {
  Lines counting;
  for (const PythonLine& line : lines)
    if (line.counts) counting += &line;
  return counting;
}

}  // namespace

QList<LinePair> line_pairs(const QList<PythonLine>& all_old_lines,
                           const QList<PythonLine>& all_new_lines) {
  const Lines old_lines = lines_that_count(all_old_lines);
  const Lines new_lines = lines_that_count(all_new_lines);
  std::vector<EqualRun> runs = equal_runs(old_lines, new_lines);
  for (size_t i = 1; i < runs.size(); ++i)
    move_to_beginning(old_lines, new_lines, runs[i - 1], runs[i]);
  QList<LinePair> pairs;
  for (const auto& [first, second, size] : runs)
    for (int i = 0; i < size; ++i)
      pairs += {old_lines[first + i]->place, new_lines[second + i]->place};
  return pairs;
}
