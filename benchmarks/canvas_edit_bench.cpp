#include <QApplication>
#include <QTemporaryDir>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/editing/text_change.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/windows/canvas_menu.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"

namespace {

using Kind = UndoState::Kind;

// A canvas with 10,000 lines and a file.
CanvasScene& open_scene() {
  static const QTemporaryDir folder;
  return *open_canvas(python_source(10'000), folder.filePath("canvas.py"))
              .release()
              ->canvas_scene();
}

CanvasScene& scene() {
  static CanvasScene& scene = open_scene();
  return scene;
}

// What Enter does, in a function that is followed by thousands of lines.
void split_line() {
  const LinePtr line = scene().document().get_item_line_by_lineno_in_pyfile(1234);
  const auto below = std::make_shared<CodeLine>(line->source() + "  # below");
  scene().undo().record(Kind::change_items_all_scope, [&] {
    scene().document().set_text(line, line->text_find().toString() + 'x');
    scene().document().insert_line(line->codelineno_with_comment(), below);
  });
}

void replace_in_all_lines() {
  scene().undo().record(Kind::replace_content_of_lines, [] {
    for (const LinePtr& line : scene().document().item_line_list_as_codelineno())
      scene().document().set_text(line, line->text_find().toString() + ' ');
  });
}

// Back and forth.
void undo_or_redo() {
  static bool is_undone = false;
  is_undone ? scene().undo().redo() : scene().undo().undo();
  is_undone = !is_undone;
}

// As a formatter does it: every third line differs, and every seventh is new.
void take_formatted_text() {
  static const QString text = scene().document().text();
  static const QString formatted = [] {
    QString changed;
    int number = 0;
    for (const QString& line : text.split('\n')) {
      if (++number % 7 == 0) changed += "# new\n";
      changed += line + (number % 3 == 0 ? "  # other\n" : "\n");
    }
    return changed;
  }();
  change_text(scene(), scene().document().text() == text ? formatted : text);
}

// From the right click until the menu is painted.
void open_menu() {
  scene().set_posline(scene().document().get_item_line_by_lineno_in_pyfile(1234));
  scene().canvas_widget()->menu().show_context_menu();
  QWidget* menu = QApplication::activePopupWidget();
  PaintWatch(menu).wait();
  menu->close();
}

// Each time another answer.
void mark_mistakes() {
  static int answer = 0;
  ++answer;
  QList<SyntaxTip> tips;
  for (int i = 0; i < 1000; ++i)
    tips += {10 * i + 1, i % 3 == 0, "Undefined variable " + QString::number(answer), "E0602"};
  scene().syntax_tips().set_tips(SyntaxTips::Check::Pylint, tips);
}

const AddBenchmark mistakes({.name = "canvas/mark 1,000 mistakes",
                             .work = mark_mistakes,
                             .at_most_ms = 5});
const AddBenchmark menu({.name = "canvas/menu", .work = open_menu, .at_most_ms = 30});
const AddBenchmark edit({.name = "canvas/edit", .work = split_line, .at_most_ms = 10});
const AddBenchmark undo({.name = "canvas/undo",
                         .work =
                             [] {
                               static const bool has_step = (split_line(), true);
                               if (has_step) undo_or_redo();
                             },
                         .at_most_ms = 10});
const AddBenchmark replace_all({.name = "canvas/replace in all lines",
                                .work = replace_in_all_lines,
                                .at_most_ms = 1000});
const AddBenchmark formatted({.name = "canvas/text changed by another program",
                              .work = take_formatted_text,
                              .at_most_ms = 1000});
const AddBenchmark undo_replace_all({.name = "canvas/undo in all lines",
                                     .work = undo_or_redo,
                                     .at_most_ms = 1000});

}  // namespace
