#pragma once

#include <QAbstractTextDocumentLayout>

#include "canvas/drawing/long_text.h"

class CanvasCodeLineItem;

// Lays out the document of a very long line. The toolkit would shape all of it anew for each letter
// that is typed, and the colours of its tokens would be a million formats.
class LongLineLayout : public QAbstractTextDocumentLayout {
 public:
  // Takes the place of the layout that the item's document has.
  static void take_over(CanvasCodeLineItem& item);
  // None for an ordinary line.
  static const LongLineLayout* of(const CanvasCodeLineItem& item);

  // Of the document, which would put it together anew.
  const QString& text() const { return text_; }
  const LongText& places() const { return places_; }

  void draw(QPainter* painter, const PaintContext& context) override;
  int hitTest(const QPointF& point, Qt::HitTestAccuracy accuracy) const override;
  int pageCount() const override { return 1; }
  QSizeF documentSize() const override { return size_; }
  QRectF frameBoundingRect(QTextFrame*) const override { return {{}, size_}; }
  QRectF blockBoundingRect(const QTextBlock& block) const override;

 protected:
  void documentChanged(int from, int removed, int added) override;

 private:
  explicit LongLineLayout(CanvasCodeLineItem& item);

  const CanvasCodeLineItem& item_;
  QSizeF size_;
  QString text_;
  LongText places_{text_};
};
