#include "canvas/editing/line_placer.h"

#include <QClipboard>
#include <QGuiApplication>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/indent_lines.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

using Kind = SceneUndo::Kind;

QList<LinePtr> lines_to_place(const QString& text) {
  QStringList sources = lines_of_text(text);
  if (sources.last().isEmpty()) sources.removeLast();
  return new_lines(sources);
}

}  // namespace

void LinePlacer::paste_stored_item_lines() {
  cancel_action();
  forget_lines();
  const QString text = QGuiApplication::clipboard()->text();
  if (text.isEmpty()) return;
  if (scene_.kind() == CanvasKind::AiArea) enter_text();
  const CanvasCodeLineItem* item = scene_.edit().in_edit_text_item;
  const bool is_in_edit = item && item->textInteractionFlags() & Qt::TextEditable;
  if (is_in_edit || scene_.inhighlight()) {
    scene_.clipboard().paste_into_edit(text);
    text_in_edit_ = text;
    steps_at_paste_ = scene_.canvas_widget()->undo_stack.index();
    return;
  }
  take_text(text);
}

// Lines that follow the pointer are for code. Text goes where the user has clicked, or to the end.
void LinePlacer::enter_text() {
  if (scene_.edit().text_cursor()) return;
  LinePtr line = scene_.posline ? present_line(scene_.posline) : nullptr;
  if (can_be_edited(line))
    return scene_.edit().enter(
        {line, scene_.line_items().first_code_item(line)->textCursor().position()});
  scene_.edit().enter({outermost_line(scene_.document().canvas_whole_grid(), -1), -1});
}

void LinePlacer::take_text(const QString& text) {
  cancel_action();
  text_in_edit_.clear();
  items_followed = inserted_lines = lines_to_place(text);
  scene_.update();
}

LinePlacer::Placement LinePlacer::get_insert_position(const QPointF& point,
                                                      const LinePtr& line) const {
  const LinePtr hit = scene_.line_at(point);
  if (in_moving_house && (!hit || hit->kind() == CodeLine::Kind::Name)) return place_beside(point);
  if (hit) return {get_house_of_item(*hit), hit, point.y() < row_of(*hit).center().y() ? 0 : 1};
  return {line ? get_house_of_item(*line) : scene_.document().structure_house(), line, 1};
}

LinePlacer::Placement LinePlacer::place_beside(const QPointF& point) const {
  constexpr double reach = 4;
  const CanvasGrid& grid = *scene_.document().canvas_whole_grid();
  for (House* house : houses_in(grid, QRectF(point, point).adjusted(-reach, 0, reach, 0))) {
    const bool is_beside = house->top() <= point.y() && point.y() < house->bottom();
    if (is_beside)
      return {nullptr, nullptr, point.x() < house->left() + house->w / 2 ? 0 : 1,
              house->shared_from_this()};
  }
  // Rows and strips stand below one another, cells and houses side by side.
  BoxPtr box = scene_.document().canvas_whole_grid();
  for (bool is_across = false;; is_across = !is_across) {
    const double place = is_across ? point.x() : point.y();
    const auto end_of = [=](const Box& member) {
      return is_across ? member.right() : member.bottom();
    };
    int index = 0;
    while (box->member_at(index + 1) && end_of(*box->member_at(index)) <= place) ++index;
    const BoxPtr member = box->member_at(index);
    if (place >= end_of(*member)) return {nullptr, nullptr, 1, member};
    if (place < (is_across ? member->left() : member->top())) return {nullptr, nullptr, 0, member};
    if (std::dynamic_pointer_cast<House>(member)) return {nullptr, nullptr, 0, member};
    box = member;
  }
}

