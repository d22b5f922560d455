#include "canvas/canvas_scene.h"

#include <QFileInfo>
#include <QGraphicsSceneContextMenuEvent>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QStyle>

#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_completion.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/structure_lines.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/editing/suggested_lines.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/scene_marks.h"
#include "canvas/marks/scene_painter.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/search/compared_places.h"
#include "canvas/search/scene_compare.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search.h"
#include "canvas/search/scene_words.h"
#include "canvas/windows/canvas_menu.h"

namespace {

constexpr double talk_scale = 0.875;  // at first

}  // namespace

struct CanvasScene::Parts {
  explicit Parts(CanvasScene& scene)
      : marks(scene),
        columns(scene),
        pictures(scene),
        painter(scene),
        saving(scene),
        undo(scene),
        edit(scene),
        highlighted_text(scene),
        search(scene),
        words(scene),
        navigation(scene),
        traced_lines(scene),
        compare(scene, saving),
        syntax_tips(scene),
        breakpoints(scene),
        clipboard(scene),
        placer(scene),
        pointer(scene),
        completion(scene),
        suggestion(scene) {}

  SceneMarks marks;
  SceneColumns columns;
  ScenePictures pictures;
  ScenePainter painter;
  SceneSaving saving;
  SceneUndo undo;
  EditState edit;
  HighlightedText highlighted_text;
  LineSelection selection;
  SceneSearch search;
  SceneWords words;
  SceneNavigation navigation;
  TracedLines traced_lines;
  SceneCompare compare;
  SyntaxTips syntax_tips;
  Breakpoints breakpoints;
  LineClipboard clipboard;
  LinePlacer placer;
  ScenePointer pointer;
  LineCompletion completion;
  LineSuggestion suggestion;
};

CanvasScene::CanvasScene(CanvasWidget* widget, CanvasView* view, CanvasKind kind)
    : QGraphicsScene(view),
      kind_(kind),
      host_(widget->main_window()),
      canvas_widget_(widget),
      first_canvas_view_(view),
      document_({}, kind == CanvasKind::AiArea ? CanvasDocument::Reading::Conversation
                                               : CanvasDocument::Reading::Python),
      parts_(std::make_unique<Parts>(*this)) {
  setItemIndexMethod(NoIndex);  // there are few items
  pyfile_path = widget->widget_file_path;
  canvas_view = view;
  view->setScene(this);
  if (kind_ != CanvasKind::AiArea) return;
  view->scale(talk_scale, talk_scale);
  draw_whole_grid = true;
  create_empty_canvas_scene_content();
}

CanvasScene::~CanvasScene() {
  parts_->saving.write_now();
  // A view that scrolls while its scene goes would ask it.
  for (QGraphicsView* view : views()) view->setScene(nullptr);
  line_items_.take_off();
}

SceneColumns& CanvasScene::columns() const { return parts_->columns; }
EditState& CanvasScene::edit() const { return parts_->edit; }
SceneUndo& CanvasScene::undo() const { return parts_->undo; }
ScenePictures& CanvasScene::pictures() const { return parts_->pictures; }
LineClipboard& CanvasScene::clipboard() const { return parts_->clipboard; }
LinePlacer& CanvasScene::placer() const { return parts_->placer; }
HighlightedText& CanvasScene::highlighted_text() const { return parts_->highlighted_text; }
LineSelection& CanvasScene::selection() const { return parts_->selection; }
SceneSaving& CanvasScene::saving() const { return parts_->saving; }
SceneNavigation& CanvasScene::navigation() const { return parts_->navigation; }
SceneSearch& CanvasScene::search() const { return parts_->search; }
SceneWords& CanvasScene::words() const { return parts_->words; }
SceneMarks& CanvasScene::marks() const { return parts_->marks; }
Breakpoints& CanvasScene::breakpoints() const { return parts_->breakpoints; }
TracedLines& CanvasScene::traced_lines() const { return parts_->traced_lines; }
SceneCompare& CanvasScene::compare() const { return parts_->compare; }
SyntaxTips& CanvasScene::syntax_tips() const { return parts_->syntax_tips; }
ScenePointer& CanvasScene::pointer() const { return parts_->pointer; }
LineCompletion& CanvasScene::completion() const { return parts_->completion; }
LineSuggestion& CanvasScene::suggestion() const { return parts_->suggestion; }

