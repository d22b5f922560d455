#include "canvas/search/scene_search_bar.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QScrollBar>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_places.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_compare.h"
#include "canvas/search/scene_search.h"
#include "canvas/widgets/bar_button.h"
#include "canvas/widgets/wrapping_layout.h"

namespace {

const UiText nothing_to_replace = {"No items were found that can be replaced.",
                                   "没有搜索到可以被替换的项."};

bool has_marked_text(CanvasScene& scene) {
  return scene.inhighlight() || scene.highlighted_text().selection_in_line();
}

// Something stays where everything was replaced by nothing, unless it would change the value of a
// string. Marked text would be another one now.
void set_line(CanvasScene& scene, const LinePtr& line, const QString& text) {
  scene.highlighted_text().clear();
  const bool is_in_string = line->lexer_state().quote;
  scene.document().set_text(line, text.isEmpty() && !is_in_string ? " " : text);
}

}  // namespace

SceneSearchBar::SceneSearchBar(CanvasWidget& canvas)
    : QWidget(&canvas),
      canvas_(canvas),
      scene_(*canvas.canvas_scene()),
      search_(scene_.search()),
      differences_(canvas),
      canvas_scene_search_line_(new CommandLineEdit(scene_)),
      canvas_scene_replace_line_(new CommandLineEdit(scene_)),
      results_label_(new QLabel(in_language("0 results", "0 个结果"))) {
  hide();
  make_row();
  make_history();
  connect(canvas_scene_search_line_, &QLineEdit::returnPressed, this,
          &SceneSearchBar::scene_on_return_pressed);
  // The count is that of the last search. Its place stays, or the buttons would move.
  QSizePolicy policy = results_label_->sizePolicy();
  policy.setRetainSizeWhenHidden(true);
  results_label_->setSizePolicy(policy);
  connect(canvas_scene_search_line_, &QLineEdit::textEdited, this, [this] {
    if (!counts_differences_) results_label_->hide();
  });
  connect(&scene_, &QGraphicsScene::focusItemChanged, this,
          [this](const QGraphicsItem* item) { just_enter_in_edit_ |= item != nullptr; });
  connect(&scene_.compare(), &SceneCompare::changed, this, &SceneSearchBar::follow_comparison);
  // Queued, for it may have ended because the canvas is getting another text.
  connect(&scene_.compare(), &SceneCompare::changed, this, &SceneSearchBar::close_after_comparison,
          Qt::QueuedConnection);
  connect(&differences_, &DifferenceSteps::accepted, this, [this] {
    has_replaced_ = counts_differences_ = true;
    follow_comparison();
  });
  // Queued, for a replacement searches again by itself.
  connect(&canvas.undo_stack, &QUndoStack::indexChanged, this, &SceneSearchBar::follow_edit,
          Qt::QueuedConnection);
  if (scene_.kind() == CanvasKind::AiArea)  // which gets other texts meanwhile
    connect(&scene_.saving(), &SceneSaving::text_changed, this, &SceneSearchBar::follow_edit,
            Qt::QueuedConnection);
}

