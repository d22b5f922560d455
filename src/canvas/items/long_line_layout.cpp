#include "canvas/items/long_line_layout.h"

#include <QPainter>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "canvas/drawing/code_metrics.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/code_line_item.h"

namespace {

constexpr double margin = CanvasCodeLineItem::left_and_right_backspace;

// What the painter's device can show.
QRectF sight_of(const QPainter& painter) {
  const QRectF device(0, 0, painter.device()->width(), painter.device()->height());
  return painter.worldTransform().inverted().mapRect(device);
}

}  // namespace

LongLineLayout::LongLineLayout(CanvasCodeLineItem& item)
    : QAbstractTextDocumentLayout(item.document()), item_(item) {}

void LongLineLayout::take_over(CanvasCodeLineItem& item) {
  item.document()->setDocumentLayout(new LongLineLayout(item));
  // Without lines in the block the toolkit knows no height, and repaints only a part of the cursor.
  for (QObject* child : item.children()) {
    if (child->inherits("QWidgetTextControl"))
      connect(child, SIGNAL(updateRequest(QRectF)), &item, SLOT(repaint()));
  }
}

const LongLineLayout* LongLineLayout::of(const CanvasCodeLineItem& item) {
  return dynamic_cast<const LongLineLayout*>(item.document()->documentLayout());
}

void LongLineLayout::draw(QPainter* painter, const PaintContext& context) {
  // What an input method is composing stands in the layout of the block only.
  const QTextLayout& composing = *document()->firstBlock().layout();
  const int composed_start = composing.preeditAreaPosition();
  const int composed = int(composing.preeditAreaText().size());
  const QString shown =
      composed ? QString(text_).insert(composed_start, composing.preeditAreaText()) : text_;
  const LongText places = composed ? LongText(shown) : places_;
  const auto box = [&](int start, int end) {
    const double left = places.x_of(start);
    return QRectF(margin + left, margin, places.x_of(end) - left, size_.height() - 2 * margin);
  };
  const auto shown_index = [&](int index) {
    return composed && index > composed_start ? index + composed : index;
  };

  for (auto part = document()->firstBlock().begin(); !part.atEnd(); ++part) {
    const QTextFragment fragment = part.fragment();
    const QBrush ground = fragment.charFormat().background();
    if (ground.style() == Qt::NoBrush) continue;
    const int start = fragment.position();
    painter->fillRect(
        box(shown_index(start), shown_index(start + fragment.length())).toAlignedRect(), ground);
  }
  CodePainter code(*painter, sight_of(*painter));
  const QPointF corner(margin, 0);
  if (item_.fix_color.isValid())
    code.add_text(corner, shown, item_.fix_color.rgb());
  else
    code.add_code(corner, shown, item_.lexer_state());
  code.draw();

  for (const Selection& selection : context.selections) {
    const QRectF marked = box(selection.cursor.selectionStart(), selection.cursor.selectionEnd());
    painter->save();
    painter->setClipRect(marked, Qt::IntersectClip);
    painter->fillRect(marked, selection.format.background());
    code.add_text(corner, shown, selection.format.foreground().color().rgb());
    code.draw();
    painter->restore();
  }
  painter->setPen(item_.defaultTextColor());
  if (composed) {
    const QRectF word = box(composed_start, composed_start + composed);
    painter->drawLine(word.bottomLeft(), word.bottomRight());
  }
  // While something is composed, the place in it comes as a negative number.
  const int cursor = context.cursorPosition < -1 ? composed_start - (context.cursorPosition + 2)
                                                 : shown_index(context.cursorPosition);
  if (cursor >= 0)
    lay_out({}, CodeFont::Code)->drawCursor(painter, {margin + places.x_of(cursor), margin}, 0);
}

int LongLineLayout::hitTest(const QPointF& point, Qt::HitTestAccuracy) const {
  return int(places_.index_at(point.x() - margin));
}

// The toolkit takes the corner of a block without lines for the place of the text cursor.
QRectF LongLineLayout::blockBoundingRect(const QTextBlock&) const {
  const double x = margin + places_.x_of(item_.textCursor().position());
  return {x, margin, size_.width(), size_.height()};
}

void LongLineLayout::documentChanged(int, int, int) {
  text_ = text_of_paragraph(document()->toRawText());
  places_ = LongText(text_);
  const QSize size = CodeMetrics::of().size(text_);
  size_ = QSizeF(size.width() + 6.5, size.height() + margin);  // the item takes off as much
  emit documentSizeChanged(size_);
  emit update();
}
