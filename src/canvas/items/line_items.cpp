#include "canvas/items/line_items.h"

#include "canvas/canvas_scene.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_pictures.h"
#include "canvas/items/line_places.h"
#include "canvas/scene_view.h"

namespace {

constexpr int most_items = 12;
constexpr int items_kept = 6;

CanvasCodeLineItem* make_code_item(const CodeLine& line) {
  const QString text = line.text_find().toString();
  if (line.codelineno_with_comment() != 0) return new CanvasCodeLineItem(text);
  // The name of the file, which is no code and can't be edited.
  auto* item = new CanvasCodeLineItem(text, QColor(strong_text_color));
  item->setTextInteractionFlags(Qt::NoTextInteraction);
  item->setFlag(QGraphicsItem::ItemIsFocusable, false);
  return item;
}

bool has_own_size(const CanvasItemPtr& item) {
  return item->item_type == CanvasItem::Picture ||
         static_cast<const CanvasCodeLineItem&>(*item).font() != code_font();
}

}  // namespace

LineRecord& record_of(CodeLine& line) {
  if (!line.extras) line.extras = std::make_unique<LineRecord>();
  return static_cast<LineRecord&>(*line.extras);
}

const LineRecord* find_record(const CodeLine& line) {
  return static_cast<const LineRecord*>(line.extras.get());
}

LineItems::LineItems(CanvasScene& scene) : scene_(scene) {
  trim_timer_.setSingleShot(true);
  connect(&trim_timer_, &QTimer::timeout, this, &LineItems::trim);
}

bool LineItems::has_items(const CodeLine& line) {
  const LineRecord* record = find_record(line);
  return record && !record->items.empty();
}

bool LineItems::shows_text(const CodeLine& line) {
  if (!has_items(line) || !is_fence(line.talk_line())) return has_items(line);
  const auto& item = static_cast<const CanvasCodeLineItem&>(*find_record(line)->items[0]);
  return item.canvas_scene() && item.canvas_scene()->is_in_use(item);
}

QList<LinePtr> LineItems::lines_with_items(const QList<ColumnPtr>& columns) const {
  QList<LinePtr> lines;
  for (const std::weak_ptr<CodeLine>& made : made_) {
    const LinePtr line = made.lock();
    if (line && columns.contains(line->upitem())) lines += line;
  }
  return lines;
}

QList<CanvasItem*> LineItems::items_of(const LinePtr& line) {
  if (!line) return {};
  if (!has_items(*line)) {
    std::vector<CanvasItemPtr> items;
    items.emplace_back(make_code_item(*line));
    set_items(line, std::move(items));
  }
  QList<CanvasItem*> items;
  for (const CanvasItemPtr& item : find_record(*line)->items) items += item.get();
  return items;
}

CanvasCodeLineItem* LineItems::first_code_item(const LinePtr& line) {
  for (CanvasItem* item : items_of(line)) {
    if (item->item_type == CanvasItem::Code) return static_cast<CanvasCodeLineItem*>(item);
  }
  return nullptr;
}

std::pair<CanvasCodeLineItem*, int> LineItems::code_item_at(const LinePtr& line, int index) {
  std::pair<CanvasCodeLineItem*, int> place;
  int start = 0;
  for (CanvasItem* item : items_of(line)) {
    const int end = start + int(item->toPlainText().size());
    if (item->item_type == CanvasItem::Code) {
      if (place.first && index >= 0 && index < start) break;  // it was in a picture
      const int wanted = index < 0 ? end : std::clamp(index, start, end);
      place = {static_cast<CanvasCodeLineItem*>(item), wanted - start};
      if (index >= 0 && index <= end) break;
    }
    start = end;
  }
  return place;
}

void LineItems::set_color(const LinePtr& line, const QColor& color) {
  for (CanvasItem* item : items_of(line)) {
    if (item->item_type == CanvasItem::Code)
      static_cast<CanvasCodeLineItem&>(*item).set_color(color);
  }
}

void LineItems::set_items(const LinePtr& line, std::vector<CanvasItemPtr> items) {
  LineRecord& record = record_of(*line);
  record.items = std::move(items);
  for (const CanvasItemPtr& item : record.items) item->line_belongto = line;
  show(line);
}

std::optional<QSize> LineItems::size_with_pictures(const CodeLine& line) {
  const LineRecord* record = find_record(line);
  if (!record || std::ranges::none_of(record->items, has_own_size)) return {};
  QSize size;
  for (const CanvasItemPtr& item : record->items)
    size = {size.width() + item->w(), std::max(size.height(), item->h())};
  return size;
}

