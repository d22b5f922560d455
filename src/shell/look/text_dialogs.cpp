#include "shell/look/text_dialogs.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QPushButton>
#include <QTextEdit>
#include <QVBoxLayout>

#include "canvas/widgets/dialog_parts.h"

TextDialog::TextDialog(const UiText& title, const UiText& accept_word, Language language,
                       QWidget* parent)
    : QDialog(parent),
      text_edit_(new QTextEdit),
      buttons_(make_dialog_buttons(*this, accept_word.in(language))) {
  setWindowTitle(title.in(language));
  text_edit_->setAcceptRichText(false);  // what is pasted could bring dark letters
  accept_with_ctrl_return(*this, *buttons_->buttons().first());
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(text_edit_);
  layout->addWidget(buttons_);
}

QString TextDialog::get_text() const { return text_edit_->toPlainText(); }

EditTextDialog::EditTextDialog(const QString& initial_text, Language language, QWidget* parent)
    : TextDialog(ui_text("Edit Text", "编辑文本"), ui_text("OK", "确认"), language, parent) {
  text_edit_->setText(initial_text);
  const QPushButton* copy = buttons_->addButton(ui_text("Copy Text", "复制文本").in(language),
                                                QDialogButtonBox::ResetRole);
  connect(copy, &QPushButton::clicked, this, &EditTextDialog::copy_text);
  setGeometry(100, 100, 400, 300);
}

void EditTextDialog::copy_text() const { QGuiApplication::clipboard()->setText(get_text()); }

void ask_for_edited_text(const QString& initial_text, Language language,
                         const std::function<void(const std::optional<QString>&)>& answer,
                         QWidget* parent) {
  auto* dialog = new EditTextDialog(initial_text, language, parent);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QDialog::finished, dialog, [dialog, answer](int result) {
    answer(result == QDialog::Accepted ? std::optional(dialog->get_text()) : std::nullopt);
  });
  dialog->open();
}

NewPromptDialog::NewPromptDialog(Language language, QWidget* parent)
    : TextDialog(ui_text("Please Input New Prompt:", "请输入新的提示词："), ui_text("OK", "确定"),
                 language, parent) {
  text_edit_->setTabChangesFocus(true);
  keep_draft(*this, *text_edit_);
  buttons_->addButton(ui_text("Cancel", "取消").in(language), QDialogButtonBox::RejectRole);
}
