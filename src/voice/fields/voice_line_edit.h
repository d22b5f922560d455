#pragma once

#include <QTextEdit>
#include <QTimer>

#include "canvas/items/voice_edit_target.h"
#include "voice/fields/text_history.h"

class CanvasHost;

// A field for text that is dictated or typed, with a history of its own.
class VoiceLineEdit : public QTextEdit, public VoiceEditTarget {
  Q_OBJECT
 public:
  explicit VoiceLineEdit(CanvasHost& host, const QString& text = {});

  bool takes_words() const override { return isVisible() && !isReadOnly(); }
  void edit_by_voice(const std::function<void()>& edit) override;
  // Hides the toolkit's operation, which makes plain blanks of those that don't break.
  QString toPlainText() const;
  void insertPlainText(const QString& text) override { QTextEdit::insertPlainText(text); }
  void delete_cursor_left(int n = 1) override;
  void insert_picked(const QString& word) override;
  void replace_characters(int start, int length, const QString& text) override;
  void new_line() override;

  void set_cursor_position(std::optional<int> position, bool end = false) override;
  void move_cursor_left() override { moveCursor(QTextCursor::Left); }
  void move_cursor_right() override { moveCursor(QTextCursor::Right); }
  std::pair<QString, int> get_line_text_and_cursor_pos() const override;
  std::pair<QString, int> get_text_and_cursor_pos() const override;
  QRect cursor_rect_on_screen() const override;
  QWidget* shown_in() const override { return parentWidget() ? parentWidget() : window(); }
  void handle_key(QKeyEvent* key_event) override { event(key_event); }

  // One step is a spoken edit, or what was typed without a pause. False when there is none.
  bool undo();
  bool redo();
  bool can_redo() const { return history_.can_redo(); }
  // For text that comes while the user writes here: undo() shows it.
  void add_step_back(const QString& text);

 protected:
  void focusInEvent(QFocusEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

 private:
  void offer_words();
  void add_history();
  void show_snapshot(const TextHistory::Snapshot& snapshot);

  CanvasHost& host_;
  TextHistory history_;
  QTimer typing_pause_;  // that ends a step
  QTimer offer_pause_;
  bool in_edit_ = false;
};
