#include "canvas/windows/canvas_image_window.h"

#include <QFileInfo>
#include <QListWidget>

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_pictures.h"

CanvasImageWindow::CanvasImageWindow(CanvasWidget* parent)
    : CanvasWindow(parent, new QListWidget),
      canvas_(*parent),
      list_(static_cast<QListWidget*>(centralWidget())) {
  list_->setViewMode(QListView::IconMode);
  list_->setResizeMode(QListView::Adjust);
  list_->setMovement(QListView::Static);
  list_->setIconSize({160, 120});
  list_->setSortingEnabled(true);
}

void CanvasImageWindow::show_pictures() {
  const CanvasScene& scene = *canvas_.canvas_scene();
  const CanvasHost& host = canvas_.main_window();
  setWindowTitle(ui_text("Pictures in %1", "%1 中的图片")
                     .arg(QFileInfo(canvas_.widget_file_path).fileName())
                     .in(host.state.language));
  const auto read = [text = scene.document().text(), folder = host.state.pics_path] {
    return ScenePictures::pictures_for(text, folder);
  };
  const QString nothing = scene.pictures().no_pictures_text().in(host.state.language);
  in_background(this, read, [this, nothing](const ScenePictures::PicturesByName& pictures) {
    list_->clear();
    for (const auto& [path, image] : pictures)
      list_->addItem(new QListWidgetItem(QPixmap::fromImage(image), QFileInfo(path).fileName()));
    if (pictures.isEmpty()) list_->addItem(nothing);
  });
}