void SceneSearchBar::make_row() {
  // As low as it can be, for in a small window it takes several rows.
  setStyleSheet("QPushButton { padding: 1px 6px; } QLineEdit { padding: 1px 4px; }");
  auto* row = new WrappingLayout(this);
  row->setContentsMargins(0, 4, 0, 0);
  row->setSpacing(4);
  const auto add_line = [&](CommandLineEdit* line, const QString& hint) {
    constexpr int least_width = 110;
    line->setMinimumWidth(least_width);
    line->setPlaceholderText(hint);
    line->installEventFilter(this);
    connect(line, &QLineEdit::textEdited, this, [this] { has_replaced_ = false; });
    connect(line, &CommandLineEdit::history_wanted, this, &SceneSearchBar::show_history_list);
    row->addWidget(line);
  };
  const auto add_button = [&](const QString& text, auto* receiver, auto operation) {
    QPushButton* button = make_bar_button(text);
    connect(button, &QPushButton::clicked, receiver, operation);
    row->addWidget(button);
    return button;
  };
  add_line(canvas_scene_search_line_, search_hint());
  canvas_scene_search_line_->setMinimumWidth(160);  // or the end of its longest hint is cut off
  row->addWidget(results_label_);
  add_button(in_language("search", "搜索"), this, &SceneSearchBar::scene_on_return_pressed);
  add_button(in_language("clear", "清空"), canvas_scene_search_line_, &QLineEdit::clear);
  add_button("↑", this, &SceneSearchBar::go_to_previous_item);
  add_button("↓", this, &SceneSearchBar::go_to_next_item);
  auto* replace_button = add_button(in_language("Replace(95)", "替换(95)"), this,
                                    &SceneSearchBar::replace_searched_text);
  const QString replace_hint = in_language(
      "Replace with (upper and lower case count in Replace All)", "替换为（“全部替换”区分大小写）");
  add_line(canvas_scene_replace_line_, replace_hint);
  canvas_scene_replace_line_->setToolTip(replace_hint);  // a narrow line cuts it off
  auto* replace_all_button = add_button(in_language("Replace All(96)", "全部替换(96)"), this,
                                        &SceneSearchBar::replace_all_searched_text);
  replacing_widgets_ = {replace_button, canvas_scene_replace_line_, replace_all_button};
  add_button("✕", this, &SceneSearchBar::hide_search_line_when_key);
  setTabOrder(canvas_scene_search_line_, canvas_scene_replace_line_);
}

void SceneSearchBar::make_history() {
  auto* completer = new QCompleter(&completer_model_, this);
  completer->setFilterMode(Qt::MatchContains);
  canvas_scene_search_line_->setCompleter(completer);
  completer->popup()->installEventFilter(this);
  QScrollBar* bar = completer->popup()->verticalScrollBar();
  connect(bar, &QScrollBar::rangeChanged, bar, [bar] { bar->setValue(bar->maximum()); });
}

void SceneSearchBar::show_history_list() {
  completer_model_.setStringList(history_items_);
  canvas_scene_search_line_->setFocus();
  QCompleter* completer = canvas_scene_search_line_->completer();
  completer->setCompletionPrefix({});
  completer->complete(canvas_scene_search_line_->rect().adjusted(0, 0, 0, 1));
}

bool SceneSearchBar::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::KeyRelease && watched != canvas_scene_search_line_ &&
      watched != canvas_scene_replace_line_) {  // the open list has the keyboard
    canvas_scene_search_line_->handle_key(static_cast<QKeyEvent*>(event));
  } else if (has_replaced_ &&
             (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress)) {
    const auto* key = static_cast<QKeyEvent*>(event);
    if (!key->matches(QKeySequence::Undo) && !key->matches(QKeySequence::Redo)) return false;
    event->ignore();  // leaves it to the actions of the canvas, also when they have no step left
    return true;
  }
  return false;
}

// An open list of earlier searches takes Escape for itself.
void SceneSearchBar::keyPressEvent(QKeyEvent* event) {
  event->key() == Qt::Key_Escape ? hide_search_line_when_key() : QWidget::keyPressEvent(event);
}

void SceneSearchBar::open_singal_scene_text_search(bool no_close) {
  QString marked = has_marked_text(scene_) ? scene_.clipboard().copy_words_flag_fun() : QString();
  if (marked.contains('\n')) marked = marked.trimmed().section('\n', 0, 0);  // no match has more
  const bool has_new_text = !marked.isEmpty() && marked != canvas_scene_search_line_->text();
  const auto cursor = scene_.edit().text_cursor();  // then it leads from the code to the bar
  // A bar that only compares has not been asked to search yet.
  const bool can_close = !std::exchange(closes_with_comparison_, false) && !no_close;
  if (!isHidden() && can_close && !has_new_text && !cursor) return hide_search_line_when_key();
  if (cursor) {
    cursor_before_ = cursor;
    just_enter_in_edit_ = true;
  }
  canvas_.main_window().dictate_into(*canvas_scene_search_line_, DictationTarget::Command);
  show();
  if (!marked.isEmpty()) {
    canvas_scene_search_line_->setText(marked);
    scene_on_return_pressed();
  }
  canvas_scene_search_line_->setFocus(Qt::ShortcutFocusReason);  // selects the old text
}

