#include "shell/main_window.h"

#include <QDir>
#include <QLabel>
#include <QVBoxLayout>

namespace {

// The desk on which the files will lie, empty but for the program's sign and the folder's name.
QWidget* make_empty_desk(const QIcon& sign, const QString& folder_name) {
  auto* desk = new QWidget;
  desk->setBackgroundRole(QPalette::AlternateBase);
  desk->setAutoFillBackground(true);
  auto* picture = new QLabel;
  picture->setPixmap(sign.pixmap(96));
  auto* name = new QLabel;
  name->setTextFormat(Qt::PlainText);
  constexpr int longest = 500;
  name->setText(name->fontMetrics().elidedText(folder_name, Qt::ElideMiddle, longest));
  name->setForegroundRole(QPalette::PlaceholderText);
  auto* layout = new QVBoxLayout(desk);
  layout->setSpacing(16);
  layout->addStretch();
  layout->addWidget(picture, 0, Qt::AlignHCenter);
  layout->addWidget(name, 0, Qt::AlignHCenter);
  layout->addStretch();
  return desk;
}

}  // namespace

MainWindow::MainWindow(const QString&, const QString& input_directory_path) {
  const QString folder_name = input_directory_path.isEmpty()
                                  ? QString()
                                  : QDir(QDir(input_directory_path).absolutePath()).dirName();
  setWindowTitle("AI Assistant");
  setCentralWidget(make_empty_desk(windowIcon(), folder_name));
  resize(800, 410);
}
