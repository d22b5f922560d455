#include "shell/files/folder_select_dialog.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMoveEvent>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/python_text.h"
#include "canvas/widgets/dialog_parts.h"

FolderSelectDialog::FolderSelectDialog(const QStringList& history_paths, Language language,
                                       QWidget* parent)
    : QDialog(parent), list_widget_(new QListWidget), path_input_(new QLineEdit) {
  setWindowTitle(ui_text("Select Folder", "选择文件夹").in(language));
  setWindowFlag(Qt::FramelessWindowHint);
  if (parent) parent->installEventFilter(this);
  list_widget_->setTextElideMode(Qt::ElideMiddle);
  list_widget_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  list_widget_->setSizeAdjustPolicy(QListWidget::AdjustToContents);
  list_widget_->setMinimumSize(440, 100);
  list_widget_->setMaximumSize(740, 240);  // the main window can be small
  for (const QString& path : history_paths)
    (new QListWidgetItem(path, list_widget_))->setToolTip(path);
  list_widget_->setCurrentRow(0);
  path_input_->setPlaceholderText(
      ui_text("Please enter folder path,High priority", "请输入文件夹路径，优先使用").in(language));

  auto* buttons = make_dialog_buttons(*this, ui_text("OK", "确定").in(language),
                                      ui_text("Cancel", "取消").in(language));
  const QPushButton* third_button =
      buttons->addButton(ui_text("Other", "其他").in(language), QDialogButtonBox::ActionRole);
  connect(third_button, &QPushButton::clicked, this, [this] { done(THIRD_BUTTON_CODE); });

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel(windowTitle()));  // no frame shows it
  layout->addWidget(list_widget_);
  layout->addWidget(path_input_);
  layout->addWidget(buttons);

  const auto find_missing = [history_paths] {
    QList<int> missing;
    for (int row = 0; row < history_paths.size(); ++row)
      if (!QFileInfo(history_paths[row]).isDir()) missing += row;
    return missing;
  };
  in_background(this, find_missing, [this](const QList<int>& rows) { strike_out(rows); });
}

// They may be on a disk that comes back, so they stay in the list.
void FolderSelectDialog::strike_out(const QList<int>& missing) {
  for (const int row : missing) {
    QListWidgetItem* item = list_widget_->item(row);
    QFont font = item->font();
    font.setStrikeOut(true);
    item->setFont(font);
    item->setForeground(palette().brush(QPalette::Disabled, QPalette::Text));
    item->setFlags(Qt::NoItemFlags);
  }
  if (!missing.contains(list_widget_->currentRow())) return;
  int row = 0;
  while (missing.contains(row)) ++row;
  list_widget_->setCurrentRow(row < list_widget_->count() ? row : -1);
}

QString FolderSelectDialog::selected_folder_path() const {
  const QString typed = strip(path_input_->text());
  const QListWidgetItem* chosen = list_widget_->currentItem();
  return typed.isEmpty() && chosen ? chosen->text() : typed;
}

// Sets it apart from the window behind, which has the same ground.
void FolderSelectDialog::paintEvent(QPaintEvent* event) {
  QDialog::paintEvent(event);
  QPainter painter(this);
  painter.setPen(palette().light().color());
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

// Goes along with the window behind, which may get its place on the screen only later.
bool FolderSelectDialog::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::Move && isVisible()) {
    const auto* moved = static_cast<QMoveEvent*>(event);
    move(pos() + moved->pos() - moved->oldPos());
  }
  return QDialog::eventFilter(watched, event);
}
