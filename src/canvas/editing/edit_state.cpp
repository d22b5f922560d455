#include "canvas/editing/edit_state.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QTimer>
#include <QUndoStack>

#include "base/python_text.h"
#include "base/text_difference.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_completion.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_block.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

// Alt with a letter, unless it gives another character, as on a Mac.
bool is_for_menus(const QKeyEvent& event) {
  return (event.modifiers() & ~Qt::ShiftModifier) == Qt::AltModifier &&
         event.text().toUpper() == QChar(event.key() & 0xff);
}

bool types_text(const QKeyEvent& event) {
  if (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) return true;
  const auto held = event.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier);
  const bool is_shortcut =
      held == Qt::ControlModifier || held == Qt::MetaModifier || is_for_menus(event);
  const QString text = event.text();
  return !is_shortcut && !text.isEmpty() && (text[0].isPrint() || text[0].isSurrogate());
}

bool has_text(const QInputMethodEvent& event) {
  return !event.commitString().isEmpty() || !event.preeditString().isEmpty();
}

struct Piece {
  qsizetype start;
  qsizetype length;
};

// Characters that came in and that no Python source can have there, the last one first.
QList<Piece> new_unprintable_pieces(QStringView old_text, QStringView text, LexerState state) {
  const auto [changed, old_end, new_end] = difference_of(old_text, text);
  const QStringView old_part = old_text.sliced(changed, old_end - changed);
  QList<PythonToken> free = tokenize_line(text, state).tokens;
  free.removeIf([](const PythonToken& token) {
    return token.kind != TokenKind::String && token.kind != TokenKind::Comment;
  });
  QList<Piece> pieces;
  for (qsizetype end = new_end; end > changed;) {
    const bool is_pair =
        end > 1 && text[end - 1].isLowSurrogate() && text[end - 2].isHighSurrogate();
    const Piece piece{end - (is_pair ? 2 : 1), is_pair ? 2 : 1};
    end = piece.start;
    const QStringView character = text.sliced(piece.start, piece.length);
    const char32_t code =
        is_pair ? QChar::surrogateToUcs4(character[0], character[1]) : character[0].unicode();
    const auto holds_piece = [&piece](const PythonToken& token) {
      return token.start <= piece.start && piece.start < token.end;
    };
    if (!is_printable(code) && !old_part.contains(character) &&
        std::ranges::none_of(free, holds_piece))
      pieces += piece;
  }
  return pieces;
}

}  // namespace

std::optional<EditState::Cursor> EditState::text_cursor() const {
  const CanvasCodeLineItem* item = in_edit_text_item;
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line) return {};
  return Cursor{line, item->get_pos_of_self(line).second + item->textCursor().position()};
}

std::optional<EditState::Cursor> EditState::cursor_to_keep() const {
  const std::optional<Cursor> cursor = text_cursor();
  return !cursor && place_to_return_ && is_on_canvas(place_to_return_->line) ? place_to_return_
                                                                             : cursor;
}

void EditState::enter(const Cursor& place) {
  Cursor next = place;
  if (const auto cursor = text_cursor(); cursor && cursor->line != place.line) {
    const Cursor old_place = leave_from(*in_edit_text_item);
    if (!can_be_edited(present_line(place.line))) next = old_place;
  }
  leave_function(present_line(next.line));
  const LinePtr line = present_line(next.line);
  if (!can_be_edited(line)) return;
  const auto [item, index] = scene_.line_items().code_item_at(line, next.index);
  item->enter_in_edit({}, item->letter_start(index));
  show_text_cursor();
}

void EditState::stay_at(const Cursor& place) {
  if (is_on_canvas(place.line) || !present_line(place.line)) return;
  scene_.view_in_use().hasFocus() ? enter(place) : return_to(place);
}

void EditState::enter_new_line(const Cursor& place) {
  enter(place);
  new_line_ = place.line;
  if (!place.line->lexer_state().quote) indented_lines_.insert(place.line);
  if (in_edit_text_item) show_text_cursor();
}

void EditState::enter_column(const LinePtr& old_line, int column) {
  const LinePtr line = present_line(old_line);
  if (!line) return;
  const int indentation = int(line->white_space().size());
  enter({line, std::max(column - indentation, 0)});
  if (column >= indentation || !in_edit_text_item) return;
  const QString source = line->source();
  scene_.document().set_white_space(line, source.first(column));
  scene_.document().set_text(line, source.sliced(column));
  scene_.follow_typing();
  has_typed_ = true;  // so that the houses follow when it is left
  in_edit_text_item->put_cursor_at_index(0);
}

