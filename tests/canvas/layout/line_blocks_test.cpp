#include "canvas/layout/line_blocks.h"

#include "canvas/document/canvas_document.h"
#include "test_registry.h"

namespace {

std::shared_ptr<LineBlockBox> block_of(const QList<double>& lefts) {
  auto block = std::make_shared<LineBlockBox>();
  for (const double x : lefts) block->lines += {x, 10 + 20.0 * block->lines.size(), 30, 20};
  block->moved_y = 100;
  return block;
}

}  // namespace

class LineBlocksTest : public QObject {
  Q_OBJECT
 private slots:
  void a_column_is_one_block() {
    const CanvasDocument document("a\nb\n");
    const ColumnPtr column = document.structure_house()->list0().first();
    column->y = 7;
    column->list0()[1]->moveBy(0, 20);
    const auto block = line_block_from_column(*column);
    QCOMPARE(block->y, 7);
    QCOMPARE(block->moved_y, 7);
    QCOMPARE(block->lines[1].y, 27);
    QCOMPARE(block->end_index, 1);
    QCOMPARE(line_block_from_column(LineColumn())->end_index, -1);
  }

  void parts_begin_at_the_leftmost_lines() {
    struct {
      QList<double> lefts;
      int head;
      QList<std::pair<int, int>> parts;  // first and last line
      double moved_y;
    } const cases[] = {
        {{0, 4, 8, 4}, 1, {{1, 2}, {3, 3}}, 120}, {{0, 4}, 1, {{1, 1}}, 120},
        {{0, 2, 4, 4}, 2, {{2, 2}, {3, 3}}, 140}, {{0, 0, 4}, 0, {{0, 0}, {1, 2}}, 100},
        {{4, 0, 4}, 0, {{0, 0}, {1, 2}}, 100},
    };
    for (const auto& [lefts, head, parts, moved_y] : cases) {
      const auto block = block_of(lefts);
      block->start_index = 5;
      QCOMPARE(split_line_block(block).size(), head);
      QCOMPARE(block->lines.size(), lefts.size() - head);
      QList<std::pair<int, int>> found;
      for (const auto& part : block->lines_rects) {
        found += {part->start_index - 5, part->end_index - 5};
        QCOMPARE(part->moved_y, moved_y);
        QCOMPARE(part->up_rect.lock(), block);
      }
      QCOMPARE(found, parts);
    }
    const auto block = block_of({4, 0, 8});
    split_line_block(block);
    QVERIFY(*block->lines_rects[1] == (LineRect{0, 30, 38, 40}));

    const auto one_line = block_of({4});
    QVERIFY_THROWS_EXCEPTION(std::out_of_range, split_line_block(one_line));
    QCOMPARE(one_line->lines.size(), 1);
  }

  void a_run_ends_above_the_limit() {
    struct {
      QList<double> heights;
      double moved_y, suit_bottom;
      int from_index;
      QList<int> breaks;
    } const cases[] = {
        {{10, 10, 10}, 0, 25, 0, {2}},    {{10, 10, 10}, 0, 30, 0, {}},
        {{10, 10, 10}, 100, 125, 0, {2}}, {{10, 10, 10}, 0, 10, 1, {2}},
        {{10, 10, 10}, 0, 5, 3, {}},      {{50, 10}, 0, 25, 0, {1}},
        {{10, 40}, 0, 25, 0, {1}},        {{10, 40, 40}, 0, 25, 0, {1, 2, 3}},
    };
    for (const auto& [heights, moved_y, suit_bottom, from_index, breaks] : cases) {
      LineBlockBox block;
      double y = 0;
      for (const double height : heights) {
        auto part = std::make_shared<LineBlockBox>();
        part->y = std::exchange(y, y + height);
        part->h = height;
        part->moved_y = moved_y;
        block.lines_rects += part;
      }
      QCOMPARE(find_line_block_breaks(block, from_index, suit_bottom), breaks);
    }
    QVERIFY_THROWS_EXCEPTION(std::out_of_range, find_line_block_breaks({}, 0, 25));
  }
};

const AddTest<LineBlocksTest> add("line_blocks_test");
#include "line_blocks_test.moc"
