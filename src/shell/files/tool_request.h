#pragma once

#include <QPointer>
#include <QWidget>

#include "base/ui_text.h"

class QLineEdit;
class QListWidget;
class QPushButton;

// Whether it says what is wanted: an ordinary answer or a program that reads web pages.
bool is_tool_request(const QString& question);

// The line above the user's tools in which he asks for a new one. It offers the words with which
// such a text has to begin while it is empty, and when they are missing.
class ToolRequest : public QWidget {
  Q_OBJECT
 public:
  explicit ToolRequest(Language language);

  QLineEdit* const input_field;
  QPushButton* const create_button;

 signals:
  void tool_wanted(const QString& question);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void send();
  bool is_offering() const;
  void offer_beginnings();
  void show_beginnings();
  void put_away_beginnings();
  bool take_key(int key);
  void put_in_beginning();
  void make_beginnings();

  const Language language_;
  QPointer<QListWidget> beginnings_;  // belongs to the window, over which it lies
};