// With the whole beginning of its line where there is room for it: after a long line the view goes
// back to the line numbers.
void EditState::show_text_cursor() {
  const CanvasCodeLineItem& item = *in_edit_text_item;
  const LinePtr line = scene_.upitem(item);
  SceneView& view = scene_.view_in_use();
  constexpr int room = 24;
  constexpr int edge = 8;  // where the toolkit leaves the cursor of an item
  QRectF place(item.get_cursor_pos_x(), line->top(), 1, line->h);
  const QRectF visible = view.visible_scene_rect().adjusted(edge, 0, -edge, 0);
  const double line_start = row_of(*line).left();
  const bool has_room = place.right() - line_start <= visible.width() - 2 * room;
  const bool is_new = new_line_.lock() == line;  // maybe with a text that nobody has typed
  const double left = is_new && has_room ? line_start : place.left();
  const bool is_in_sight = visible.left() <= left && place.right() <= visible.right();
  if (!is_in_sight && has_room) place.setLeft(line_start);
  // Once it has to scroll, it shows as much of the column as fits, or little might be left in
  // sight.
  const double most = std::max(place.right(), place.left() + visible.width() - 2 * room);
  if (!is_in_sight) place.setRight(std::clamp(line->upitem()->right(), place.right(), most));
  // Whoever writes on sees what is suggested below, and has no text under the count in the corner.
  if (is_new) place.setBottom(place.bottom() + std::min(6 * line->h, visible.height() / 3));
  view.ensureVisible(place, room, room);
}

// What is still being composed goes into its line. Otherwise it would only stay in sight.
void EditState::end_composing() {
  const auto composed = [this] {
    return in_edit_text_item ? in_edit_text_item->composed_text() : QString();
  };
  if (composed().isEmpty()) return;
  QInputMethod& input_method = *QGuiApplication::inputMethod();
  input_method.commit();
  if (!composed().isEmpty()) input_method.reset();  // with which some of them commit
  if (composed().isEmpty()) return;
  QInputMethodEvent event;
  event.setCommitString(composed());
  scene_.sendEvent(in_edit_text_item, &event);
}

void EditState::leave(const LinePtr& next) {
  end_composing();
  if (const QPointer<CanvasCodeLineItem> item = in_edit_text_item) {
    item->setTextInteractionFlags(Qt::NoTextInteraction);  // takes the focus from it
    focus_out_text_item(item);  // for when the window has no focus that it could lose
    place_to_return_.reset();
  }
  leave_function(present_line(next));
}

// A line that was indented for text keeps its blanks, and so its place in the function, until the
// text cursor is in another one.
void EditState::leave_function(const LinePtr& next) {
  const HousePtr function = next ? get_house_of_item(*next) : nullptr;
  if (function && function == function_.lock()) return;
  function_ = function;
  if (scene_.canvas_widget()->undo_stack.canRedo()) return;  // a step would end that
  QList<LinesState::Content> unused;
  for (const auto& indented_line : indented_lines_) {
    const LinePtr line = indented_line.lock();
    if (!line || line == next || !is_on_canvas(line)) continue;
    const QString& source = line->source();
    if (!source.isEmpty() && indentation_length(source) == source.size()) unused += {line, {}};
  }
  if (unused.isEmpty()) return;
  scene_.undo().record(SceneUndo::Kind::leave_line,
                       [&] { set_contents(scene_.document(), unused); });
}

// Gives the place where the cursor was. Its line may be another one now, and blanks that were typed
// in front of the text do not count any more.
EditState::Cursor EditState::leave_from(const CanvasCodeLineItem& item) {
  end_composing();
  LinePtr line = scene_.upitem(item);
  const auto [text, start] = item.get_pos_of_self(line);
  const int index = item.textCursor().position();
  leave(line);
  line = present_line(line);
  if (!line) return {};
  return {line, std::max(0, int(line->text_find().size() - text.size()) + start + index)};
}

void EditState::forget_lines() {
  activeTextItem = in_edit_text_item = nullptr;
  last_edit_line = posline_store = nullptr;
  now_cursor_info = fix_cursor_info = {};
  indented_lines_.clear();
}

