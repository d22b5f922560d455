#include "shell/main_window.h"

#include <QDir>
#include <QLabel>
#include <QVBoxLayout>

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/py_file_store.h"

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

MainWindow::MainWindow(const QString& up_res_path, const QString& input_directory_path) {
  const QString folder_name = input_directory_path.isEmpty()
                                  ? QString()
                                  : QDir(QDir(input_directory_path).absolutePath()).dirName();
  setWindowTitle("AI Assistant");
  setCentralWidget(make_empty_desk(windowIcon(), folder_name));
  resize(800, 410);
  canvas_messages_.state.pics_path = up_res_path + "/Plenwick_pics";
  canvas_messages_.state.always_show_lineno = true;
  if (!input_directory_path.isEmpty()) open_first_file(input_directory_path);
}

void MainWindow::open_first_file(const QString& folder) {
  struct File {
    QString path;
    Result<QString> text;
  };
  const auto read = [folder]() -> std::optional<File> {
    const QStringList names = QDir(folder).entryList({"*.py"}, QDir::Files, QDir::Name);
    if (names.isEmpty()) return {};
    const QString path = QDir(folder).absoluteFilePath(names.first());
    return File{path, PyFileStore(path, {}).read()};
  };
  in_background(this, read, [this](const std::optional<File>& file) {
    if (!file) return;
    if (!file->text) return canvas_messages_.message_box(file->text.error());
    auto* canvas = new CanvasWidget(canvas_messages_);
    canvas->widget_file_path = file->path;
    CanvasScene& scene = *canvas->canvas_scene();
    scene.pyfile_path = file->path;
    scene.create_canvas_scene_content_from_py(*file->text);
    scene.draw_whole_grid = true;
    setCentralWidget(canvas);
    canvas->canvas_view()->setFocus();
  });
}
