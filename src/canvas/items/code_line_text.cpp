#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "base/list_tools.h"
#include "base/text_difference.h"
#include "canvas/canvas_scene.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/long_line_layout.h"
#include "canvas/items/word_occurrence.h"

QString with_line_ends_as_blanks(QString text) {
  static const QRegularExpression line_end("\\r\\n|[\\n\\r\\x{2028}\\x{2029}]");
  return text.replace(line_end, " ");
}

// The toolkit's toPlainText() makes ordinary blanks of those that do not break.
QString CanvasCodeLineItem::real_text() const {
  const LongLineLayout* layout = LongLineLayout::of(*this);
  return layout ? layout->text() : text_of_paragraph(document()->toRawText());
}

QString CanvasCodeLineItem::get_text_between_indexes(int start_index, int end_index) const {
  return text_of_paragraph(cursor_over(start_index, end_index).selectedText());
}

QString CanvasCodeLineItem::getTextBeforeCursor(int n) const {
  return get_text_between_indexes(0, n == -1 ? textCursor().position() : n);
}

// The toolkit's operation of this name would give the new text the ground of the old one, and put
// the cursor at its beginning.
void CanvasCodeLineItem::setPlainText(const QString& text) {
  const auto [start, old_end, new_end] = difference_of(real_text(), text);
  qsizetype place = textCursor().position();
  if (place > start) place = std::max(place - old_end, qsizetype(0)) + new_end;
  document()->setPlainText(as_one_paragraph(text));
  setTextCursor(QTextCursor(document()));
  put_cursor_at_index(int(place));
}

void CanvasCodeLineItem::set_text(const QString& text) {
  clear_scene_searched_item_lines_at_press();
  if (CanvasScene* scene = canvas_scene())
    append_unique_object(this, scene->line_items().changed_content_text_items);
  setPlainText(text);
}

void CanvasCodeLineItem::del_words(int first_index, int end_index) {
  replace(cursor_over(first_index, end_index == -1 ? INT_MAX : end_index), {});
}

void CanvasCodeLineItem::replace_characters(int start, int length, const QString& text) {
  replace(cursor_over(start, start + length), text);
}

void CanvasCodeLineItem::delete_chars_before_cursor(int n) { replace_chars_before_cursor(n, {}); }

void CanvasCodeLineItem::replace_chars_before_cursor(int n, const QString& new_char) {
  QTextCursor place = textCursor();
  place.clearSelection();
  place.movePosition(n > 0 ? QTextCursor::Left : QTextCursor::Right, QTextCursor::KeepAnchor,
                     std::abs(n));
  replace(place, new_char);
}

bool CanvasCodeLineItem::delete_nth_abs_before_cursor(int n, const QString& del_word,
                                                      bool set_cursor_at_start) {
  const std::optional<QTextCursor> place = nth_word_before_cursor(n, del_word);
  if (!place) return false;
  const int start = place->selectionStart();
  replace(*place, {});
  if (set_cursor_at_start) put_cursor_at_index(start);
  return true;
}

bool CanvasCodeLineItem::instead_nth_abs_before_cursor(int n, const QString& del_word,
                                                       const QString& instead_word) {
  const std::optional<QTextCursor> place = nth_word_before_cursor(n, del_word);
  if (place) replace(*place, instead_word);
  return place.has_value();
}

void CanvasCodeLineItem::insert_text_before_first_non_space_in_line(const QString& text_to_insert) {
  replace(cursor_over(0, 0), text_to_insert);  // the text has no indentation
}

// Positions behind the text stand for its end.
QTextCursor CanvasCodeLineItem::cursor_over(int start, int end) const {
  const int size = document()->characterCount() - 1;
  QTextCursor cursor(document());
  cursor.setPosition(std::clamp(start, 0, size));
  cursor.setPosition(std::clamp(end, 0, size), QTextCursor::KeepAnchor);
  return cursor;
}

