#pragma once

#include <QTextBrowser>
#include <QTimer>
#include <functional>

#include "base/printed_text.h"
#include "base/ui_text.h"
#include "canvas/drawing/canvas_colors.h"

struct ConsoleLink;

// Shows what programs print, as plain text in which only the names of files are links. It takes any
// amount without holding up the window: what comes faster than it can be shown is skipped but for
// its end, and old lines go.
class ConsoleText : public QTextBrowser {
  Q_OBJECT
 public:
  explicit ConsoleText(Language language);

  // For the end; it comes up a moment later.
  void write(const QString& text);
  void write(const PrintedText& text);
  // What the program itself has to say, on lines of its own.
  void write_note(const QString& text, bool is_failure = false) {
    write_lines(text, is_failure ? danger_color : muted_text_color);
  }
  void write_lines(const QString& text, QRgb color);
  void clear_content();
  void show_end();

 protected:
  // An input method would write into the text, although no key can.
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
    return query == Qt::ImEnabled ? QVariant(false) : QTextBrowser::inputMethodQuery(query);
  }
  void resizeEvent(QResizeEvent* event) override;

 private:
  struct Piece {
    QString text;
    std::optional<QRgb> note_color = {};  // a note has one
    qsizetype skipped_lines = 0;          // before the text
  };

  void follow_end();
  void show_waiting();
  void keep_selection(const std::function<void()>& write_at_end);
  void show_next_piece();
  QString take_update(Piece& piece);
  void add_note(const QString& text, QRgb color);
  void add_output(const QString& text);
  void add_links(int number, int end);
  void link_paths();
  void drop_old_lines();
  void finish_layout() const;

  const Language language_;
  QList<Piece> waiting_;
  QTimer timer_;
  int last_end_ = 0;  // of the scroll bar
  QList<QTextCursor> possible_paths_;
  bool is_looking_for_paths_ = false;
};
