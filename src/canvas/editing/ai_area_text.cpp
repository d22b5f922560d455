#include "canvas/editing/ai_area_text.h"

#include <QScrollBar>
#include <QStyle>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/document/conversation.h"
#include "canvas/document/line_block.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/layout/box_search.h"

namespace {

// At the top when it is higher than the view.
void show_from(CanvasScene& scene, const CodeLine& first) {
  constexpr double room = 12;
  SceneView& view = scene.view_in_use();
  const QRectF visible = view.visible_scene_rect();
  const double top = row_of(first).top() - room;
  const double end = scene.layout().bounds().bottom();
  if (top >= visible.top() && end <= visible.bottom()) return;
  const double new_top = std::min(top, end - visible.height());
  view.verticalScrollBar()->setValue(int(std::ceil(new_top * view.transform().m22())));
}

// Or else the first line.
LinePtr last_question(const QList<LinePtr>& lines) {
  const auto question = std::find_if(lines.rbegin(), lines.rend(), [](const LinePtr& line) {
    return line->source() == question_head;
  });
  return question == lines.rend() ? lines.first() : *question;
}

}  // namespace

void add_lines_for_ai_scene(CanvasScene& scene, const QString& text) {
  QStringList sources = file_lines(with_line_feeds(text), LineEnds::Drop);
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
    const QList<LinePtr> lines = new_lines(sources);
    first = last_question(first ? QList{first} + lines : lines);
    const int count = int(document.item_line_list_as_codelineno().size());
    document.insert_lines({{count, lines}});
  });
  show_from(scene, *first);
}

void replace_ai_lines(CanvasScene& scene, const QString& text) {
  scene.edit().leave();
  scene.create_canvas_scene_content_from_py(text);
  const QList<LinePtr>& lines = scene.document().item_line_list_as_codelineno();
  if (!lines.isEmpty()) show_from(scene, *last_question(lines));
}

QString ai_area_text(const CanvasScene& scene) {
  QStringList lines;
  for (const LinePtr& line : scene.document().item_line_list_as_codelineno())
    lines += QString(line->indent(), ' ') + line->text_find().toString();
  const bool ends_blank = lines.size() > 1 && lines.last().isEmpty();
  return lines.join('\n') + (ends_blank ? "\n" : "");
}

QString get_question_with_code(const CanvasScene& scene) {
  const QString text = ai_area_text(scene);
  return is_blank(text) ? QString() : text + '\n' + lead_to_question(scene);
}

QString lead_to_question(const CanvasScene& scene) {
  const QList<LinePtr>& lines = scene.document().item_line_list_as_codelineno();
  const bool is_in_question = lines.isEmpty() || lines.last()->talk_line() == TalkLine::Question;
  return is_in_question ? QString() : '\n' + question_head + '\n';
}

int readable_columns(const CanvasScene& scene) {
  constexpr int least_width = 300;  // else it has never been on the screen
  constexpr int first_width = 520;
  constexpr double room_beside = 56;
  const CanvasView& view = *scene.first_canvas_view();
  const int width = view.width() < least_width ? first_width : view.width();
  // As much as the toolkit leaves for it, whatever the style sheet says.
  const int bar_width = view.style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, &view);
  const double room = (width - bar_width) / view.transform().m11();
  return std::clamp(int((room - room_beside) / CodeMetrics::of().advance()), 36, 90);
}