void SceneSearchBar::open_singal_scene_text_search_no_ctrl(const QString& search_word) {
  const bool is_marked = has_marked_text(scene_);
  open_singal_scene_text_search(true);
  if (is_marked || search_word.isEmpty() || isHidden()) return;
  canvas_scene_search_line_->setText(search_word);
  scene_on_return_pressed();
}

void SceneSearchBar::open_comparison(const QString& text) {
  canvas_.show_in_main_window();
  const auto cursor = scene_.edit().text_cursor();
  if (!scene_.compare().compare_clipboard_contents(text)) {
    if (cursor) scene_.edit().enter(*cursor);
    return tell({"No difference.", "没有差异。"});
  }
  if (isHidden()) {
    canvas_scene_search_line_->clear();
    search_query_.clear();  // or an edit would mark what was found earlier
    search_.search_text({});
    closes_with_comparison_ = true;
  }
  if (cursor || isHidden()) cursor_before_ = cursor;
  counts_differences_ = true;
  canvas_.main_window().dictate_into(*canvas_scene_search_line_, DictationTarget::Command);
  show();
  canvas_scene_search_line_->setFocus();
  differences_.show_first();
}

void SceneSearchBar::follow_comparison() {
  const bool is_comparing = scene_.in_compare_content();
  for (QWidget* widget : std::as_const(replacing_widgets_)) widget->setEnabled(!is_comparing);
  counts_differences_ &= is_comparing;
  canvas_scene_search_line_->setPlaceholderText(
      is_comparing ? in_language("Ctrl+Enter accepts", "Ctrl+Enter 接受") : search_hint());
  show_count();
}

void SceneSearchBar::close_after_comparison() {
  if (closes_with_comparison_ && !scene_.in_compare_content()) hide_search_line_when_key();
}

void SceneSearchBar::go_to_difference(int direction) {
  counts_differences_ = true;
  differences_.go(direction);
}

void SceneSearchBar::leave_differences() {
  counts_differences_ = closes_with_comparison_ = false;
  differences_.forget_place();
}

void SceneSearchBar::hide_search_line() {
  if (!isHidden()) {
    give_back_focus();
    hide();
    search_.current_match.reset();
    search_.dis_high_light_lines();
  }
  leave_differences();
  scene_.compare().end();
}

void SceneSearchBar::hide_search_line_when_key() {
  hide_search_line();
  DictationTarget& target = canvas_.main_window().dictation_target;
  if (target.text_edit_2_type() == DictationTarget::Command) target.back_to_code();
}

bool SceneSearchBar::switch_input_widget() {
  if (isHidden() || scene_.in_compare_content()) return false;
  CanvasHost& host = canvas_.main_window();
  const bool is_in_search_line = host.dictation_target.text_edit_2() == canvas_scene_search_line_;
  CommandLineEdit& line =
      is_in_search_line ? *canvas_scene_replace_line_ : *canvas_scene_search_line_;
  line.setFocus();
  host.dictate_into(line, DictationTarget::Command);
  line.set_cursor_position({}, true);
  tell({"Switched input target.", "已切换输入目标。"});
  return true;
}

// The toolkit would give it to the window around the canvas, where typing is lost.
void SceneSearchBar::give_back_focus() {
  const QWidget* focus = window()->focusWidget();
  if (!focus || !canvas_.isAncestorOf(focus) || scene_.edit().text_cursor()) return;
  // Unless the user has been elsewhere since it was shown.
  const bool leads_to_match = search_.current_match && !just_enter_in_edit_;
  canvas_.canvas_view()->setFocus();
  if (differences_.enter_place()) return cursor_before_.reset();
  if (leads_to_match) {
    const Match& match = search_.searched_item_lines_info[*search_.current_match];
    if (cursor_before_) scene_.add_line_to_past_line_list(present_line(cursor_before_->line));
    scene_.add_line_to_past_line_list(match.line);  // from which a step back leads there
    cursor_before_ = {match.line, match.start};
  }
  if (!cursor_before_) cursor_before_ = scene_.edit().get_cursor_info_of_moving(0);
  if (const auto cursor = std::exchange(cursor_before_, {})) scene_.edit().enter(*cursor);
}

