#include "canvas/items/canvas_item.h"

#include "base/geometry.h"
#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"

CanvasItem::CanvasItem(Type type) : item_type(type) {
  QObject::connect(&effect.timer, &QTimer::timeout, &effect.timer, [this] { move_effect(*this); });
}

CanvasItem::~CanvasItem() = default;

CanvasScene* CanvasItem::canvas_scene() const {
  return qobject_cast<CanvasScene*>(graphics().scene());
}

QRect CanvasItem::Rect() const { return make_int_rect(x_with_offset(), graphics().y(), w(), h()); }

bool CanvasItem::contains_point(const QPointF& point) const {
  return Rect().contains(make_int_point(point.x(), point.y()));
}

bool CanvasItem::intersects(const QRectF& rect) const {
  return rect.intersects(QRectF(x_with_offset(), graphics().y(), w(), h()));
}

void CanvasItem::setPos(const QPointF& place) {
  graphics().setPos(place);
  scene_store = canvas_scene();
}

void CanvasItem::moveBy(double dx, double dy) { graphics().moveBy(dx, dy); }

std::pair<QString, int> CanvasItem::get_pos_of_self(LinePtr line) const {
  if (!line) line = line_belongto.lock();
  if (!line) return {};
  if (!LineItems::has_items(*line)) return {line->text_find().toString(), line->text_find().size()};
  // The items know of a typed letter before the document does.
  QString text;
  std::optional<int> start;
  for (const CanvasItemPtr& item : find_record(*line)->items) {
    if (item.get() == this) start = text.size();
    text += item->toPlainText();
  }
  return {text, start.value_or(text.size())};
}

QList<int> CanvasItem::rectcategory() const {
  const LinePtr line = line_belongto.lock();
  if (!line || !LineItems::has_items(*line)) return {};
  const std::vector<CanvasItemPtr>& items = find_record(*line)->items;
  const auto is_self = [this](const CanvasItemPtr& item) { return item.get() == this; };
  const auto self = std::find_if(items.begin(), items.end(), is_self);
  return ::rectcategory(*line) << int(self - items.begin());
}

void CanvasItem::setScaleX(double scale) {
  QTransform transform = graphics().transform();
  transform.setMatrix(scale, transform.m12(), transform.m13(), transform.m21(), transform.m22(),
                      transform.m23(), transform.m31(), transform.m32(), transform.m33());
  if (effect.move_effect_flag == ItemEffect::Fold)
    transform.translate((1 - effect.current_slip_scale) * w(), 0);
  if (effect.move_effect_flag == ItemEffect::Unfold)
    transform.translate(-effect.current_slip_scale * w(), 0);
  graphics().setTransform(transform);
}

void CanvasItem::rotateAroundcenter() {
  QTransform transform;
  transform.translate(w() / 2.0, 0);
  transform.rotate(effect.rotate_angle);
  transform.translate(-w() / 2.0, 0);
  graphics().setTransform(transform);
}