void CanvasScene::text_typed(CanvasCodeLineItem& item) { edit().text_typed(item); }
void CanvasScene::key_typed(CanvasCodeLineItem& item, const QKeyEvent& event) {
  completion().key_typed(item, event);
}
void CanvasScene::text_came_in(CanvasCodeLineItem& item) { completion().text_came_in(item); }
void CanvasScene::send_message_to_super_from_item(CanvasCodeLineItem& item) {
  suggestion().send_message_to_super_from_item(item);
}
void CanvasScene::insert_suggestion(const QString& text) { ::insert_suggestion(*this, text); }
void CanvasScene::split_line(const CanvasCodeLineItem& item) { edit().split_line(item); }
void CanvasScene::remove_left_of(const CanvasCodeLineItem& item) { edit().remove_left_of(item); }
void CanvasScene::lead_out(int key) { edit().lead_out(key); }
void CanvasScene::record_typing() { undo().record_typing(); }
void CanvasScene::edit_by_voice(const std::function<void()>& change) {
  edit().edit_by_voice(change);
}
void CanvasScene::delete_marked_text() { clipboard().delete_act(); }
void CanvasScene::focus_in_text_item(CanvasCodeLineItem& item) { edit().focus_in_text_item(item); }
void CanvasScene::lose_focus(CanvasCodeLineItem& item) { edit().lose_focus(item); }
void CanvasScene::begin_edit(CanvasCodeLineItem& item) { edit().begin(item); }
void CanvasScene::leave_edit() { edit().leave(); }
void CanvasScene::set_now_cursor_info(CanvasItem* item, int index) {
  edit().set_now_cursor_info(item, index);
}
void CanvasScene::show_same_text_at_cursor() { search().show_same_text_at_cursor(); }
void CanvasScene::forget_same_text() { search().forget_same_text(); }
void CanvasScene::text_has_changed() {
  search().after_search_no_change = false;
  clipboard().forget_deleted();
  words().text_has_changed();
}
void CanvasScene::collect_names(const CodeLine& line) { words().collect_names(line); }
QStringList CanvasScene::replaced_names() const { return words().replaced_names(); }
QStringList CanvasScene::names_to_complete(const QString& typed, int at_most) const {
  return words().names_to_complete(typed, at_most);
}
void CanvasScene::add_line_to_past_line_list(const LinePtr& line) {
  navigation().add_line_to_past_line_list(line);
}
void CanvasScene::forget_found_line() { navigation().matched_item_need_show = nullptr; }
void CanvasScene::search_item_line_items_has_define() {
  navigation().search_item_line_items_has_define();
}
bool CanvasScene::inhighlight() const { return !highlighted_text().is_empty(); }
std::pair<QString, int> CanvasScene::start_of_marked_text() const {
  const HighlightedText::Range& first = highlighted_text().ranges().first();
  return {first.line->text_find().toString(), first.start};
}
bool CanvasScene::in_compare_content() const { return compare().in_compare_content(); }
CanvasCodeLineItem* CanvasScene::item_in_edit() const { return edit().in_edit_text_item; }
bool CanvasScene::is_in_use(const CanvasCodeLineItem& item) const {
  return &item == edit().in_edit_text_item || &item == edit().activeTextItem;
}

void CanvasScene::create_canvas_scene_content_from_py(const QString& text, bool build) {
  parts_->saving.write_now();
  cancel_action();
  line_items_.take_off();
  parts_->breakpoints.forget_lines();
  posline = nullptr;
  poscolumn = nullptr;
  poshouse = nullptr;
  parts_->edit.forget_lines();
  parts_->pointer.forget_lines();
  parts_->highlighted_text.clear();
  parts_->selection.clear();
  parts_->traced_lines.forget_lines();
  parts_->compare.forget_lines();
  parts_->syntax_tips.forget_lines();
  parts_->search.forget_lines();
  forget_found_line();
  parts_->placer.forget_lines();
  parts_->suggestion.forget_lines();
  ++load_number;
  document_.set_name(QFileInfo(pyfile_path).fileName());
  document_.create_canvas_scene_content_from_py(text);
  if (main_window().check_debugpy_started()) parts_->breakpoints.join_run();
  parts_->undo.begin_with(text);
  jiegou = false;
  if (build) tihuan_and_arr_whole_grid();
  emit parts_->saving.text_changed();
}

void CanvasScene::tihuan_and_arr_whole_grid() {
  apply_structure(document_, parts_->saving.structure_list);
  document_.settle();
  layout_.arr_whole_grid_only();
  jiegou = true;
  show_layout();
}

void CanvasScene::show_layout() {
  line_items_.place();
  update_view_blank_when_move();
  for (QGraphicsView* view : views())
    if (auto* scene_view = qobject_cast<SceneView*>(view)) scene_view->follow_lines();
  update_changes();
}

