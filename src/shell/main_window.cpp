#include "shell/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDir>
#include <QLabel>
#include <QSessionManager>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/structure_lines.h"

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
  canvas_messages_.state.up_res_path = up_res_path;
  canvas_messages_.state.pics_path = up_res_path + "/Plenwick_pics";
  canvas_messages_.state.always_show_lineno = true;
  connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
    if (!may_close() && session.allowsInteraction()) session.cancel();
  });
  if (!input_directory_path.isEmpty()) open_first_file(input_directory_path);
}

MainWindow::~MainWindow() {
  if (canvas()) canvas()->canvas_scene()->undo().record_typing();
  delete takeCentralWidget();  // a canvas needs what it talks to
}

void MainWindow::open_first_file(const QString& folder) {
  const auto find = [folder] {
    const QFileInfoList files = QDir(folder).entryInfoList({"*.py"}, QDir::Files, QDir::Name);
    return std::pair(files.value(0).absoluteFilePath(), files.value(0).size());
  };
  in_background(this, find, [this](const std::pair<QString, qint64>& file) {
    const auto& [path, size] = file;
    constexpr qint64 megabyte = 1'000'000;
    if (path.isEmpty()) return;
    if (size <= 10 * megabyte) return open_py_file(path);
    canvas_messages_.ask(ui_text("%1 has %2 MB. Open it?", "%1 有 %2 MB。要打开吗？")
                             .arg(path, QString::number(size / megabyte)),
                         ui_text("Open", "打开"), ui_text("Cancel", "取消"),
                         [this, path = path](bool opens) {
                           if (opens) open_py_file(path);
                         });
  });
}

void MainWindow::open_py_file(const QString& path) {
  struct File {
    Result<QString> text;
    QStringList structure_list = {};
  };
  const auto read = [path, up_res_path = canvas_messages_.state.up_res_path] {
    return File{PyFileStore(path, {}).read(),
                structure_list_readin(json_file_path(up_res_path, path), path)};
  };
  in_background(this, read, [this, path](const File& file) {
    if (!file.text) return canvas_messages_.message_box(file.text.error());
    auto* canvas = new CanvasWidget(canvas_messages_);
    CanvasScene& scene = *canvas->canvas_scene();
    scene.saving().take_file(path, *file.text);
    scene.structure_list = file.structure_list;
    scene.create_canvas_scene_content_from_py(*file.text);
    scene.draw_whole_grid = true;
    setCentralWidget(canvas);
    canvas->canvas_view()->setFocus();
  });
}

CanvasWidget* MainWindow::canvas() const { return qobject_cast<CanvasWidget*>(centralWidget()); }

void MainWindow::closeEvent(QCloseEvent* event) { event->setAccepted(may_close()); }

bool MainWindow::may_close() {
  if (closes_anyway_ || !canvas()) return true;
  const Result<> saved = canvas()->canvas_scene()->saving().save_before_closing();
  if (saved) return true;
  const auto& [english, chinese] = saved.error();
  canvas_messages_.ask({english + "\n\nClose all the same? What is not saved will be lost.",
                        chinese + "\n\n仍要关闭吗？未保存的内容将会丢失。"},
                       ui_text("Close", "关闭"), ui_text("Cancel", "取消"), [this](bool closes) {
                         closes_anyway_ = closes;
                         if (closes) close();
                       });
  return false;
}