void EditState::focus_in_text_item(CanvasCodeLineItem& item) {
  activeTextItem = in_edit_text_item = &item;
  const LinePtr line = scene_.upitem(item);
  if (line) scene_.posline = line;
  if (last_edit_line && last_edit_line != line) scene_.collect_names(*last_edit_line);
  last_edit_line = line;
  stop_scrollContentsBy = true;
  scene_.update_changes();
}

void EditState::begin(CanvasCodeLineItem& item) {
  in_edit_text_item = activeTextItem = &item;
  // Without it keys do nothing. An item that had the focus already is not told that it gets it.
  if (const LinePtr line = scene_.upitem(item)) scene_.posline = line;
  set_now_cursor_info(&item, item.textCursor().position());
  scene_.update_changes();  // while it knows what has been selected
  scene_.selection().clear();
  scene_.highlighted_text().clear();
  scene_.show_same_text_at_cursor();
}

void EditState::lose_focus(CanvasCodeLineItem& item) {
  posline_store = std::exchange(scene_.posline, nullptr);
  stop_scrollContentsBy = false;
  item.clear_selection();
  if (activeTextItem == &item) activeTextItem = nullptr;
  focus_out_text_item(&item);
  scene_.update_changes();
}

void EditState::focus_out_text_item(CanvasCodeLineItem* item) {
  if (!item || in_edit_text_item != item) return;
  scene_.completion().hide_words();
  scene_.undo().record_typing();
  in_edit_text_item = nullptr;
  scene_.show_same_text_at_cursor();  // nowhere now
  filled_placeholder_.reset();
  new_line_.reset();
  const LinePtr line = scene_.upitem(*item);
  if (!std::exchange(has_typed_, false) || !line) return;
  scene_.undo().record_more(SceneUndo::Kind::replace_content_of_lines, [this, &line] {
    if (!changes_border_) scene_.changed_add_item(line);  // may have room for more letters now
  });
  if (!is_on_canvas(line)) place_to_return_ = {present_line(line), item->textCursor().position()};
}

void EditState::text_typed(CanvasCodeLineItem& item) {
  const LinePtr line = scene_.upitem(item);
  if (!line) return;
  has_typed_ = true;
  if (line->lexer_state().quote) indented_lines_.erase(line);
  scene_.saving().text_typed();
  scene_.suggestion().ask_soon();
  if (line->kind() == CodeLine::Kind::Placeholder) filled_placeholder_ = line;
  CanvasDocument& document = scene_.document();
  const QString text = item.get_pos_of_self(line).first;
  const QString old = document.recorded_source(line);
  const bool was_empty = line->kind() == CodeLine::Kind::Ordinary && is_blank(old);
  if (was_empty && text.isEmpty() != line->text_find().isEmpty())
    document.set_white_space(line, text.isEmpty() ? old.first(indentation_length(old))
                                                  : white_space_for_text(document, *line));
  document.set_text(line, text);
  const bool is_only_line = get_uphouse(*line)->list0().first()->list0() == QList{line};
  if (is_only_line && line->text_find().isEmpty() && filled_placeholder_.lock() == line)
    return take_back_line(line);
  scene_.follow_typing();
  // A view that scrolled to the cursor can have begun a drag, which ended the edit.
  if (in_edit_text_item != &item)
    scene_.undo().record(SceneUndo::Kind::replace_content_of_lines, [] {});
}

void EditState::edit_by_voice(const std::function<void()>& edit) {
  scene_.undo().record_typing();
  moves_.forget_column();
  const QPointer<CanvasCodeLineItem> item = in_edit_text_item;
  const int revision = item->document()->revision();
  edit();
  // Marked text that went may have taken its line along.
  const bool is_changed = in_edit_text_item != item || item->document()->revision() != revision;
  if (in_edit_text_item && is_changed) {
    scene_.highlighted_text().clear();
    in_edit_text_item->when_text_changed();
  }
  scene_.undo().record_typing();
  if (!in_edit_text_item) return;
  set_now_cursor_info(in_edit_text_item, in_edit_text_item->textCursor().position());
  show_text_cursor();
  if (scene_.suggestion().follow_cursor()) scene_.update_changes();
  scene_.text_came_in(*in_edit_text_item);
}

