#pragma once

#include <QLayout>
#include <memory>
#include <vector>

// Widgets side by side, in as few rows as the width allows. Those that can grow share what is left
// of their row; without any, the alignment tells where it stands.
class WrappingLayout : public QLayout {
 public:
  using QLayout::QLayout;

  void addItem(QLayoutItem* item) override { items_.emplace_back(item); }
  int count() const override { return int(items_.size()); }
  QLayoutItem* itemAt(int index) const override;
  QLayoutItem* takeAt(int index) override;

  QSize sizeHint() const override;  // all in one row
  QSize minimumSize() const override;
  Qt::Orientations expandingDirections() const override { return Qt::Horizontal; }
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override;
  void setGeometry(const QRect& rect) override;

 private:
  using Row = std::vector<QLayoutItem*>;

  std::vector<Row> rows(int width) const;
  int width_of(const Row& row) const;
  void place(const Row& row, QRect room) const;

  std::vector<std::unique_ptr<QLayoutItem>> items_;
};
