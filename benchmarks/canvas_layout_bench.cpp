#include "bench.h"
#include "canvas/canvas_layout.h"
#include "python_source.h"

namespace {

struct LongFile {
  explicit LongFile(int line_count) : document(python_source(line_count)) {
    layout.arr_whole_grid_only();
  }

  CanvasDocument document;
  CanvasLayout layout{document};
};

LongFile& long_file() {
  static LongFile file(10'000);
  return file;
}

// Like Enter at the top of the file: one column is laid out, and all below it moves.
void follow_enter() {
  const ColumnPtr& column = long_file().document.structure_house()->list0().first();
  long_file().document.shift_column(column, column->shift() == 0 ? 20 : 0);
  DocumentChange change;
  change.columns += column;
  long_file().layout.follow(change);
}

const AddBenchmark whole({.name = "layout/whole file",
                          .work = [] { long_file().layout.arr_whole_grid_only(); },
                          .reference_name = "loading it",
                          .reference = [] { use(CanvasDocument(python_source(10'000))); },
                          .at_most = 0.5});
const AddBenchmark enter({.name = "layout/enter", .work = follow_enter, .at_most_ms = 0.2});

// A page of a long file takes no longer than one of a short file.
template <int line_count>
void find_lines_of_page() {
  static const LongFile file(line_count);
  const CanvasGrid& grid = *file.document.canvas_whole_grid();
  const double middle = grid.y + grid.h / 2;
  for (int i = 0; i < 100; ++i) use(lines_in(grid, {0, middle + i * 800, 1200, 800}));
}

// A line in the middle of a long list gets longer and shorter.
template <int line_count>
void change_list() {
  static CanvasDocument document("[\n" + QString("  1,\n").repeated(line_count) + "]\n");
  static CanvasLayout layout(document);
  static const bool is_laid_out = (layout.arr_whole_grid_only(), true);
  const LinePtr line = document.get_item_line_by_lineno_in_pyfile(line_count / 2);
  DocumentChange change;
  change.changed += line;
  for (int i = 0; is_laid_out && i < 100; ++i) layout.follow(change);
}

const AddBenchmark list({.name = "layout/line in 100,000",
                         .work = change_list<100'000>,
                         .reference_name = "in 10,000",
                         .reference = change_list<10'000>,
                         .at_most = 2});

const AddBenchmark page({.name = "layout/100 pages of 100,000 lines",
                         .work = find_lines_of_page<100'000>,
                         .reference_name = "of 10,000",
                         .reference = find_lines_of_page<10'000>,
                         .at_most = 2});

}  // namespace
