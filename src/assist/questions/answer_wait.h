#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

#include "base/ui_text.h"

class AnswerSource;
class QLabel;

// A strip that is there while an answer is awaited: whose, since when, and a button to give up.
class AnswerWait : public QWidget {
  Q_OBJECT
 public:
  AnswerWait(AnswerSource& source, Language language);

 protected:
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void follow_source();
  void show_progress();

  AnswerSource& source_;
  const Language language_;
  QLabel* const label_;
  QElapsedTimer asked_;
  QTimer movement_;  // only while it can be seen
};
