#include "browser/user_action_dialog.h"

#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

#include "base/printing.h"

namespace {

UiText explanation(const QString& message) {
  return ui_text(
             "<b>[!]</b> %1<br><br>"
             "[*] The script is paused. Please do this in the browser window.<br>"
             "[*] Then click 'Done', or wait until the script notices it.",
             "<b>[!]</b> %1<br><br>"
             "[*] 脚本已暂停，请在浏览器窗口中完成相应操作。<br>"
             "[*] 操作完成后，您可以点击'已操作成功'，或等待自动检测。")
      .arg(message);
}

}  // namespace

void wait_for_user_action_dialog(const QString& message,
                                 const std::function<bool()>& check_condition_func,
                                 Language language,
                                 const std::function<void(bool is_done)>& ended) {
  auto* dialog = new QDialog(nullptr, Qt::Window | Qt::WindowStaysOnTopHint);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setModal(true);
  dialog->setWindowTitle(
      ui_text("Your help is needed (ACTION REQUIRED)", "需要您协助 (ACTION REQUIRED)")
          .in(language));

  auto* done = new QPushButton(ui_text("Done", "已操作成功").in(language));
  auto* cancel = new QPushButton(ui_text("Cancel", "取消").in(language));
  auto* layout = new QVBoxLayout(dialog);
  layout->addWidget(new QLabel(explanation(message).in(language)));
  layout->addWidget(done);
  layout->addWidget(cancel);
  QObject::connect(done, &QPushButton::clicked, dialog, &QDialog::accept);
  QObject::connect(cancel, &QPushButton::clicked, dialog, &QDialog::reject);

  auto* timer = new QTimer(dialog);
  QObject::connect(timer, &QTimer::timeout, dialog, [dialog, check_condition_func] {
    poll_user_action_once(*dialog, check_condition_func);
  });
  timer->start(3000);
  QObject::connect(dialog, &QDialog::finished, timer, [timer, ended](int result) {
    timer->stop();
    const bool is_done = result == QDialog::Accepted;
    emit_message(is_done ? "[SUCCESS] 检测到操作已完成，脚本将继续运行。"
                         : "[CANCEL] 操作已取消。");
    ended(is_done);
  });
  dialog->show();
}

void poll_user_action_once(QDialog& dialog, const std::function<bool()>& check_condition_func) {
  if (check_condition_func())
    dialog.accept();
  else
    emit_message("[INFO] 正在等待您操作完成...");
}