// Nothing is left of what was typed into an empty house, so the file gets no line.
void EditState::take_back_line(const LinePtr& line) {
  const HousePtr house = get_uphouse(*line);
  in_edit_text_item = nullptr;  // its line goes, which is not the same as leaving it
  scene_.document().take_line(line);
  scene_.follow_typing();
  enter({house->list0().first()->list0().first(), 0});
}

bool EditState::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::WindowActivate:
      scene_.saving().look();
      return false;
    case QEvent::WindowDeactivate:  // other programs shall find the present text
      if (in_edit_text_item) scene_.undo().record_typing();
      return false;
    case QEvent::FocusIn:
      if (const auto place = std::exchange(place_to_return_, {}); place && !scene_.focusItem())
        enter(*place);
      return false;
    case QEvent::GraphicsSceneMousePress:
      moves_.forget_column();
      return false;
    case QEvent::InputMethod:
      if (!has_text(*static_cast<QInputMethodEvent*>(event))) return false;
      moves_.forget_column();
      if (scene_.inhighlight()) scene_.clipboard().delete_act();
      return false;
    case QEvent::ShortcutOverride:
      return scene_.suggestion().key(static_cast<QKeyEvent*>(event));
    case QEvent::KeyPress:
      break;
    default:
      return false;
  }
  auto* key = static_cast<QKeyEvent*>(event);
  if (scene_.suggestion().key(key) || scene_.completion().key(*key)) return true;
  moves_.follow_key(key->key());
  if (key->key() != Qt::Key_Tab && key->key() != Qt::Key_Backtab) return false;
  scene_.keyPressEvent(key);  // the toolkit would move the focus
  return true;
}

// A question can begin without a click. Below an answer that has just come nobody wants to write.
bool EditState::is_empty_area() const {
  return scene_.kind() == CanvasKind::AiArea &&
         scene_.document().item_line_list_as_codelineno().size() <= 1;
}

void EditState::keyPressEvent(QKeyEvent* event, const std::function<void()>& toolkit) {
  if (is_empty_area() && types_text(*event)) scene_.placer().enter_text();
  const std::optional<Cursor> cursor = text_cursor();
  const HousePtr house = cursor ? get_uphouse(*cursor->line) : nullptr;
  if (is_command(event)) {
    scene_.completion().hide_words();
    if (house && !in_edit_text_item)  // the line has lost its place
      enter(present_line(cursor->line) ? *cursor : Cursor{house->name_line(), -1});
    return event->accept();
  }
  if (is_for_menus(*event)) return event->ignore();
  toolkit();
  if (moves_.leave_item(cursor)) return;
  const std::optional<Cursor> new_cursor = text_cursor();
  if (cursor && new_cursor && new_cursor->index != cursor->index) show_text_cursor();
}

// First the houses become what the typed text asks for.
void EditState::change_border(const CanvasCodeLineItem& item, LineBreak change) {
  if (!scene_.upitem(item)) return;
  const auto new_line = new_line_;
  changes_border_ = true;
  const Cursor place = leave_from(item);
  changes_border_ = false;
  if (!place.line) return;
  scene_.changed_add_item(place.line);
  const QList<LinePtr>& lines = scene_.document().item_line_list_as_codelineno();
  const qsizetype old_count = lines.size();
  UndoCursors cursors{place};
  scene_.undo().record_more(
      SceneUndo::Kind::change_items_all_scope,
      [&] {
        cursors.redone = (breaks_.*change)(place);
        const bool stays_empty = change == &LineBreaks::split &&
                                 indented_lines_.contains(place.line) &&
                                 is_blank(place.line->source());
        if (stays_empty) set_contents(scene_.document(), {{place.line, QString()}});
      },
      cursors);
  const Cursor& next = *cursors.redone;
  if (lines.size() > old_count) {
    enter_new_line(next);
    indented_lines_.insert(next.line);
  } else {
    enter(next);
    new_line_ = new_line;
  }
  scene_.suggestion().ask_soon();
}

bool EditState::removes_text(const QKeyEvent& event) const {
  const bool is_small_backspace =
      event.key() == Qt::Key_7 && scene_.main_window().state.use_small_keyboard_flag;
  return event.key() == Qt::Key_Backspace || event.key() == Qt::Key_Delete || is_small_backspace;
}