void CanvasScene::update(const QRectF& rect) {
  QGraphicsScene::update(rect);
  if (!rect.isNull()) return;
  for (QGraphicsView* view : views()) {
    view->viewport()->update();
    if (auto* scene_view = qobject_cast<SceneView*>(view)) scene_view->seen_rows().forget(*this);
  }
}

void CanvasScene::update_changes() {
  suggestion().follow_cursor();
  // These reach out of their lines, or have one outline for many.
  const bool has_wide_marks = kind_ == CanvasKind::AiArea || compare().in_compare_content() ||
                              !placer().items_followed.isEmpty() ||
                              !selection().selected_item_lines.isEmpty();
  if (has_wide_marks) return update();
  parts_->marks.follow_labels();
  for (QGraphicsView* view : views()) {
    if (auto* scene_view = qobject_cast<SceneView*>(view))
      scene_view->update_changes();
    else
      view->viewport()->update();
  }
}

void CanvasScene::update_suggestion() {
  parts_->marks.follow_labels();  // which stand behind it
  for (QGraphicsView* view : views())
    if (auto* scene_view = qobject_cast<SceneView*>(view)) scene_view->update_suggestion();
}

void CanvasScene::clear() {
  parts_->edit.leave();  // what was typed belongs to the old file
  parts_->saving.write_now();
  parts_->breakpoints.clear_all_breakpoints();  // while their path is known
  pyfile_path.clear();
  parts_->saving.backup_path.reset();
  parts_->saving.structure_list.clear();
  document_.set_name({});
  create_empty_canvas_scene_content();
}

LinePtr CanvasScene::upitem(const CanvasItem& item) const {
  const LinePtr line = item.line_belongto.lock();
  const LineRecord* record = line ? find_record(*line) : nullptr;
  const auto is_item = [&item](const CanvasItemPtr& other) { return other.get() == &item; };
  return record && std::any_of(record->items.begin(), record->items.end(), is_item) ? line
                                                                                    : nullptr;
}

LinePtr CanvasScene::line_at(const QPointF& point) const {
  if (compare().covers(point)) return nullptr;
  return ::line_at(*document_.canvas_whole_grid(), point);
}

void CanvasScene::set_posline(const LinePtr& line) {
  if (!line) return;
  posline = line;
  poshouse = get_house_of_item(*line);
  poscolumn = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  update();
}

LinePtr CanvasScene::posline_in_file() const {
  const LinePtr line = present_line(posline);
  return can_be_edited(line) ? line_in_file(line) : nullptr;
}

HousePtr CanvasScene::function_at_posline() const {
  const HousePtr begun = posline ? posline->house() : nullptr;
  return begun ? begun : poshouse;
}

void CanvasScene::changed_layer_lists_check_subitems_and_boundary() {
  take_item_texts();
  follow(document_.settle());
}

void CanvasScene::take_item_texts() {
  for (const auto& item : std::exchange(line_items_.changed_content_text_items, {})) {
    const LinePtr line = item ? upitem(*item) : nullptr;
    if (line) document_.set_text(line, item->get_pos_of_self(line).first);
  }
}

void CanvasScene::follow(const DocumentChange& change) {
  if (change.is_empty() && !change.recoloured.is_set()) return;
  line_items_.follow(change);
  layout_.follow(change, line_items_.lines_with_items(change.columns));
  show_layout();
  parts_->breakpoints.follow(change);
  parts_->syntax_tips.follow(change);
}

void CanvasScene::follow_typing() {
  take_item_texts();
  const DocumentChange change = document_.settle(CanvasDocument::Houses::Keep);
  const bool only_texts = change.added.isEmpty() && change.removed.isEmpty() &&
                          change.columns.isEmpty() && change.moved.isEmpty();
  const bool only_own_colors = change.recoloured.end - change.recoloured.first <= 1;
  if (!only_texts || !only_own_colors) return follow(change);
  line_items_.follow_typing(change.changed);
  if (layout_.follow_typing(change.changed)) return show_layout();
  parts_->marks.follow_labels();
  if (kind_ == CanvasKind::AiArea) update();  // what a line is shows in those around it, too
  if (layout_.bounds().right() > sceneRect().right()) make_room();
}

void CanvasScene::fix_item_lineY_and_column_group_for_house(const HousePtr& house) {
  changed_add_item(house);
  changed_layer_lists_check_subitems_and_boundary();
}

void CanvasScene::update_view_blank_when_move() {
  make_room();
  parts_->marks.renew_labels();
}

