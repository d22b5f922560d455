#pragma once

#include "canvas/document/document_change.h"
#include "canvas/items/canvas_item.h"

class CanvasCodeLineItem;
class CanvasScene;

// What few lines have. Everything else about a line is in the document.
struct LineRecord : LineExtras {
  std::vector<CanvasItemPtr> items;  // from left to right
  QStringList tip_info;
  QStringList err_info;
};
// The record of a line, made if it has none, or what it has.
LineRecord& record_of(CodeLine& line);
const LineRecord* find_record(const CodeLine& line);

// Lines are painted from the document. An item is made when somebody asks for it, because each
// costs as much as a hundred painted lines; of those that nobody needs any more only the newest
// stay.
class LineItems : public QObject {
  Q_OBJECT
 public:
  explicit LineItems(CanvasScene& scene);

  // That got another text by a call. The document hears of it when the canvas settles.
  QList<QPointer<CanvasCodeLineItem>> changed_content_text_items;

  // At least one.
  QList<CanvasItem*> items_of(const LinePtr& line);
  CanvasCodeLineItem* first_code_item(const LinePtr& line);
  // The code in which a place of the line's text is, and the index there; -1 is the end.
  std::pair<CanvasCodeLineItem*, int> code_item_at(const LinePtr& line, int index);
  static bool has_items(const CodeLine& line);
  // Whether they are painted. A fence shows what it says only while it is in edit.
  static bool shows_text(const CodeLine& line);
  QList<LinePtr> lines_with_items(const QList<ColumnPtr>& columns) const;
  // Of a line with pictures or a font of its own; the text alone tells the size of all others.
  static std::optional<QSize> size_with_pictures(const CodeLine& line);

  // Of all code in a line; without one its tokens have theirs.
  void set_color(const LinePtr& line, const QColor& color);
  // The line shows these items from now on, in this order.
  void set_items(const LinePtr& line, std::vector<CanvasItemPtr> items);
  // Has the items of a line show `text`. Pictures whose names still stand in it stay.
  void update_items_for_line_when_change(const LinePtr& line, const QString& text);
  // Brings the items of changed lines up to date.
  void follow(const DocumentChange& change);
  // The same while somebody types in one of them, which shows its text already.
  void follow_typing(const QList<LinePtr>& changed);
  // Puts the items where the layout has put their lines. Those of lines that have left the canvas
  // wait with them.
  void place();
  // Takes all items off the scene; they stay with their lines.
  void take_off();

 private:
  void show(const LinePtr& line);
  void place(const LinePtr& line);
  void take_off(CodeLine& line);
  void repaint(const LinePtr& line);
  static void set_token_colors(CodeLine& line);
  bool is_needed(const CodeLine& line) const;
  void trim();

  CanvasScene& scene_;
  QList<std::weak_ptr<CodeLine>> made_;  // the oldest first
  QTimer trim_timer_;
};
