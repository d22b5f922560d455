#pragma once

#include <QGraphicsTextItem>
#include <QTextCursor>

#include "analysis/python/code_colors.h"
#include "canvas/items/canvas_item.h"
#include "canvas/items/voice_edit_target.h"

// A line of the file stays one line, whatever is put into it.
QString with_line_ends_as_blanks(QString text);

// A line of code that can be edited. Its text is that of its document, and there is no other copy
// of it. All positions count from the start of the item.
class CanvasCodeLineItem : public QGraphicsTextItem, public CanvasItem, public VoiceEditTarget {
  Q_OBJECT
 public:
  // With `fix_color` the whole text has this colour, without it that of its tokens.
  explicit CanvasCodeLineItem(const QString& text, const QColor& fix_color = {});

  // Place and size
  static constexpr int left_and_right_backspace = 4;  // the margins of the document
  static constexpr int up_backspace = 4;
  using CanvasItem::graphics;
  using CanvasItem::moveBy;
  using CanvasItem::setPos;
  QGraphicsItem& graphics() override { return *this; }
  QRectF boundingRect() const override;
  int w() const override;
  int h() const override;
  double x_with_offset() const override { return x() + left_and_right_backspace; }
  QPoint Pos() const { return Rect().topLeft(); }

  // Where characters stand. The first two take them for equally wide.
  int get_char_position(double index) const;
  int get_index_from_position(double scene_x) const;
  // From the left edge of the text.
  double get_character_pos_x_left(int index) const;
  // In the scene, by default of the cursor.
  double get_cursor_pos_x(int cursorindex = -1) const;

  // Back to where a letter begins, from within an emoji.
  int letter_start(int index) const;

  // Text
  QString real_text() const;
  QString toPlainText() const override { return real_text(); }
  QString get_text_between_indexes(int start_index, int end_index) const;
  // The first `n` characters, by default those before the cursor.
  QString getTextBeforeCursor(int n = -1) const;
  // Highlights go with the old text.
  void setPlainText(const QString& text);
  // From outside: the scene notes that the line has changed.
  void set_text(const QString& text);
  // Up to `end_index`, or to the end when that is -1.
  void del_words(int first_index, int end_index);
  // The cursor stays where it is in the rest of the text.
  void replace_characters(int start, int length, const QString& text) override;
  void del_words0(int first_index, int end_index) { del_words(first_index, end_index); }

  // Changes before the cursor, which stays behind the same characters. The n-th place of a word is
  // counted from the cursor; it may be a part of another word.
  void delete_chars_before_cursor(int n);
  void delete_cursor_left(int n = 1) override { delete_chars_before_cursor(n); }
  void replace_chars_before_cursor(int n, const QString& new_char);
  bool delete_nth_abs_before_cursor(int n, const QString& del_word) override {
    return delete_nth_abs_before_cursor(n, del_word, false);
  }
  bool delete_nth_abs_before_cursor(int n, const QString& del_word, bool set_cursor_at_start);
  bool instead_nth_abs_before_cursor(int n, const QString& del_word,
                                     const QString& instead_word) override;
  void insert_text_before_first_non_space_in_line(const QString& text_to_insert) override;
  void new_line() override;

  // What an input method is composing at the text cursor. It is no part of the text yet.
  QString composed_text() const;

  // Cursor
  void set_cursor_position(std::optional<int> position, bool end = false) override;
  void move_cursor_left() override;
  void move_cursor_right() override;
  void moveCursorLeftSkippingSpaces();
  // -1 is the end of the text. Gives back the cursor and its index.
  std::pair<QTextCursor, int> put_cursor_at_index(int index);
  // At the end of the whole line, of which this is the last item.
  bool cursor_at_end() const;
  std::pair<QString, int> get_line_text_and_cursor_pos() const override;
  // The text of the whole line and the place of the cursor in it.
  std::pair<QString, int> get_code_and_cursor_row_and_col(const QTextCursor& cursor) const;

  // Colours
  QColor fix_color;      // none: that of its tokens
  void colour_tokens();  // after that has changed
  void set_color(const QColor& color);
  // How the lexer enters the line; it decides the colours.
  void set_lexer_state(LexerState state);
  LexerState lexer_state() const { return lexer_state_; }
  // Lengths and colours of the pieces that make up the text.
  QList<std::pair<int, QColor>> token_colors() const;
  QString generate_html_text() const;
  void set_html_text(const QString& text) { setPlainText(text); }  // which has its colours
  // With letters as wide as those of a common proportional font.
  void paint_color_text(QPainter& painter, double x_offset = 0, double y_offset = 0) const;

  // Highlights are the grounds of characters. Without a colour they get `highlight_color`.
  QColor highlight_color;
  void highlight_itself(const QColor& color = {}) override;
  void dis_high_light_itself() override;
  void highlight_characters_after_index(int index, const QColor& color = {});
  void remove_highlight_after_index(int index);
  void highlight_characters_before_index(int index, const QColor& color = {});
  void highlight_between_indices(int index1, int index2, const QColor& color = {});
  void highlight_next_character();  // and all behind it

  // Puts text in at the cursor and gives back the place behind it.
  int insert_text(const QString& text, bool show_completions = true);
  void insertPlainText(const QString& text) override;
  bool takes_words() const override;
  bool is_in_code() const override;
  void edit_by_voice(const std::function<void()>& edit) override;
  // After every change of the text by the user: the document and the canvas follow.
  void when_text_changed();

  // Makes this the line in edit, with the cursor at an index (-1 is the end) or as it is given.
  void enter_in_edit(const QTextCursor& cursor, int index = -1, const QString& insert_key = {});
  // Drops the selection, and the line takes no more typing.
  QTextCursor clear_cursor();
  void clear_selection();
  void focusout_moni();  // as if it had lost the focus
  void sim_mousepressevent();

  QRect cursor_rect_on_screen() const override;
  QWidget* shown_in() const override;

  ItemProperties output_property() override;
  // Has every view of the scene remember where it stands.
  void record_views_pos();
  void handle_key(QKeyEvent* event) override { keyPressEvent(event); }
  void release() override;

 protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;

 private slots:
  void repaint() { update(); }

 private:
  QTextCursor cursor_over(int start, int end) const;
  void keep_composed_text_at_cursor();
  bool replaces_marked_lines() const;  // what comes in now
  std::optional<QTextCursor> nth_word_before_cursor(int n, const QString& word) const;
  void replace(QTextCursor place, const QString& text);
  void clear_scene_searched_item_lines_at_press();
  void handle_typed_key(QKeyEvent* event);
  bool leads_out_of_item(const QKeyEvent& event) const;
  bool moves_in_long_line(const QKeyEvent& event);
  void edit_by_key(QKeyEvent* event);

  QList<CodeSpan> spans() const;
  void drawTextMethod(QPainter& painter) const;

  LexerState lexer_state_;
};