void LineItems::update_items_for_line_when_change(const LinePtr& line, const QString& text) {
  if (!has_items(*line)) return;
  std::vector<CanvasItemPtr>& items = record_of(*line).items;
  if (size_with_pictures(*line)) {
    set_items(line, items_for_text(text, std::move(items)));
  } else if (items[0]->toPlainText() != text) {
    static_cast<CanvasCodeLineItem&>(*items[0]).setPlainText(text);
  }
}

void LineItems::show(const LinePtr& line) {
  set_token_colors(*line);
  place(line);
  repaint(line);
  made_.removeIf([&line](const auto& made) { return made.expired() || made.lock() == line; });
  made_ += line;
  if (made_.size() > most_items) trim_timer_.start(0);
}

void LineItems::take_off(CodeLine& line) {
  for (const CanvasItemPtr& item : record_of(line).items) {
    if (item->graphics().scene() == &scene_) scene_.removeItem(&item->graphics());
  }
}

void LineItems::take_off() {
  for (const std::weak_ptr<CodeLine>& made : std::as_const(made_)) {
    if (const LinePtr line = made.lock()) take_off(*line);
  }
}

void LineItems::place(const LinePtr& line) {
  if (!is_on_canvas(line)) return take_off(*line);
  double x = line->left();
  for (const CanvasItemPtr& item : record_of(*line).items) {
    if (item->graphics().scene() != &scene_) scene_.addItem(&item->graphics());
    const double margin = item->x_with_offset() - item->graphics().x();
    const double drop = item->item_type == CanvasItem::Picture ? text_drop : 0;
    const QPointF corner(x - margin, line->top() + drop);
    if (item->effect.movestart) {  // it is on its way there
      item->effect.targetx = corner.x();
      item->effect.targety = corner.y();
    } else {
      item->setPos(corner);
    }
    x = int(x + item->w());
  }
}

void LineItems::place() {
  for (const std::weak_ptr<CodeLine>& made : std::as_const(made_)) {
    if (const LinePtr line = made.lock()) place(line);
  }
}

// What the painter draws, or has drawn, while the line has no items.
void LineItems::repaint(const LinePtr& line) {
  if (!is_on_canvas(line)) return;
  constexpr double beside = 5;  // the ground of a header, which can reach out of a full column
  scene_.update(row_of(*line).adjusted(0, 0, beside, 0));
  for (QGraphicsView* view : scene_.views())
    if (auto* scene_view = qobject_cast<SceneView*>(view)) scene_view->seen_rows().forget(*line);
}

// Beside pictures each piece of code has colours as if the line began with it.
void LineItems::set_token_colors(CodeLine& line) {
  for (const CanvasItemPtr& item : record_of(line).items) {
    if (item->item_type != CanvasItem::Code) continue;
    auto& code = static_cast<CanvasCodeLineItem&>(*item);
    code.set_lexer_state(line.lexer_state());
    if (line.talk_line() == TalkLine::None) continue;
    const bool has_tokens = line.talk_line() == TalkLine::Code;
    code.set_color(has_tokens ? QColor() : QColor(talk_color(line.talk_line())));
  }
}

void LineItems::follow(const DocumentChange& change) {
  QList<LinePtr> lines = change.added + change.changed;
  for (const HousePtr& house : change.opened) lines += house->name_line();
  lines.removeIf([](const LinePtr& line) { return !has_items(*line); });
  for (const LinePtr& line : std::as_const(lines)) {
    update_items_for_line_when_change(line, line->text_find().toString());
    show(line);
  }
  for (const std::weak_ptr<CodeLine>& made : std::as_const(made_)) {
    if (const LinePtr line = made.lock()) set_token_colors(*line);
  }
}

void LineItems::follow_typing(const QList<LinePtr>& changed) {
  for (const LinePtr& line : changed) {
    if (has_items(*line)) {
      update_items_for_line_when_change(line, line->text_find().toString());
      set_token_colors(*line);
      place(line);
    }
    repaint(line);  // behind an item, too: the ground of a header is as wide as its text
  }
}

// An item whose loss somebody would notice.
bool LineItems::is_needed(const CodeLine& line) const {
  if (size_with_pictures(line)) return true;
  const auto& item = static_cast<const CanvasCodeLineItem&>(*find_record(line)->items[0]);
  return &item == scene_.focusItem() || item.effect.playing || item.original_opacity != 1 ||
         item.scale() != 1 || (item.fix_color.isValid() && line.talk_line() == TalkLine::None) ||
         scene_.is_in_use(item);
}

void LineItems::trim() {
  qsizetype too_many = made_.size() - items_kept;
  made_.removeIf([&](const std::weak_ptr<CodeLine>& made) {
    const LinePtr line = made.lock();
    if (!line || !has_items(*line)) return true;
    if (too_many <= 0 || is_needed(*line)) return false;
    --too_many;
    record_of(*line).items.clear();
    repaint(line);
    return true;
  });
}
