#pragma once

#include <QMainWindow>

class CanvasWidget;
class QListWidget;

// Shows the pictures that are recorded for a Python file, each with its name.
class CanvasImageWindow : public QMainWindow {
  Q_OBJECT
 public:
  explicit CanvasImageWindow(CanvasWidget* parent);

  // The file `name` in `folder` holds a JSON list of picture files, which can lie beside it. It is
  // created empty when it is missing, but not outside of the folder.
  void load_images_from_file(const QString& folder, const QString& name);

 private:
  QListWidget* const list_;
};
