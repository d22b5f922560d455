#include "shell/text_dialogs.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QPushButton>
#include <QTextEdit>
#include <QVBoxLayout>

TextDialog::TextDialog(const QString& title, const QString& accept_word, QWidget* parent)
    : QDialog(parent), text_edit_(new QTextEdit), buttons_(new QDialogButtonBox) {
  setWindowTitle(title);
  text_edit_->setAcceptRichText(false);  // what is pasted could bring dark letters
  buttons_->addButton(accept_word, QDialogButtonBox::AcceptRole);
  connect(buttons_, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons_, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(16, 16, 16, 16);
  layout->setSpacing(10);
  layout->addWidget(text_edit_);
  layout->addWidget(buttons_);
}

QString TextDialog::get_text() const { return text_edit_->toPlainText(); }

EditTextDialog::EditTextDialog(const QString& initial_text, QWidget* parent)
    : TextDialog("Edit Text", "确认", parent) {
  text_edit_->setText(initial_text);
  const QPushButton* copy = buttons_->addButton("复制文本", QDialogButtonBox::ResetRole);
  connect(copy, &QPushButton::clicked, this, &EditTextDialog::copy_text);
  setGeometry(100, 100, 400, 300);
}

void EditTextDialog::copy_text() const { QGuiApplication::clipboard()->setText(get_text()); }

void ask_for_edited_text(const QString& initial_text,
                         const std::function<void(const std::optional<QString>&)>& answer,
                         QWidget* parent) {
  auto* dialog = new EditTextDialog(initial_text, parent);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QDialog::finished, dialog, [dialog, answer](int result) {
    answer(result == QDialog::Accepted ? std::optional(dialog->get_text()) : std::nullopt);
  });
  dialog->open();
}

NewPromptDialog::NewPromptDialog(QWidget* parent)
    : TextDialog("Please Input New Prompt:", "确定", parent) {
  buttons_->addButton("取消", QDialogButtonBox::RejectRole);
}
