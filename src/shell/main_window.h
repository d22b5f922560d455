#pragma once

#include <QMainWindow>

#include "shell/canvas_messages.h"

// The program's one window.
class MainWindow : public QMainWindow {
  Q_OBJECT
 public:
  // `up_res_path` is the resource folder; `input_directory_path`, when not empty, the folder that
  // the user wants to work in.
  explicit MainWindow(const QString& up_res_path, const QString& input_directory_path = {});
  ~MainWindow() override { delete takeCentralWidget(); }  // a canvas needs what it talks to

 private:
  // Shows the first Python file of a folder, if there is one.
  void open_first_file(const QString& folder);

  CanvasMessages canvas_messages_{this};
};
