#include "canvas/editing/ai_lines.h"

#include <QScrollBar>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/layout/box_search.h"

namespace {

QStringList lines_with_blanks(const CanvasScene& scene) {
  QStringList lines;
  for (const LinePtr& line : scene.document().item_line_list_as_codelineno())
    lines += QString(line->indent(), ' ') + line->text_find().toString();
  return lines;
}

// As much as fits of what begins with this line and goes down to the end.
void show_from(CanvasScene& scene, const CodeLine& first) {
  SceneView& view = scene.view_in_use();
  const QRectF row = row_of(first);
  const QRectF visible = view.visible_scene_rect();
  const double height = scene.document().structure_house()->bottom() - row.top();
  const QRectF wanted(0, row.top(), 1, std::min(height, visible.height()));
  if (wanted.top() >= visible.top() && wanted.bottom() <= visible.bottom()) return;
  const bool is_higher = height > visible.height() || wanted.top() < visible.top();
  const double way = is_higher ? wanted.top() - visible.top() : wanted.bottom() - visible.bottom();
  QScrollBar& bar = *view.verticalScrollBar();
  bar.setValue(bar.value() + int(std::ceil(way * view.transform().m22())));
}

}  // namespace

void add_lines_for_ai_scene(CanvasScene& scene, const QString& text) {
  QStringList sources = with_line_feeds(text).split('\n');
  if (sources.last().isEmpty()) sources.removeLast();
  if (sources.isEmpty()) return;
  CanvasDocument& document = scene.document();
  LinePtr first;
  scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
    const ColumnPtr column = document.structure_house()->list0().first();
    const LinePtr only = column->list0().size() == 1 ? column->list0().first() : nullptr;
    if (only && is_blank(only->source())) {
      document.insert_line(column, 0, only);  // if it has only stood for one as yet
      set_contents(document, {{only, sources.takeFirst()}});
      first = only;
    }
    QList<LinePtr> lines;
    for (const QString& source : std::as_const(sources))
      lines += std::make_shared<CodeLine>(source);
    if (!first) first = lines.first();
    const int count = int(document.item_line_list_as_codelineno().size());
    document.insert_lines({{count, lines}});
  });
  scene.text_has_changed();
  show_from(scene, *first);
}

void clear_all_ai_lines(CanvasScene& scene) {
  scene.edit().leave();
  scene.create_empty_canvas_scene_content();
}

QString get_question_with_code(const CanvasScene& scene) {
  QStringList lines = lines_with_blanks(scene);
  lines.removeIf([](const QString& line) { return is_blank(line); });
  return lines.join('\n');
}

QString ai_area_text(const CanvasScene& scene) { return lines_with_blanks(scene).join('\n'); }
