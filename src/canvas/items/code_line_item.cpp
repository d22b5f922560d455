#include "canvas/items/code_line_item.h"

#include <QGraphicsSceneMouseEvent>
#include <QTextDocument>
#include <cmath>

#include "base/python_text.h"
#include "base/python_value.h"
#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/long_line_layout.h"
#include "canvas/scene_view.h"

namespace {

template <typename Item>
QString list_text(const QList<Item>& list) {
  return PythonValue::list({list.begin(), list.end()}).repr();
}

}  // namespace

CanvasCodeLineItem::CanvasCodeLineItem(const QString& text, const QColor& the_fix_color)
    : CanvasItem(Code), fix_color(the_fix_color), highlight_color(same_word_color) {
  setFlags(ItemIsFocusable);
  setAcceptDrops(false);  // they could bring in a second line
  setTextInteractionFlags(Qt::TextEditorInteraction);
  setFont(code_font());
  setDefaultTextColor(fix_color.isValid() ? fix_color : QColor(code_color(CodeKind::Plain)));
  document()->setUndoRedoEnabled(false);  // the canvas undoes
  static const QTextOption left_to_right = [] {
    QTextOption option;
    option.setTextDirection(Qt::LeftToRight);
    return option;
  }();
  document()->setDefaultTextOption(left_to_right);
  // Colours that came after the toolkit's layout would cost a second one.
  connect(document(), &QTextDocument::contentsChange, this, [this] {
    if (document()->characterCount() > LongText::least_size && !LongLineLayout::of(*this))
      LongLineLayout::take_over(*this);
    colour_tokens();
  });
  // Without setPlainText(), which would clear the empty document first and lay it out again.
  QTextCursor(document()).insertText(as_one_paragraph(text));
  setTextCursor(QTextCursor(document()));
}

QRectF CanvasCodeLineItem::boundingRect() const {
  return QGraphicsTextItem::boundingRect().adjusted(left_and_right_backspace, up_backspace, -3, 0);
}

int CanvasCodeLineItem::w() const {
  return document()->isEmpty() ? 0 : int(std::nearbyint(boundingRect().width() + 0.5));
}

int CanvasCodeLineItem::h() const { return int(std::nearbyint(boundingRect().height())); }

ItemProperties CanvasCodeLineItem::output_property() {
  ItemProperties properties{{"x", float_text(scenePos().x() + left_and_right_backspace)},
                            {"y", float_text(scenePos().y())},
                            {"width", QString::number(w())},
                            {"height", QString::number(h())},
                            {"text", toPlainText()},
                            {"rectcategory", "rect level: " + list_text(rectcategory())}};
  const CanvasScene* scene = canvas_scene();
  const LinePtr line = line_belongto.lock();
  if (!scene || scene->kind() == CanvasKind::AiArea || !line) return properties;
  if (const int number = line->codelineno_with_comment(); number > 0)
    properties.emplaceBack("lineno", "lineno: " + QString::number(number));
  const LineRecord* record = find_record(*line_in_file(line));
  if (record && !record->tip_info.isEmpty())
    properties.emplaceBack("tip_info", "Tip: " + list_text(record->tip_info));
  if (record && !record->err_info.isEmpty())
    properties.emplaceBack("err_info", "err_info: " + list_text(record->err_info));
  return properties;
}

void CanvasCodeLineItem::record_views_pos() {
  const CanvasScene* scene = canvas_scene() ? canvas_scene() : scene_store.data();
  if (!scene) return;
  for (QGraphicsView* view : scene->views()) {
    if (auto* scene_view = qobject_cast<SceneView*>(view)) scene_view->record_view_pos();
  }
}

void CanvasCodeLineItem::release() {
  if (scene()) scene()->removeItem(this);
  deleteLater();
}

void CanvasCodeLineItem::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) {
  if (!(flags() & ItemIsFocusable)) return event->ignore();
  QGraphicsTextItem::mouseDoubleClickEvent(event);  // selects a word
  setTextInteractionFlags(Qt::TextEditorInteraction);
  QTextCursor cursor = textCursor();
  cursor.select(QTextCursor::Document);
  setTextCursor(cursor);
  event->accept();
}
