#pragma once

#include <QDialog>

#include "base/ui_text.h"

class QLineEdit;
class QSpinBox;

// Asks for a new keyword and its score.
class KeywordScoreDialog : public QDialog {
  Q_OBJECT
 public:
  KeywordScoreDialog(Language language, QWidget* parent);

  // The keyword is without white space around it; it may be empty.
  std::pair<QString, int> get_values() const;

 private:
  QLineEdit* const keyword_input_;
  QSpinBox* const score_input_;
};
