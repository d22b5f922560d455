#include "shell/look/html_item_delegate.h"

#include <QApplication>
#include <QPainter>
#include <QTextDocument>

void HtmlItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                             const QModelIndex& index) const {
  QStyleOptionViewItem item = option;
  initStyleOption(&item, index);
  QTextDocument document;
  document.setHtml(std::exchange(item.text, {}));
  const QStyle& style = item.widget ? *item.widget->style() : *QApplication::style();
  style.drawControl(QStyle::CE_ItemViewItem, &item, painter);
  const QRect place = style.subElementRect(QStyle::SE_ItemViewItemText, &item, item.widget);
  painter->save();
  painter->translate(place.topLeft());
  document.drawContents(painter, QRectF(0, 0, place.width(), place.height() + 3));
  painter->restore();
}