void LinePlacer::fangzhi_items_followed(const Placement& placement) {
  const QList<LinePtr> followed = std::exchange(items_followed, {});
  const bool moves_house = std::exchange(in_moving_house, false);
  scene_.highlighted_text().clear();  // its lines may go elsewhere
  scene_.update();
  if (!followed.isEmpty()) text_in_edit_.clear();
  if (moves_house && placement.beside && !followed.isEmpty())
    return move_house(followed.first()->house(), placement);
  const QList<LinePtr> lines = followed.isEmpty() ? inserted_lines : followed;
  if (lines.isEmpty()) return;
  const bool is_dragged = text_in_edit_.isEmpty() && is_on_canvas(lines.first());
  scene_.undo().record(is_dragged ? Kind::drag_items : Kind::change_items_all_scope,
                       [&] { place(lines, placement); });
  if (!is_dragged && !inserted_lines.isEmpty()) scene_.edit().enter({inserted_lines.first(), -1});
}

void LinePlacer::insert_flow_houses3_into_canvas_scene(const Placement& placement) {
  Placement target = placement;
  if (target.side >= 2) target.line = nullptr;
  const LinePtr header = placement.house ? placement.house->name_line()->line_mapping() : nullptr;
  if (header && placement.side == 3) target = {get_uphouse(*header), header};
  fangzhi_items_followed(target);
}

LinePlacer::Spot LinePlacer::spot_of(const Placement& placement, const QList<LinePtr>& placed) {
  LinePtr line = placement.line;
  const bool is_name = line && line->kind() == CodeLine::Kind::Name;
  const bool goes_inside = is_name && placement.house == line->house();
  if (is_name) line = line->line_mapping();
  Spot spot;
  if (line && !goes_inside) {
    spot.column = std::dynamic_pointer_cast<LineColumn>(line->upitem());
    if (spot.column) spot.index = spot.column->index_of(*line) + (placement.side > 0 ? 1 : 0);
  } else if (placement.house) {
    const QList<ColumnPtr>& columns = placement.house->list0();
    spot.column = goes_inside ? columns.first() : columns.last();
    spot.index = goes_inside ? 0 : int(spot.column->list0().size());
  }
  if (!spot.column || !spot.column->upitem()) return {};
  // Code that is moved goes into no other statement. Pasted lines may belong there, but not into a
  // header, which can go on in the first lines of its house.
  const auto goes_on = [](const LinePtr& other) { return other->lexer_state().is_open(); };
  const auto is_code = [&goes_on](const LinePtr& other) {
    return !goes_on(other) && !other->text_find().isEmpty() && other->text_find()[0] != u'#';
  };
  const QList<LinePtr>& lines = spot.column->list0();
  const bool is_new = placed.first()->codelineno_with_comment() < 0;
  const bool may_enter = is_new && !std::all_of(lines.begin(), lines.begin() + spot.index, goes_on);
  if (!may_enter && std::ranges::any_of(placed, is_code)) {
    LinePtr next = spot.index > 0 ? neighbour_on_canvas(*lines[spot.index - 1], 1) : lines.value(0);
    for (; next && goes_on(next); next = neighbour_on_canvas(*next, 1)) {
      spot.column = std::static_pointer_cast<LineColumn>(next->upitem());
      spot.index = spot.column->index_of(*next) + 1;
    }
  }
  // Nothing goes between a function and its decorators, which would decorate that then.
  const QList<LinePtr>& rows = spot.column->list0();
  const bool is_in_statement = spot.index < rows.size() && goes_on(rows[spot.index]);
  for (int above = spot.index - 1; above >= 0 && !is_in_statement; --above) {
    const QStringView text = rows[above]->text_find();
    if (goes_on(rows[above]) || text.startsWith(u'#')) continue;
    if (!text.startsWith(u'@')) break;
    spot.index = above;
  }
  return spot;
}

