#pragma once

#include <QScrollArea>

class QGridLayout;
class QPushButton;

// Buttons in columns, which are only as wide as they have to be.
class ButtonGridPanel : public QWidget {
  Q_OBJECT
 public:
  ButtonGridPanel();

  QGridLayout* const grid_layout;

  QPushButton* addButton(const QString& text, int row, int column);
};

// The user's tools: a button for each Python file of a folder. Without any it takes no room.
class ToolPanel : public QScrollArea {
  Q_OBJECT
 public:
  explicit ToolPanel(const QString& scraper_folder);

  // Looks for files that have come or gone.
  void renew();

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 signals:
  void tool_chosen(const QString& path);

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void show_tools(const QStringList& paths);

  const QString scraper_folder_;
  QStringList paths_;
};