void SceneSearchBar::scene_on_return_pressed() {
  canvas_.main_window().clear_all_button_widgets();
  const QString text = canvas_scene_search_line_->text();
  if (is_blank(text)) return scene_.in_compare_content() ? go_to_difference(1) : void();
  scene_.edit().leave();
  const bool is_same = text.compare(search_query_, Qt::CaseInsensitive) == 0;
  if (is_same && search_.after_search_no_change && !search_.searched_item_lines_info.isEmpty())
    return go_to_next_match();
  search(text);
}

void SceneSearchBar::search(const QString& query) {
  leave_differences();
  search_query_ = query;
  history_items_ += query;
  search_.search_text(query);
  search_.draw_searched_lines_flag = true;
  show_count();
  canvas_scene_search_line_->setFocus();
}

// False when it was searched already, in whatever letter case.
bool SceneSearchBar::search_typed_text() {
  const QString text = canvas_scene_search_line_->text();
  if (is_blank(text)) return false;
  if (std::exchange(search_query_, text).compare(text, Qt::CaseInsensitive) == 0) return false;
  search(text);
  return true;
}

SceneSearchBar::Place SceneSearchBar::current_place() const {
  const Match match = search_.searched_item_lines_info.value(search_.current_match.value_or(-1));
  return match.line ? Place{match.line->codelineno_with_comment(), match.start} : Place();
}

// The first match from a place on becomes the current one, unless there was none.
void SceneSearchBar::search_again(const Place& place) {
  const bool had_current = search_.current_match.has_value();
  search_.search_text(search_query_);
  search_.draw_searched_lines_flag = true;
  const QList<Match>& matches = search_.searched_item_lines_info;
  if (had_current && !matches.isEmpty()) {
    const int index = search_.first_match_from(place.line_number, place.index);
    search_.current_match = index % int(matches.size());
    shows_current_next_ = !canvas_.canvas_view()->visible_scene_rect().contains(
        place_of(matches[*search_.current_match]));
  }
  show_count();
}

void SceneSearchBar::follow_edit() {
  if (isHidden() || search_.after_search_no_change || search_query_.isEmpty()) return;
  search_again(current_place());
  search_.after_search_no_change = false;  // so that Return begins anew
}

// What was typed into the canvas or the search line counts from now on.
void SceneSearchBar::begin_step() {
  leave_differences();
  scene_.edit().leave();
  if (!search_typed_text() && !search_.after_search_no_change && !search_query_.isEmpty())
    search_again(current_place());
  search_.draw_searched_lines_flag = true;
}

void SceneSearchBar::go_to_previous_item() {
  if (scene_.in_compare_content()) return go_to_difference(-1);
  begin_step();
  const int count = int(search_.searched_item_lines_info.size());
  if (count > 0) show_match((search_.current_match.value_or(0) + count - 1) % count);
}

void SceneSearchBar::go_to_next_item() {
  scene_.in_compare_content() ? go_to_difference(1) : go_to_next_match();
}

void SceneSearchBar::go_to_next_match() {
  begin_step();
  const int count = int(search_.searched_item_lines_info.size());
  if (count == 0) return;
  if (just_enter_in_edit_) search_.jump_to_matched_after_posline();
  const bool stays = search_.current_match && (just_enter_in_edit_ || shows_current_next_);
  int index = search_.current_match.value_or(-1) + (stays ? 0 : 1);
  if (index >= count) {
    index = restart_from_first_ ? 0 : count - 1;
    if (!restart_from_first_) tell({"Already the last match.", "已经是最后一个匹配项。"});
    restart_from_first_ = !restart_from_first_;
  }
  show_match(index);
}

void SceneSearchBar::show_match(int index) {
  search_.current_match = index;
  just_enter_in_edit_ = false;
  bring_into_sight(search_.searched_item_lines_info[index]);
  scene_.compare().uncover(*search_.searched_item_lines_info[index].line);
  scene_.update();
  show_count();
}

