#include "canvas/edit_state.h"

#include <QKeyEvent>
#include <QTimer>
#include <cmath>

#include "base/python_text.h"
#include "base/text_difference.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"
#include "canvas/items/code_line_item.h"
#include "canvas/line_places.h"

namespace {

bool types_text(const QKeyEvent& event) {
  const bool is_shortcut =
      event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
  const bool is_enter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
  return !is_shortcut && (is_enter || (!event.text().isEmpty() && event.text()[0].isPrint()));
}

}  // namespace

std::optional<EditState::Cursor> EditState::text_cursor() const {
  const CanvasCodeLineItem* item = scene_.in_edit_text_item;
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line) return {};
  return Cursor{line, item->get_pos_of_self(line).second + item->textCursor().position()};
}

void EditState::enter(const Cursor& place) {
  LinePtr line = place.line;
  if (const auto cursor = text_cursor(); cursor && cursor->line != line) leave();
  if (!is_on_canvas(line)) line = get_another_name_line(*line);  // its house was closed
  if (!is_on_canvas(line) || line->codelineno_with_comment() == 0) return;
  const auto [item, index] = scene_.line_items().code_item_at(line, place.index);
  item->enter_in_edit({}, index);
  const double x = item->get_cursor_pos_x();
  constexpr int room = 24;
  if (scene_.canvas_view)
    scene_.canvas_view->ensureVisible(QRectF(x, line->y, 1, line->h), room, room);
}

void EditState::leave() {
  const QPointer<CanvasCodeLineItem> item = scene_.in_edit_text_item;
  if (!item) return;
  item->setTextInteractionFlags(Qt::NoTextInteraction);  // takes the focus from it
  focus_out_text_item(item);  // for when the window has no focus that it could lose
}

void EditState::focus_out_text_item(CanvasCodeLineItem* item) {
  if (!item || scene_.in_edit_text_item != item) return;
  scene_.undo().record_typing();
  scene_.in_edit_text_item = nullptr;
  scene_.show_same_text_at_cursor();  // nowhere now
  const LinePtr line = scene_.upitem(*item);
  if (!line || scene_.folder_canvas_scene) return;
  scene_.undo().record(SceneUndo::Kind::replace_content_of_lines, [this, &line] {
    scene_.changed_add_item(line);  // its column may have room for more letters
  });
}

void EditState::text_typed(CanvasCodeLineItem& item) {
  const LinePtr line = scene_.upitem(item);
  if (!line) return;
  scene_.document().set_text(line, item.get_pos_of_self(line).first);
  scene_.follow_typing();
}

bool EditState::event(QEvent* event) {
  if (event->type() == QEvent::InputMethod && scene_.inhighlight()) scene_.delete_act();
  if (event->type() != QEvent::KeyPress) return false;
  auto* key = static_cast<QKeyEvent*>(event);
  if (key->key() != Qt::Key_Tab && key->key() != Qt::Key_Backtab) return false;
  scene_.keyPressEvent(key);  // the toolkit would move the focus
  return true;
}

void EditState::keyPressEvent(QKeyEvent* event, const std::function<void()>& toolkit) {
  if (event->key() == Qt::Key_Control) scene_.ctrl_pressed = true;
  if (std::exchange(scene_.enter_from_key, false)) {
    const CanvasCodeLineItem& item = *scene_.enter_from_item;
    const LinePtr line = scene_.upitem(item);
    return breaks_.split({line, item.get_pos_of_self(line).second + scene_.enter_at_index});
  }
  if (std::exchange(scene_.remove_left_item, false))
    return breaks_.remove_left_of(*scene_.now_edit_item);
  if (is_command(event)) return event->accept();

  const std::optional<Cursor> cursor = text_cursor();
  toolkit();
  const Direction direction =
      std::exchange(scene_.to_edit_left_or_right_up_down, SceneEdit::Nowhere);
  if (cursor && direction != SceneEdit::Nowhere) move_on(*cursor, direction);
}

void EditState::keyReleaseEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Control) scene_.ctrl_pressed = false;
}

// Keys that mean more than text for the line in edit.
bool EditState::is_command(QKeyEvent* event) {
  if (scene_.highlighted_text().key(event)) return true;
  if (scene_.inhighlight() && types_text(*event)) scene_.delete_act();
  const auto matches = [event](auto... keys) { return (event->matches(keys) || ...); };
  const bool has_selection =
      scene_.inhighlight() || (scene_.in_duoxuan && !scene_.selected_item_lines.isEmpty());
  const bool removes = event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete;
  const CanvasCodeLineItem* item = scene_.in_edit_text_item;
  if (matches(QKeySequence::Save)) {
    scene_.canvas_scene_to_py_complete();
  } else if (matches(QKeySequence::Undo)) {
    scene_.undo().undo();
  } else if (matches(QKeySequence::Redo)) {
    scene_.undo().redo();
  } else if (matches(QKeySequence::Cut)) {
    scene_.cut_itemss();
  } else if (matches(QKeySequence::Copy)) {
    scene_.copy_words_flag_fun();
  } else if (matches(QKeySequence::Paste)) {
    scene_.paste_stored_item_lines();
  } else if (event->key() == Qt::Key_Tab && !(event->modifiers() & Qt::ShiftModifier)) {
    scene_.voice_indent();
  } else if (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab) {
    scene_.voice_dedent();
  } else if (removes && has_selection) {
    scene_.delete_act();
  } else if (event->key() == Qt::Key_Delete && item && item->textCursor().atEnd() &&
             !item->textCursor().hasSelection()) {
    breaks_.remove_right_of(*scene_.in_edit_text_item);
  } else {
    return moves_far(event);
  }
  return true;
}

