#include "browser/dialog_parts.h"

#include <QLayout>

#include "base/python_text.h"

namespace {

QInputDialog* new_prompt(const UiText& title, const UiText& label, Language language,
                         QWidget* parent) {
  auto* prompt = new QInputDialog(parent);
  prompt->setAttribute(Qt::WA_DeleteOnClose);
  prompt->setWindowTitle(title.in(language));
  prompt->setLabelText(label.in(language));
  prompt->sizeHint();                                                  // makes the layout
  prompt->layout()->setSizeConstraint(QLayout::SetDefaultConstraint);  // or the width has no effect
  prompt->setMinimumWidth(330);
  return prompt;
}

}  // namespace

void show_message(QMessageBox::Icon icon, const UiText& title, const UiText& text,
                  Language language, QWidget* parent) {
  auto* box = new QMessageBox(icon, title.in(language), text.in(language), QMessageBox::Ok, parent);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->setTextFormat(Qt::PlainText);
  box->open();
}

void show_warning(const UiText& text, Language language, QWidget* parent) {
  show_message(QMessageBox::Warning, ui_text("Warning", "警告"), text, language, parent);
}

QInputDialog* ask_for_text(const UiText& title, const UiText& label, const QString& text,
                           Language language, QWidget* parent) {
  QInputDialog* prompt = new_prompt(title, label, language, parent);
  prompt->setTextValue(text);
  prompt->open();
  return prompt;
}

QInputDialog* ask_for_number(const UiText& title, const UiText& label, int number, int highest,
                             Language language, QWidget* parent) {
  QInputDialog* prompt = new_prompt(title, label, language, parent);
  prompt->setIntRange(0, highest);
  prompt->setIntValue(number);
  prompt->open();
  return prompt;
}

QString in_one_line(const QString& text) { return split_lines(text).join(' '); }
