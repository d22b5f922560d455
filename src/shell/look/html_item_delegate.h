#pragma once

#include <QStyledItemDelegate>

// Shows the texts of a list as HTML.
class HtmlItemDelegate : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& index) const override;
};
