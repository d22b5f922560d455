#include "shell/look/name_dialog.h"

#include <QLineEdit>

#include "base/paths.h"

void NameDialog::create_dialog_to_input(const Question& question, const Answer& answer) {
  auto* dialog = new QInputDialog(&window_);
  const Language language = settings_.language;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(ui_text("Name", "名称").in(language));
  dialog->setWindowModality(Qt::ApplicationModal);
  dialog->setLabelText(question.labeltext.in(language));
  dialog->setTextValue(question.default_file_name);
  dialog->setOkButtonText(question.accept_label.in(language));
  dialog->setCancelButtonText(question.cancel_label.in(language));
  // Who types at once replaces the name, but keeps what kind of file it is. Many type that, too.
  const auto [name, extension] = split_extension(question.default_file_name);
  connect(dialog, &QDialog::finished, this, [dialog, answer, extension = extension](int result) {
    QString text = dialog->textValue();
    if (!extension.isEmpty() && text.endsWith(extension + extension)) text.chop(extension.size());
    answer(result == QDialog::Accepted ? text : QString());
  });
  dialog->show();
  dialog->findChild<QLineEdit*>()->setSelection(0, int(name.size()));
  emit asked(dialog);
}
