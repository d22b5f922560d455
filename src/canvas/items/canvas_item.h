#pragma once

#include <QGraphicsItem>
#include <QPointer>

#include "canvas/document/canvas_boxes.h"
#include "canvas/items/item_effects.h"

class CanvasScene;

// What the user can learn about an item, in the order in which it is shown.
using ItemProperties = QList<std::pair<QString, QString>>;

// The common face of what can stand in a line: code, a picture, a moving picture. The toolkit's
// setPos(), moveBy() and toPlainText() are not virtual, so canvas items are moved and read through
// this class only.
class CanvasItem {
 public:
  enum Type { Picture = 1, Code = 2 };

  virtual ~CanvasItem();

  const Type item_type;
  virtual QGraphicsItem& graphics() = 0;
  const QGraphicsItem& graphics() const { return const_cast<CanvasItem*>(this)->graphics(); }
  // The canvas that shows it, none elsewhere.
  CanvasScene* canvas_scene() const;

  // Whole pixels, as the layout counts them.
  virtual int w() const = 0;
  virtual int h() const = 0;
  // Where it seems to begin: code keeps a margin.
  virtual double x_with_offset() const { return graphics().x(); }
  int right() const { return int(x_with_offset() + w()); }
  int bottom() const { return int(graphics().y() + h()); }
  QRect Rect() const;
  bool contains_point(const QPointF& point) const;
  bool intersects(const QRectF& rect) const;

  void setPos(const QPointF& place);
  void setPos(double x, double y) { setPos({x, y}); }
  void moveBy(double dx, double dy);
  QPointer<CanvasScene> scene_store;  // that showed the item when it was placed last

  // The text that it stands for in its line.
  virtual QString toPlainText() const = 0;

  // The line that holds it, also while both are off the canvas.
  std::weak_ptr<CodeLine> line_belongto;
  // The text of a line, by default its own, and where this item begins in it.
  std::pair<QString, int> get_pos_of_self(LinePtr line = nullptr) const;
  // Its line's address and its place in the line; empty without a line.
  QList<int> rectcategory() const;

  virtual ItemProperties output_property() = 0;

  virtual void highlight_itself(const QColor& color = {}) = 0;
  virtual void dis_high_light_itself() = 0;

  ItemEffect effect;
  double original_opacity = 1;  // chosen by the user
  // Across only, moved as folding and unfolding want it.
  void setScaleX(double scale);
  double scaleX() const { return graphics().transform().m11(); }
  double skewX() const { return graphics().transform().m13(); }
  // By the effect's angle, about the middle of the upper edge.
  void rotateAroundcenter();

  // Ends its life, also from within one of its own events.
  virtual void release() = 0;

 protected:
  explicit CanvasItem(Type type);
  Q_DISABLE_COPY_MOVE(CanvasItem)
};

struct ReleaseItem {
  void operator()(CanvasItem* item) const { item->release(); }
};
using CanvasItemPtr = std::unique_ptr<CanvasItem, ReleaseItem>;
