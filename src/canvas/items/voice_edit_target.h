#pragma once

#include <QPointer>
#include <QRect>
#include <QString>
#include <functional>
#include <optional>
#include <utility>

class QKeyEvent;
class QWidget;

// What spoken edits work on: a line of code or an input for text.
class VoiceEditTarget {
 public:
  virtual ~VoiceEditTarget() = default;

  // False while the user is elsewhere: a line of code takes words only in edit, the search line
  // only in sight.
  virtual bool takes_words() const = 0;
  // Makes one step of what `edit` does with the operations below, for undo and for whoever follows
  // the text. Nobody's focus changes.
  virtual void edit_by_voice(const std::function<void()>& edit) = 0;

  // Text. With all changes but the first, the cursor stays behind the same characters. The n-th
  // place of a word is counted from the cursor; it may be a part of another word. False when the
  // word does not stand there so often.
  virtual void insertPlainText(const QString& text) = 0;  // in the place of what is selected
  virtual void delete_cursor_left(int n = 1) = 0;         // a negative count deletes to the right
  virtual void replace_characters(int start, int length, const QString& text) = 0;
  virtual bool delete_nth_abs_before_cursor(int n, const QString& del_word);
  virtual bool instead_nth_abs_before_cursor(int n, const QString& del_word,
                                             const QString& instead_word);
  virtual void insert_text_before_first_non_space_in_line(const QString& text_to_insert);
  // A word that was offered. The cursor goes into the gap of a statement, as in "if :".
  virtual void insert_picked(const QString& word);

  // "New line": with the indentation that the code asks for. Nothing where there is only one line.
  // It makes a step by itself, without edit_by_voice().
  virtual void new_line() {}

  // Cursor. Without a position, to the end when `end` is true.
  virtual void set_cursor_position(std::optional<int> position, bool end = false) = 0;
  virtual void move_cursor_left() = 0;
  virtual void move_cursor_right() = 0;
  // The text of the line with the cursor, and its place in it: where text would go in, which is at
  // the beginning of what is selected.
  virtual std::pair<QString, int> get_line_text_and_cursor_pos() const = 0;
  // The same for the whole text, where that can have several lines.
  virtual std::pair<QString, int> get_text_and_cursor_pos() const {
    return get_line_text_and_cursor_pos();
  }

  // Whether code is written at the cursor, and no comment or text.
  virtual bool is_in_code() const { return true; }

  // On the screen: the text cursor, as high as its line, and the widget within which words can be
  // offered for it.
  virtual QRect cursor_rect_on_screen() const = 0;
  virtual QWidget* shown_in() const = 0;

  // A key that was typed elsewhere.
  virtual void handle_key(QKeyEvent* event) = 0;
};

// To a target that can go at any time. Each of them is a QObject.
class VoiceEditTargetPointer {
 public:
  VoiceEditTargetPointer(VoiceEditTarget* target = nullptr)
      : object_(dynamic_cast<QObject*>(target)) {}
  operator VoiceEditTarget*() const { return dynamic_cast<VoiceEditTarget*>(object_.data()); }
  VoiceEditTarget* operator->() const { return *this; }

 private:
  QPointer<QObject> object_;
};