void CanvasScene::make_room() {
  if (kind_ == CanvasKind::AiArea) {
    // No wider than the view unless a line is, so that nothing can be moved without need.
    const CanvasView& view = *first_canvas_view_;
    const int most = view.maximumViewportSize().width();
    double room = view.viewport()->width();
    if (room < most) {  // The toolkit doesn't ask the style sheet how wide the scroll bar is.
      const int bar_width = view.style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, &view);
      room = std::min<double>(room, most - bar_width);
    }
    const double width = std::floor(room / view.transform().m11());
    layout_.fill_width(width);
    return setSceneRect(layout_.bounds() | QRectF(0, 0, width, 1));
  }
  QRectF needed = layout_.bounds();
  if (const auto* shown = compare().shown_difference()) {
    constexpr double room_around = 48;
    needed |= place_of_difference(*shown).adjusted(0, 0, room_around, room_around);
  }
  if (!sceneRect().contains(needed)) setSceneRect(sceneRect() | needed);
}

void CanvasScene::cancel_action() {
  parts_->pointer.let_go();
  parts_->columns.put_back();
  parts_->placer.cancel_action();
}

SceneView& CanvasScene::view_in_use() const {
  // It may have been closed, or show another canvas now.
  const bool shows_this = canvas_view && canvas_view->scene() == this && canvas_view->isVisible();
  return shows_this ? *canvas_view : *first_canvas_view_;
}

QPointF CanvasScene::scene_pos_to_main_window_pos(const QPointF& point) const {
  // Not by mapTo(): the view may stand in a window of its own.
  return host_.window()->mapFromGlobal(scene_point_to_screen_point(point.x(), point.y()));
}

QPoint CanvasScene::scene_point_to_screen_point(double x, double y) const {
  return view_in_use().viewport()->mapToGlobal(view_in_use().mapFromScene(QPointF(x, y)));
}

void CanvasScene::drawBackground(QPainter* painter, const QRectF& exposed) {
  parts_->painter.draw(*painter, exposed);
}

void CanvasScene::drawForeground(QPainter* painter, const QRectF& exposed) {
  if (!draw_whole_grid) return;
  parts_->marks.draw_over(*painter, exposed);
  parts_->placer.draw_followed(*painter);
}

bool CanvasScene::event(QEvent* event) {
  const bool is_done = parts_->edit.event(event) || QGraphicsScene::event(event);
  constexpr QEvent::Type marking[] = {QEvent::KeyPress, QEvent::InputMethod,
                                      QEvent::GraphicsSceneMouseRelease,
                                      QEvent::GraphicsSceneMouseDoubleClick};
  if (std::ranges::find(marking, event->type()) != std::end(marking))
    parts_->highlighted_text.look_for_change();
  if (parts_->suggestion.follow_cursor()) update_suggestion();
  const auto cursor = in_compare_content() ? parts_->edit.text_cursor() : std::nullopt;
  if (cursor) compare().uncover(*cursor->line);
  return is_done;
}

void CanvasScene::keyPressEvent(QKeyEvent* event) {
  parts_->edit.keyPressEvent(event, [=, this] { QGraphicsScene::keyPressEvent(event); });
}

void CanvasScene::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  parts_->pointer.press(event, [=, this] { QGraphicsScene::mousePressEvent(event); });
}

void CanvasScene::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) {
  parts_->pointer.double_click(event, [=, this] { QGraphicsScene::mouseDoubleClickEvent(event); });
}

void CanvasScene::mouseMoveEvent(QGraphicsSceneMouseEvent* event) {
  parts_->pointer.move(event, [=, this] { QGraphicsScene::mouseMoveEvent(event); });
}

void CanvasScene::mouseReleaseEvent(QGraphicsSceneMouseEvent* event) {
  parts_->pointer.release(event, [=, this] { QGraphicsScene::mouseReleaseEvent(event); });
}

// Lines don't see it: the toolkit has a menu of its own for text.
void CanvasScene::contextMenuEvent(QGraphicsSceneContextMenuEvent* event) {
  event->accept();
  if (parts_->pointer.right_cancel) return;
  if (!parts_->placer.items_followed.isEmpty() || parts_->columns.is_moving())
    return cancel_action();
  const bool is_key = event->reason() == QGraphicsSceneContextMenuEvent::Keyboard;
  is_key ? canvas_widget_->menu().show_context_menu()
         : canvas_widget_->menu().open(event->screenPos());
}

void CanvasScene::helpEvent(QGraphicsSceneHelpEvent* event) {
  if (!parts_->syntax_tips.show_tip(*event)) QGraphicsScene::helpEvent(event);
}