std::optional<QTextCursor> CanvasCodeLineItem::nth_word_before_cursor(int n,
                                                                      const QString& word) const {
  const auto start = nth_word_before_end(real_text().first(textCursor().position()), word, n);
  if (!start) return {};
  return cursor_over(*start, *start + word.size());
}

// The item's own cursor stays behind the characters before it.
void CanvasCodeLineItem::replace(QTextCursor place, const QString& text) {
  clear_scene_searched_item_lines_at_press();
  place.insertText(as_one_paragraph(text));
}

void CanvasCodeLineItem::clear_scene_searched_item_lines_at_press() {
  if (CanvasScene* scene = canvas_scene()) scene->forget_same_text();
}

int CanvasCodeLineItem::insert_text(const QString& text, bool offers_words) {
  CanvasScene* scene = canvas_scene();
  const QString line = with_line_ends_as_blanks(text);
  QTextCursor cursor = textCursor();
  clear_scene_searched_item_lines_at_press();
  cursor.insertText(line);
  setTextCursor(cursor);
  if (scene) {
    when_text_changed();
    if (offers_words) scene->text_came_in(*this);
  }
  return cursor.position();
}

void CanvasCodeLineItem::insertPlainText(const QString& text) {
  if (!replaces_marked_lines()) return replace(textCursor(), with_line_ends_as_blanks(text));
  const CanvasScene& scene = *canvas_scene();
  canvas_scene()->delete_marked_text();  // perhaps with this line
  if (CanvasCodeLineItem* item = scene.item_in_edit()) item->insertPlainText(text);
}

bool CanvasCodeLineItem::replaces_marked_lines() const {
  return takes_words() && canvas_scene()->inhighlight();
}

bool CanvasCodeLineItem::takes_words() const {
  const CanvasScene* scene = canvas_scene();
  return scene && scene->item_in_edit() == this;
}

// Between braces an f-string has code; others are taken for one.
bool CanvasCodeLineItem::is_in_code() const {
  const LinePtr line = line_belongto.lock();
  const TalkLine talk_line = line ? line->talk_line() : TalkLine::None;
  if (talk_line != TalkLine::None && talk_line != TalkLine::Code) return false;
  const auto [text, index] = get_line_text_and_cursor_pos();
  if (index >= LongText::least_size) return false;  // data
  const QStringView before = QStringView(text).first(index);
  const QList<PythonToken> tokens = tokenize_line(before, lexer_state()).tokens;
  if (tokens.isEmpty()) return true;
  const auto& [kind, start, end] = tokens.last();
  const QStringView last = before.sliced(start);
  return kind == TokenKind::String ? last.lastIndexOf(u'{') > last.lastIndexOf(u'}')
                                   : kind != TokenKind::Comment;
}

void CanvasCodeLineItem::edit_by_voice(const std::function<void()>& edit) {
  if (!takes_words()) return;
  canvas_scene()->edit_by_voice([&] {
    edit();
    keep_composed_text_at_cursor();
  });
}

QString CanvasCodeLineItem::composed_text() const {
  return document()->firstBlock().layout()->preeditAreaText();
}

// The toolkit leaves it where it was, until the input method says more.
void CanvasCodeLineItem::keep_composed_text_at_cursor() {
  QTextLayout* layout = document()->firstBlock().layout();
  const QString text = layout->preeditAreaText();
  const int way = textCursor().position() - layout->preeditAreaPosition();
  if (text.isEmpty() || way == 0) return;
  QList<QTextLayout::FormatRange> formats = layout->formats();
  for (QTextLayout::FormatRange& format : formats) format.start += way;
  layout->setPreeditArea(textCursor().position(), text);
  layout->setFormats(formats);  // of the composed text; the others are made anew
  colour_tokens();
}

void CanvasCodeLineItem::when_text_changed() {
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  scene->main_window().word_helpers().hide_copy_delete();
  scene->text_typed(*this);
}
