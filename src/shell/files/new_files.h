#pragma once

#include <QObject>
#include <functional>

#include "base/result.h"

class CanvasHost;
class NameDialog;
class ProjectFiles;

// Makes new files and folders in the project. A name that is taken gets a number.
class NewFiles : public QObject {
  Q_OBJECT
 public:
  NewFiles(CanvasHost& host, NameDialog& name_dialog, ProjectFiles& project_files)
      : host_(host), name_dialog_(name_dialog), project_files_(project_files) {}

  // In a folder or beside a file. Asks for the name and opens the file.
  void create_new_canvas_file(const QString& folder_path);
  void create_new_folder(const QString& folder_path);
  // In the project folder.
  void create_empty_canvas();

 signals:
  void made(const QString& path);

 private:
  using Made = std::function<void(const QString& path)>;
  void ask_and_make(const QString& proposed_name, const Made& then,
                    const std::function<Result<QString>(const QString&)>& make);

  CanvasHost& host_;
  NameDialog& name_dialog_;
  ProjectFiles& project_files_;
};