// Its characters, which a narrow canvas may show without the rest of the line.
QRectF SceneSearchBar::place_of(const Match& match) const {
  const CodeLine& line = *match.line;
  const QStringView text = line.text_find().sliced(match.start, match.end - match.start);
  const QSizeF size(CodeMetrics::of().width(text), line.h);
  return {{x_in_line(line, match.start), line.top()},
          size.boundedTo(canvas_.canvas_view()->visible_scene_rect().size() / 2)};
}

bool SceneSearchBar::bring_into_sight(const Match& match) {
  constexpr int margin = 24;
  CanvasView& view = *canvas_.canvas_view();
  const QRectF place = place_of(match);
  shows_current_next_ = false;
  if (view.visible_scene_rect().contains(place)) return true;
  view.jump_to_item_line(match.line);
  view.ensureVisible(place, margin, 0);
  return false;
}

std::optional<SceneSearchBar::Match> SceneSearchBar::match_to_replace() const {
  const QList<Match>& matches = search_.searched_item_lines_info;
  if (matches.isEmpty()) return {};
  return matches[search_.current_match.value_or(0)];
}

void SceneSearchBar::replace_searched_text() {
  if (scene_.in_compare_content()) return;
  const std::optional<Match> match = match_to_replace();
  scene_.edit().leave();
  if (search_typed_text()) return;
  const QString text = canvas_scene_replace_line_->text();
  if (search_query_.isEmpty() || text == search_query_)
    return tell(
        {"There is no target to be replaced or the content is the same as the target to be "
         "replaced.",
         "没有被替换目标或者与被替换目标内容相同."});
  if (!search_.after_search_no_change) search_again(current_place());
  if (search_.searched_item_lines_info.isEmpty()) return tell(nothing_to_replace);
  if (match != match_to_replace()) return;  // it was edited, and the next one is shown only now
  if (bring_into_sight(*match)) replace(*match, text);
}

void SceneSearchBar::replace(const Match& match, const QString& text) {
  const int line_number = match.line->codelineno_with_comment();
  const qsizetype behind = match.line->text_find().size() - match.end;
  scene_.undo().record(SceneUndo::Kind::replace_content_of_lines, [&] {
    QString line = match.line->text_find().toString();
    set_line(scene_, match.line, line.replace(match.start, match.end - match.start, text));
  });
  search_again({line_number, int(match.line->text_find().size() - behind)});
  has_replaced_ = true;
}

void SceneSearchBar::replace_all_searched_text() {
  if (scene_.in_compare_content()) return;
  scene_.edit().leave();
  const QString typed = canvas_scene_search_line_->text();
  if (!is_blank(typed)) search_query_ = typed;
  const QString text = canvas_scene_replace_line_->text();
  if (search_query_.isEmpty() || text == search_query_) return;
  const Place place = current_place();
  QList<LinePtr> lines = scene_.document().item_line_list_as_codelineno();
  lines.removeIf(
      [this](const LinePtr& line) { return !line->text_find().contains(search_query_); });
  if (lines.isEmpty()) tell(nothing_to_replace);  // the marked ones differ in letter case
  scene_.undo().record(SceneUndo::Kind::replace_content_of_lines, [&] {
    for (const LinePtr& line : std::as_const(lines))
      set_line(scene_, line, line->text_find().toString().replace(search_query_, text));
  });
  search_again(place);
  has_replaced_ |= !lines.isEmpty();
}

void SceneSearchBar::show_count() {
  const SceneCompare& compare = scene_.compare();
  results_label_->show();
  results_label_->setText(counts_differences_
                              ? in_language("%1 of %2 differences", "第 %1 处，共 %2 处差异")
                                    .arg(compare.compare_result_index() + 1)
                                    .arg(compare.diff_lines().size())
                              : in_language("%1  %2 results", "%1  %2 个结果")
                                    .arg(search_.current_match.value_or(-1) + 1)
                                    .arg(search_.searched_item_lines_info.size()));
}

QString SceneSearchBar::search_hint() const { return in_language("Search...", "搜索..."); }

QString SceneSearchBar::in_language(const QString& english, const QString& chinese) const {
  return ui_text(english, chinese).in(canvas_.main_window().state.language);
}

void SceneSearchBar::tell(const UiText& text) {
  CanvasHost& host = canvas_.main_window();
  host.show_message(host.window(), text, 1500);
}
