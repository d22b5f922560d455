#include "canvas/canvas_image_window.h"

#include <QDir>
#include <QListWidget>

#include "base/background.h"
#include "base/files.h"
#include "base/ordered_json.h"
#include "base/paths.h"
#include "canvas/canvas_widget.h"

namespace {

constexpr QSize picture_size(160, 120);

struct NamedImage {
  QString name;
  QImage image;
};

QList<NamedImage> images_from_file(const QString& folder, const QString& name) {
  const QFileInfo file(QDir::cleanPath(folder + '/' + name));
  if (!file.exists() && is_path_inside_folder(folder, file.filePath())) {
    QDir().mkpath(file.path());
    QFile(file.filePath()).open(QIODevice::NewOnly);
  }
  // Whatever else the file holds comes from another program and means no pictures.
  const Json paths = parse_json(read_file(file.filePath()).value_or({})).value_or({});
  QList<NamedImage> images;
  for (const Json& path : paths) {
    const QImage image(file.dir().absoluteFilePath(path.to_string()));
    if (image.isNull()) continue;
    images += {QFileInfo(path.to_string()).fileName(),
               image.scaled(picture_size, Qt::KeepAspectRatio, Qt::SmoothTransformation)};
  }
  return images;
}

}  // namespace

CanvasImageWindow::CanvasImageWindow(CanvasWidget* parent)
    : QMainWindow(parent), list_(new QListWidget) {
  list_->setViewMode(QListView::IconMode);
  list_->setResizeMode(QListView::Adjust);
  list_->setMovement(QListView::Static);
  list_->setIconSize(picture_size);
  setCentralWidget(list_);
  resize(430, 400);
}

void CanvasImageWindow::load_images_from_file(const QString& folder, const QString& name) {
  in_background(
      this, [folder, name] { return images_from_file(folder, name); },
      [this](const QList<NamedImage>& images) {
        list_->clear();
        for (const NamedImage& each : images)
          list_->addItem(new QListWidgetItem(QPixmap::fromImage(each.image), each.name));
      });
}
