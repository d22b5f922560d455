#include "voice/fields/voice_line_edit.h"

#include <QAction>
#include <QContextMenuEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QTextBlock>

#include "canvas/canvas_host.h"
#include "voice/fields/cursor_edits.h"
#include "voice/fields/keyword_entry.h"

VoiceLineEdit::VoiceLineEdit(CanvasHost& host, const QString& text) : host_(host), history_(text) {
  setPlainText(text);
  setAcceptRichText(false);
  setUndoRedoEnabled(false);  // the toolkit's history
  setWordWrapMode(QTextOption::NoWrap);
  setCursorWidth(2);
  typing_pause_.setSingleShot(true);
  typing_pause_.setInterval(1000);
  connect(&typing_pause_, &QTimer::timeout, this, &VoiceLineEdit::add_history);
  offer_pause_.setSingleShot(true);
  offer_pause_.setInterval(WordHelpers::typing_pause);
  connect(&offer_pause_, &QTimer::timeout, this, &VoiceLineEdit::offer_words);
  for (QTimer* pause : {&typing_pause_, &offer_pause_})
    connect(this, &QTextEdit::textChanged, pause, qOverload<>(&QTimer::start));
  connect(this, &QTextEdit::cursorPositionChanged, this, [this, line = 0]() mutable {
    if (std::exchange(line, textCursor().blockNumber()) != line)
      host_.word_helpers().clear_candidates();  // they were for another line
  });
}

void VoiceLineEdit::edit_by_voice(const std::function<void()>& edit) {
  if (in_edit_) return edit();  // as a part of that step
  const QScopedValueRollback editing(in_edit_, true);
  add_history();
  edit();
  add_history();
  ensureCursorVisible();
}

void VoiceLineEdit::offer_words() {
  if (host_.dictation_target.for_words() == this && host_.voice_input().vosk_ready())
    host_.word_helpers().show_buquan_for_text_edit_2(*this);
}

void VoiceLineEdit::delete_cursor_left(int n) {
  QTextCursor cursor = textCursor();
  cursor.clearSelection();
  cursor.movePosition(n > 0 ? QTextCursor::Left : QTextCursor::Right, QTextCursor::KeepAnchor,
                      std::abs(n));
  cursor.removeSelectedText();
}

void VoiceLineEdit::replace_characters(int start, int length, const QString& text) {
  QTextCursor place(document());
  place.setPosition(start);
  place.setPosition(start + length, QTextCursor::KeepAnchor);
  place.insertText(text);
}

void VoiceLineEdit::insert_picked(const QString& word) {
  jieshou_text_from_button_press(*this, word);
}

void VoiceLineEdit::new_line() {
  edit_by_voice([this] { new_line_for_text_edit_2(*this); });
}

void VoiceLineEdit::set_cursor_position(std::optional<int> position, bool end) {
  if (!position) return end ? moveCursor(QTextCursor::End) : void();
  QTextCursor cursor = textCursor();
  cursor.setPosition(*position);
  setTextCursor(cursor);
}

std::pair<QString, int> VoiceLineEdit::get_line_text_and_cursor_pos() const {
  const QTextBlock line = document()->findBlock(textCursor().selectionStart());
  return {line.text(), textCursor().selectionStart() - line.position()};
}

std::pair<QString, int> VoiceLineEdit::get_text_and_cursor_pos() const {
  return {toPlainText(), textCursor().selectionStart()};
}

QRect VoiceLineEdit::cursor_rect_on_screen() const {
  const QRect cursor = cursorRect();
  return {viewport()->mapToGlobal(cursor.topLeft()), cursor.size()};
}

QString VoiceLineEdit::toPlainText() const {
  return document()
      ->toRawText()
      .replace(QChar::ParagraphSeparator, u'\n')
      .replace(QChar::LineSeparator, u'\n');
}

void VoiceLineEdit::add_history() {
  history_.add_history({toPlainText(), textCursor().position()});
}

bool VoiceLineEdit::undo() {
  add_history();
  const bool can_undo = history_.can_undo();
  show_snapshot(history_.undo());
  return can_undo;
}

bool VoiceLineEdit::redo() {
  add_history();
  const bool can_redo = history_.can_redo();
  show_snapshot(history_.redo());
  return can_redo;
}

void VoiceLineEdit::add_step_back(const QString& text) {
  add_history();
  history_.add_before({text});
}

void VoiceLineEdit::show_snapshot(const TextHistory::Snapshot& snapshot) {
  const QSignalBlocker no_offer(this);
  setPlainText(snapshot.text);
  set_cursor_position(snapshot.cursor);
  offer_pause_.stop();
  host_.word_helpers().hide_words();  // they were for another text
}

void VoiceLineEdit::focusInEvent(QFocusEvent* event) {
  QTextEdit::focusInEvent(event);
  host_.dictate_into(*this, DictationTarget::Voice);
}

void VoiceLineEdit::mousePressEvent(QMouseEvent* event) {
  QTextEdit::mousePressEvent(event);
  host_.dictate_into(*this, DictationTarget::Voice);
  if (takes_words()) host_.voice_input().backto_daima();
}

void VoiceLineEdit::keyPressEvent(QKeyEvent* event) {
  if (!isReadOnly() && event->matches(QKeySequence::Undo)) return void(undo());
  if (!isReadOnly() && event->matches(QKeySequence::Redo)) return void(redo());
  QTextEdit::keyPressEvent(event);
}

void VoiceLineEdit::contextMenuEvent(QContextMenuEvent* event) {
  add_history();
  QMenu* menu = createStandardContextMenu(event->pos());
  menu->setAttribute(Qt::WA_DeleteOnClose);
  const auto set_up = [&](const char* name, bool is_possible, bool (VoiceLineEdit::*operation)()) {
    auto* action = menu->findChild<QAction*>(name);
    if (!action) return;  // nothing can be edited
    action->setEnabled(is_possible);
    connect(action, &QAction::triggered, this, operation);
  };
  set_up("edit-undo", history_.can_undo(), &VoiceLineEdit::undo);
  set_up("edit-redo", history_.can_redo(), &VoiceLineEdit::redo);
  menu->popup(event->globalPos());
}
