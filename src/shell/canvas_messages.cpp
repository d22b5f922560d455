#include "shell/canvas_messages.h"

#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>

void CanvasMessages::message_box(const UiText& text) {
  auto* box = new QMessageBox(QMessageBox::Information, window_->windowTitle(),
                              text.in(state.language), QMessageBox::Ok, window_);
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->open();
}

void CanvasMessages::show_message(QWidget* over, const UiText& text, int duration) {
  auto* toast = new QLabel(text.in(state.language), over);
  toast->setTextFormat(Qt::PlainText);
  toast->setMargin(10);
  toast->setAutoFillBackground(true);
  toast->setBackgroundRole(QPalette::ToolTipBase);
  toast->adjustSize();
  toast->move((over->width() - toast->width()) / 2, over->height() / 3);
  toast->show();
  QTimer::singleShot(duration, toast, &QObject::deleteLater);
}

void CanvasMessages::ask(const UiText& question, const UiText& yes, const UiText& no,
                         const std::function<void(bool)>& answer) {
  auto* box = new QMessageBox(QMessageBox::Question, window_->windowTitle(),
                              question.in(state.language), QMessageBox::NoButton, window_);
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  const QPushButton* yes_button = box->addButton(yes.in(state.language), QMessageBox::AcceptRole);
  // For whoever is just typing when the box opens.
  box->setDefaultButton(box->addButton(no.in(state.language), QMessageBox::RejectRole));
  QObject::connect(box, &QMessageBox::finished, box,
                   [=] { answer(box->clickedButton() == yes_button); });
  box->open();
}
