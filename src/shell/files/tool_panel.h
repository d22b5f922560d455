#pragma once

#include <QFileSystemWatcher>
#include <QPointer>
#include <QScrollArea>
#include <QTimer>

#include "base/ui_text.h"

class QGridLayout;
class QPushButton;

// Buttons in columns.
class ButtonGridPanel : public QWidget {
  Q_OBJECT
 public:
  ButtonGridPanel();

  QGridLayout* const grid_layout;

  QPushButton* addButton(const QString& text, int row, int column);
};

// The user's tools above the folders: web pages, videos, then a button for each Python file of a
// folder. Most of the pane is left to the folders.
class ToolPanel : public QScrollArea {
  Q_OBJECT
 public:
  ToolPanel(const QString& scraper_folder, Language language);

  // Looks for files that have come or gone. On most disks that happens by itself.
  void renew();

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 signals:
  void chrome_wanted();
  void chromium_wanted();
  void video_wanted();
  void web_highlight_wanted();
  void tool_chosen(const QString& path);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void show_tools(const QStringList& paths);
  QPushButton* add_button(const QString& text);
  void place_buttons();
  void fit_into_pane();

  const QString scraper_folder_;
  ButtonGridPanel* const button_grid_ = new ButtonGridPanel;
  QList<QPushButton*> buttons_;
  QStringList paths_;  // of the last buttons
  bool has_looked_ = false;
  QPointer<QPushButton> newest_button_;  // of a tool that has come since the start
  QFileSystemWatcher watcher_;
  QTimer renew_timer_;
  int row_count_ = 1;
};
