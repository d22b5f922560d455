#include "canvas/windows/canvas_image_window.h"

#include <QDir>
#include <QListWidget>

#include "base/background.h"
#include "base/files.h"
#include "base/ordered_json.h"
#include "canvas/canvas_widget.h"

namespace {

constexpr QSize picture_size(160, 120);

struct NamedImage {
  QString name;
  QImage image;
};

QList<NamedImage> images_from_file(const QString& file) {
  // Whatever else the file holds comes from another program and means no pictures.
  const Json paths = parse_json(read_file(file).value_or({})).value_or({});
  QList<NamedImage> images;
  for (const Json& path : paths) {
    const QImage image(QFileInfo(file).dir().absoluteFilePath(path.to_string()));
    if (image.isNull()) continue;
    images += {QFileInfo(path.to_string()).fileName(),
               image.scaled(picture_size, Qt::KeepAspectRatio, Qt::SmoothTransformation)};
  }
  return images;
}

}  // namespace

CanvasImageWindow::CanvasImageWindow(CanvasWidget* parent)
    : CanvasWindow(parent, new QListWidget),
      list_(static_cast<QListWidget*>(centralWidget())),
      nothing_(ui_text("No pictures are recorded for this file.", "没有为此文件记录图片。")
                   .in(parent->main_window().state.language)) {
  list_->setViewMode(QListView::IconMode);
  list_->setResizeMode(QListView::Adjust);
  list_->setMovement(QListView::Static);
  list_->setIconSize(picture_size);
}

void CanvasImageWindow::load_images_from_file(const QString& path) {
  in_background(
      this, [path] { return images_from_file(path); },
      [this](const QList<NamedImage>& images) {
        list_->clear();
        for (const NamedImage& each : images)
          list_->addItem(new QListWidgetItem(QPixmap::fromImage(each.image), each.name));
        if (images.isEmpty()) list_->addItem(nothing_);
      });
}
