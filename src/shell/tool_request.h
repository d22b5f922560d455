#pragma once

#include <QWidget>

#include "base/ui_text.h"

class QLineEdit;
class QPushButton;

// The line above the user's tools in which he asks for a new one.
class ToolRequest : public QWidget {
  Q_OBJECT
 public:
  explicit ToolRequest(Language language);

  QLineEdit* const input_field;
  QPushButton* const create_button;

 signals:
  void tool_wanted(const QString& question);
};