bool EditState::moves_far(QKeyEvent* event) {
  const std::optional<Cursor> cursor = text_cursor();
  const CanvasDocument& document = scene_.document();
  if (!cursor) return false;
  if (event->matches(QKeySequence::MoveToStartOfDocument)) {
    enter({document.get_item_line_by_lineno_in_pyfile(1), 0});
  } else if (event->matches(QKeySequence::MoveToEndOfDocument)) {
    enter({document.item_line_list_as_codelineno().value(
               document.item_line_list_as_codelineno().size() - 1),
           -1});
  } else if (event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown) {
    move_by_page(*cursor, event->key() == Qt::Key_PageUp ? -1 : 1);
  } else {
    return false;
  }
  return true;
}

void EditState::move_on(const Cursor& from, Direction direction) {
  const CanvasCodeLineItem& item = *scene_.in_edit_text_item;
  const bool is_back = direction == SceneEdit::Left || direction == SceneEdit::Up;
  const bool is_across = direction == SceneEdit::Left || direction == SceneEdit::Right;
  const QList<CanvasItem*> items = scene_.items_of(from.line);
  const qsizetype beside = items.indexOf(&item) + (is_back ? -1 : 1);
  if (is_across && beside >= 0 && beside < items.size()) {  // a picture
    const int length = int(items[beside]->toPlainText(false).size());
    return enter({from.line, from.index + (is_back ? -length : length)});
  }
  const LinePtr line = neighbour_on_canvas(*from.line, is_back ? -1 : 1);
  if (!line || line->codelineno_with_comment() == 0) return;
  enter({line, !is_across ? from.index : is_back ? -1 : 0});
}

void EditState::move_by_page(const Cursor& from, int direction) {
  const double height = scene_.canvas_view->visible_scene_rect().height();
  LinePtr line = from.line;
  for (double passed = line->h; passed < height; passed += line->h) {
    const LinePtr next = neighbour_on_canvas(*line, direction);
    if (!next || next->codelineno_with_comment() == 0) break;
    line = next;
  }
  enter({line, from.index});
}

void EditState::replace_unprintable() {
  CanvasCodeLineItem* item = scene_.in_edit_text_item;
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line || scene_.folder_canvas_scene) return;
  const auto [text, item_start] = item->get_pos_of_self(line);
  const QString old_source = scene_.document().recorded_source(line);
  const TextDifference changed =
      difference_of(QStringView(old_source).sliced(indentation_length(old_source)), text);
  QList<PythonToken> free = tokenize_line(text, line->lexer_state()).tokens;
  free.removeIf([](const PythonToken& token) {
    return token.kind != TokenKind::String && token.kind != TokenKind::Comment;
  });
  bool is_replaced = false;
  for (qsizetype i = changed.new_end; i > changed.start;) {
    const bool is_pair = i > 1 && text[i - 1].isLowSurrogate() && text[i - 2].isHighSurrogate();
    const qsizetype length = is_pair ? 2 : 1;
    i -= length;
    const char32_t character =
        is_pair ? QChar::surrogateToUcs4(text[i], text[i + 1]) : text[i].unicode();
    const auto holds_character = [i](const auto& token) {
      return token.start <= i && i < token.end;
    };
    if (is_printable(character) || std::ranges::any_of(free, holds_character)) continue;
    item->replace_characters(int(i) - item_start, int(length), "?");
    is_replaced = true;
  }
  if (!is_replaced) return;
  // A box that opened now would keep the focus from the line that was clicked.
  QTimer::singleShot(0, &scene_, [this] {
    scene_.main_window().message_box(
        {"Warning: Invalid characters detected and replaced in text.",
         "Warning: Invalid characters detected and replaced in text."});
  });
}

void EditState::set_now_cursor_info(CanvasItem* item, int index) {
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line) return;
  if (index >= 0) index += item->get_pos_of_self(line).second;
  scene_.now_cursor_info = Cursor{line, index};
}

std::optional<EditState::Cursor> EditState::get_cursor_info_of_moving(int n) const {
  if (!scene_.now_cursor_info) return {};
  const auto& [line, index] = *scene_.now_cursor_info;
  const int size = int(line->text_find().size());
  return Cursor{line, std::clamp((index < 0 ? size : index) + n, 0, size)};
}

void EditState::make_sure_posline() {
  if (scene_.posline) return;
  if (const auto cursor = text_cursor())
    scene_.posline = cursor->line;
  else if (scene_.now_cursor_info)
    scene_.posline = scene_.now_cursor_info->line;
}

void EditState::out_guding() {
  scene_.show_guding_line = false;
  scene_.fix_cursor_info.reset();
}

int EditState::calculate_directions() const {
  if (scene_.keypress_pos.isEmpty()) return 0;
  const QPoint way = scene_.keypress_pos.last() - scene_.keypress_pos.first();
  constexpr int shortest = 15;
  if (std::hypot(way.x(), way.y()) < shortest) return 0;
  if (std::abs(way.y()) >= std::abs(way.x())) return way.y() < 0 ? 1 : 2;
  return way.x() < 0 ? 3 : 4;
}

void EditState::clear_super_completion() {
  scene_.super_completion.clear();
  scene_.update();
}