void LinePlacer::place(QList<LinePtr> lines, const Placement& placement) {
  CanvasDocument& document = scene_.document();
  const QString text = std::exchange(text_in_edit_, {});
  if (!text.isEmpty() && scene_.canvas_widget()->undo_stack.index() == steps_at_paste_) {
    scene_.clipboard().take_back_paste();
    lines = lines_to_place(text);
    inserted_lines = lines;
  }
  QList<LinePtr> dragged = lines_of_file(document, lines, Functions::Whole);
  const bool is_new = !lines.isEmpty() && lines.first()->codelineno_with_comment() < 0;
  if (!is_new) lines = dragged;  // without those that have left the file
  if (lines.isEmpty()) return;
  const QList<LinePtr> blank_lines = blank_lines_beside(document, dragged);
  dragged += blank_lines;
  const auto moves = [&dragged](const LinePtr& line) {
    return line && dragged.contains(line_in_file(line));
  };
  if (moves(placement.line) || (placement.house && moves(placement.house->name_line()))) return;

  const auto find_spot = [&] {
    Spot spot = spot_of(placement, lines);
    const auto is_below_blank_line = [&spot] {
      return spot.index > 0 && spot.column->list0()[spot.index - 1]->text_find().isEmpty();
    };
    while (!blank_lines.isEmpty() && is_below_blank_line()) --spot.index;
    return spot;
  };
  Spot spot = find_spot();
  const int above = spot.column ? document.lines_above(spot.column, spot.index) : -1;
  if (above < 0) return;  // the place has left the file
  const bool has_line = placement.line && placement.line->kind() != CodeLine::Kind::Name;
  const int wanted = has_line ? placement.line->indent() : spot.column->indent();
  const auto target = place_in_file(document, above, wanted, dragged);
  document.take_lines(dragged);
  spot = find_spot();
  lines = spot.index == 0 ? lines + blank_lines : blank_lines + lines;
  place_lines(document, spot.column, spot.index, lines, LineBlock(lines).indents_at(target),
              target);
}

void LinePlacer::voice_move_house() {
  const HousePtr house = scene_.function_at_posline();
  const LinePtr header = house ? house->name_line()->line_mapping() : nullptr;
  if (!header || !house->upitem()) return;
  cancel_action();
  items_followed = {header};
  in_moving_house = true;
  scene_.update();
}

// The file stays as it is.
void LinePlacer::move_house(const HousePtr& house, const Placement& placement) {
  if (!house || !house->upitem()) return;
  for (BoxPtr box = house; box; box = box->upitem()) {
    if (box == placement.beside) return;
    if (box->upitem() && box->upitem()->member_at(1)) break;
  }
  CanvasDocument& document = scene_.document();
  // First out of the way, so that the boxes have the addresses that they keep.
  constexpr int new_row = 3;
  document.place_by_hand({{{.row = INT_MAX, .new_boxes = new_row}, house}});
  QList<int> address = rectcategory(*placement.beside);
  address.last() += placement.side;
  const int new_boxes = 4 - int(address.size());
  address.resize(4);
  HouseGrid::Place place{address[0], address[1], address[2], address[3], new_boxes};
  if (place.row == 0) place = {.row = 1, .new_boxes = new_row};  // the file's own lines stand alone
  document.place_by_hand({{place, house}});
  scene_.changed_layer_lists_check_subitems_and_boundary();
  if (!scene_.main_window().state.single_code_column) scene_.saving().save_structure();
}

void LinePlacer::forget_lines() {
  items_followed.clear();
  inserted_lines.clear();
  text_in_edit_.clear();
}

void LinePlacer::cancel_action() {
  if (items_followed.isEmpty()) return;
  if (items_followed == inserted_lines && !is_on_canvas(inserted_lines[0])) inserted_lines.clear();
  items_followed.clear();
  in_moving_house = false;
  scene_.update();
}

void LinePlacer::mouseMove_drag_handle() {
  if (!items_followed.isEmpty()) return;
  const LinePtr current = scene_.posline ? scene_.posline : scene_.edit().posline_store;
  const QList<LinePtr> marked = marked_lines();
  items_followed = lines_of_file(
      scene_.document(), marked.contains(current) ? marked : QList{current}, Functions::Whole);
  scene_.update();
}

