#pragma once

#include <QMainWindow>

#include "shell/canvas_messages.h"

class CanvasWidget;

// The program's one window.
class MainWindow : public QMainWindow {
  Q_OBJECT
 public:
  // `up_res_path` is the resource folder; `input_directory_path`, when not empty, the folder that
  // the user wants to work in.
  explicit MainWindow(const QString& up_res_path, const QString& input_directory_path = {});
  ~MainWindow() override;

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  // Shows the first Python file of a folder, if there is one.
  void open_first_file(const QString& folder);
  void open_py_file(const QString& path);
  CanvasWidget* canvas() const;
  // False while text is not on disk; the user is asked then.
  bool may_close();

  CanvasMessages canvas_messages_{this};
  bool closes_anyway_ = false;
};
