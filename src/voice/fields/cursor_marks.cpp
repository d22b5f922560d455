#include "voice/fields/cursor_marks.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QMenu>

#include "base/text_difference.h"
#include "canvas/canvas_host.h"
#include "canvas/drawing/canvas_colors.h"

namespace {

// As "[block, column, position]".
QString place_in_text(const QString& text, std::optional<int> position) {
  if (!position) return "[]";
  const QString before = text.first(*position);
  const qsizetype column = before.size() - (before.lastIndexOf('\n') + 1);
  return QString("[%1, %2, %3]").arg(before.count('\n')).arg(column).arg(*position);
}

}  // namespace

CursorMarks::CursorMarks(CanvasHost& host) : host_(host) {
  setToolTip(ui_text("A click marks where the text cursor stands.\n"
                     "A right click copies what is between the last two marks.",
                     "单击可标记文本光标的位置，\n右键单击可复制最后两个标记之间的文字。")
                 .in(host.state.language));
  setWordWrap(true);
  QPalette colors;
  colors.setColor(QPalette::WindowText, QColor(text_color));
  setPalette(colors);
  show_marks();
}

// The marks keep their places when the text around them changes. In another line, or in one that
// takes no words now, there are none.
VoiceEditTarget* CursorMarks::follow_text() {
  VoiceEditTarget* target = host_.dictation_target.for_words();
  if (!target || text_edit_ != target) input_cursor_1_ = input_cursor_2_ = {};
  text_edit_ = target;
  const QString text = target ? target->get_text_and_cursor_pos().first : QString();
  const auto [start, old_end, new_end] = difference_of(text_, text);
  for (std::optional<int>* mark : {&input_cursor_1_, &input_cursor_2_})
    if (*mark && **mark > start) *mark = int(std::max(**mark - old_end, qsizetype(0)) + new_end);
  text_ = text;
  return target;
}

std::pair<int, int> CursorMarks::marked_range() const {
  if (!input_cursor_1_ || !input_cursor_2_) return {};
  return std::minmax(*input_cursor_1_, *input_cursor_2_);
}

void CursorMarks::update_cursor_position_label() {
  follow_text();
  show_marks();
}

void CursorMarks::store_cursor_position() {
  if (const VoiceEditTarget* target = follow_text()) {
    input_cursor_1_ = input_cursor_2_;
    input_cursor_2_ = target->get_text_and_cursor_pos().second;
  }
  show_marks();
}

void CursorMarks::clear_cursor_stored() {
  input_cursor_1_ = input_cursor_2_ = {};
  show_marks();
}

void CursorMarks::copy_input_selected_words() {
  follow_text();
  const auto [start, end] = marked_range();
  if (start != end) QGuiApplication::clipboard()->setText(text_.sliced(start, end - start));
}

bool CursorMarks::delete_text_between_positions() {
  VoiceEditTarget* target = follow_text();
  const auto [start, end] = marked_range();
  if (start == end) return false;
  target->edit_by_voice([=] { target->replace_characters(start, end - start, {}); });
  clear_cursor_stored();
  return true;
}

void CursorMarks::show_marks() {
  setText(ui_text("Cursor Position: %1, %2", "光标位置：%1, %2")
              .arg(place_in_text(text_, input_cursor_1_), place_in_text(text_, input_cursor_2_))
              .in(host_.state.language));
}

void CursorMarks::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) store_cursor_position();
}

void CursorMarks::contextMenuEvent(QContextMenuEvent* event) {
  update_cursor_position_label();
  const auto [start, end] = marked_range();
  auto* menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  const Language language = host_.state.language;
  menu->addAction(ui_text("Copy", "复制").in(language), this,
                  &CursorMarks::copy_input_selected_words)
      ->setEnabled(start != end);
  menu->addAction(ui_text("Clear", "清除").in(language), this, &CursorMarks::clear_cursor_stored)
      ->setEnabled(input_cursor_2_.has_value());
  menu->popup(event->globalPos());
}