// Keys that mean more than text for the line in edit.
bool EditState::is_command(QKeyEvent* event) {
  const bool is_back = event->key() == Qt::Key_Backtab || event->modifiers() & Qt::ShiftModifier;
  const bool is_tab = !(event->modifiers() & ~Qt::ShiftModifier) &&
                      (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab);
  if (scene_.highlighted_text().key(event) || is_menu_command(event)) return true;
  const bool removes = removes_text(*event);
  const bool has_selection =
      scene_.inhighlight() ||
      (scene_.selection().in_duoxuan && !scene_.selection().selected_item_lines.isEmpty());
  const CanvasCodeLineItem* item = in_edit_text_item;
  if (is_tab) {
    const LinePtr line = item ? scene_.upitem(*item) : nullptr;
    if (line && line->source().isEmpty()) indented_lines_.insert(line);
    is_back ? scene_.placer().voice_dedent() : scene_.placer().voice_indent();
  } else if (removes && has_selection) {
    scene_.clipboard().delete_act();
  } else if (event->key() == Qt::Key_Delete && item && item->textCursor().atEnd() &&
             !item->textCursor().hasSelection()) {
    change_border(*item, &LineBreaks::remove_right_of);
  } else {
    if (scene_.inhighlight() && types_text(*event))
      scene_.clipboard().delete_act();  // and then types
    return moves_.move_far(*event);
  }
  return true;
}

bool EditState::is_menu_command(QKeyEvent* event) {
  if (event->matches(QKeySequence::Save)) {
    scene_.saving().save();
  } else if (event->modifiers() == Qt::ControlModifier && event->key() == Qt::Key_B) {
    scene_.search_item_line_items_has_define();
  } else if (event->matches(QKeySequence::Undo)) {
    scene_.undo().undo();
  } else if (event->matches(QKeySequence::Redo)) {
    scene_.undo().redo();
  } else if (event->matches(QKeySequence::Cut)) {
    scene_.clipboard().cut_itemss();
  } else if (event->matches(QKeySequence::Copy)) {
    scene_.clipboard().copy_words_flag_fun();
  } else if (event->matches(QKeySequence::Paste)) {
    scene_.placer().paste_stored_item_lines();
  } else {
    // To the toolkit these delete a letter and the rest of the line, in other editors they mean
    // something else.
    return event->modifiers() == Qt::ControlModifier &&
           (event->key() == Qt::Key_D || event->key() == Qt::Key_K);
  }
  return true;
}

void EditState::sanitize_text() {
  CanvasCodeLineItem* item = in_edit_text_item;
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line || scene_.kind() == CanvasKind::AiArea) return;
  const auto [text, item_start] = item->get_pos_of_self(line);
  const QString recorded = scene_.document().recorded_source(line);
  const QStringView old_text = QStringView(recorded).sliced(indentation_length(recorded));
  const auto pieces = new_unprintable_pieces(old_text, text, line->lexer_state());
  if (pieces.isEmpty()) return;
  bool has_lost_text = false;
  for (const auto& [start, length] : pieces) {
    const bool is_space = is_python_space(text[start]);
    item->replace_characters(int(start) - item_start, int(length), is_space ? " " : "?");
    has_lost_text |= !is_space;
  }
  scene_.document().set_text(line, item->get_pos_of_self(line).first);
  if (!has_lost_text) return;
  // A box that opened now would keep the focus from the line that was clicked.
  QTimer::singleShot(0, &scene_, [this] {
    scene_.main_window().message_box(
        ui_text("Warning: Invalid characters detected and replaced in text.",
                "警告：文本中有无效字符，已被替换。"));
  });
}

void EditState::set_now_cursor_info(CanvasItem* item, int index) {
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line) return;
  if (index >= 0) index += item->get_pos_of_self(line).second;
  now_cursor_info = Cursor{line, index};
}

std::optional<EditState::Cursor> EditState::get_cursor_info_of_moving(int n) const {
  if (!now_cursor_info) return {};
  const auto& [line, index] = *now_cursor_info;
  const int size = int(line->text_find().size());
  return Cursor{line, std::clamp((index < 0 ? size : index) + n, 0, size)};
}

void EditState::make_sure_posline() {
  if (scene_.posline) return;
  if (const auto cursor = text_cursor())
    scene_.posline = cursor->line;
  else if (now_cursor_info)
    scene_.posline = now_cursor_info->line;
}

void EditState::out_guding() {
  show_guding_line = false;
  fix_cursor_info.reset();
}