void LinePlacer::draw_followed(QPainter& painter) const {
  if (items_followed.isEmpty()) return;
  const QPointF pointer(scene_.pointer().mousepos_x, scene_.pointer().mousepos_y);
  const LinePtr last_line = present_line(scene_.pointer().pos_line_when_move);  // undo can take it
  draw_target(painter, get_insert_position(pointer, last_line));

  constexpr int most_lines = 12;
  constexpr QPointF below_pointer(14, 10);
  constexpr double margin = 6;
  const bool is_new = !is_on_canvas(items_followed.first());
  QList<LinePtr> lines =
      is_new ? items_followed : lines_of_file(scene_.document(), items_followed, Functions::Whole);
  if (lines.size() > most_lines) lines.resize(most_lines);
  const CodeMetrics& metrics = CodeMetrics::of();
  const int least = std::ranges::min(lines, {}, &CodeLine::indent)->indent();
  const auto left_of = [&](const CodeLine& line) {
    return std::max(line.indent() - least, 0) * metrics.advance();
  };
  QRectF sheet(pointer + below_pointer, QSizeF(0, lines.size() * metrics.line_height()));
  for (const LinePtr& line : lines)
    sheet.setWidth(std::max(sheet.width(), left_of(*line) + metrics.width(line->text_find())));
  painter.save();
  painter.setOpacity(0.85);
  painter.setPen(QColor(selected_edge_color));
  painter.setBrush(QColor(sheet_color));
  painter.drawRoundedRect(sheet.adjusted(-margin, -margin, margin, margin), 3, 3);
  CodePainter code(painter, sheet);
  for (qsizetype i = 0; i < lines.size(); ++i) {
    const QPointF corner(left_of(*lines[i]), double(i) * metrics.line_height());
    code.add_code(sheet.topLeft() + corner, lines[i]->text_find(), lines[i]->lexer_state());
  }
  code.draw();
  painter.restore();
}

// Where the lines, or the house, would go now.
void LinePlacer::draw_target(QPainter& painter, const Placement& placement) const {
  constexpr double width = 2;
  QLineF target;
  if (const BoxPtr& box = placement.beside) {
    const bool is_across = rectcategory(*box).size() % 2 == 0;
    const double x = placement.side ? box->right() : box->left();
    const double y = placement.side ? box->bottom() : box->top();
    target = is_across ? QLineF(x, box->top(), x, box->bottom())
                       : QLineF(box->left(), y, box->right(), y);
  } else if (const LinePtr& line = placement.line) {
    const QRectF row = row_of(*line);
    const bool is_below = placement.side || line->kind() == CodeLine::Kind::Name;
    target = QLineF(line->left(), row.top(), row.right(), row.top());
    if (is_below) target.translate(0, row.height());
  }
  if (!target.isNull()) {
    painter.setPen(QPen(QColor(accent_color), width));
    painter.drawLine(target);
  }
}

void LinePlacer::voice_indent() { indent_lines(::voice_indent); }
void LinePlacer::voice_dedent() { indent_lines(::voice_dedent); }

// The selected ones, or else those with highlighted text.
QList<LinePtr> LinePlacer::marked_lines() const {
  const LineSelection& selection = scene_.selection();
  if (!selection.is_difference && !selection.selected_item_lines.isEmpty())
    return selection.selected_item_lines;
  QList<LinePtr> lines;
  const auto& ranges = scene_.highlighted_text().ranges();
  for (const HighlightedText::Range& range : ranges) lines += range.line;
  if (lines.size() > 1 && ranges.last().end == 0) lines.removeLast();  // nothing of it is marked
  return lines;
}

void LinePlacer::indent_lines(void (*indent)(CanvasDocument&, const QList<LinePtr>&)) {
  const auto cursor = scene_.edit().text_cursor();
  QList<LinePtr> lines = marked_lines();
  if (lines.isEmpty()) lines += cursor ? cursor->line : scene_.posline;
  // Blanks that were typed in front of the text become indentation.
  const auto behind = cursor ? cursor->line->text_find().size() - cursor->index : 0;
  scene_.undo().record(Kind::tab_indent, [&] { indent(scene_.document(), lines); });
  if (!cursor) return;
  const int index = int(cursor->line->text_find().size() - behind);
  const auto now = scene_.edit().text_cursor();
  if (!now || now->line != cursor->line || now->index != index)
    scene_.edit().enter({cursor->line, index});
  else
    scene_.edit().show_text_cursor();  // the line may stand in another house now
}
