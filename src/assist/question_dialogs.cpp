#include "assist/question_dialogs.h"

#include <QDialog>

QDialog* ask_ai_dialog(QWidget* parent, Language, const QuestionFields&, const GivenText&) {
  return new QDialog(parent);
}
