#pragma once

#include <QHash>
#include <QObject>
#include <functional>

#include "shell/look/messenger.h"

class CanvasHost;
class CanvasRegistry;
class CanvasScene;
class CanvasWidget;

// Opens the user's files. None of it waits for a disk.
class ProjectFiles : public QObject {
  Q_OBJECT
 public:
  ProjectFiles(CanvasHost& host, Messenger& messenger, CanvasRegistry& registry);

  // Asks which one.
  void open_file();
  // A Python file comes to the front, any other text is read for the AI area. What is no text opens
  // in the program that the system has for it, unless `only_text`.
  void open_file(const QString& path, bool only_text = false);
  // Brings the canvas of a Python file to the front, and reads the file if it has none. `then` gets
  // the canvas; it is not called when the file does not open, which the user is told.
  using Opened = std::function<void(CanvasWidget*)>;
  void open_py_file(const QString& path, const Opened& then = {});
  // The same, but the canvas only gets a tab: the user goes on where they are.
  void open_behind(const QString& path, const Opened& then);

 signals:
  // For the AI area, as it stands in the file.
  void text_file_read(const QString& path, const QString& text);
  // The canvas is about to show this text.
  void file_read(CanvasScene* scene, const QString& text);

 private:
  struct File;
  void open(const QString& path, const Opened& then);
  void read_text_file(const QString& path, bool is_large_too);
  void read(const QString& path, bool is_large_too);
  void take(const QString& path, const File& file);
  CanvasWidget* open_py_file_hideen(const QString& path, const File& file);
  Messenger::ProgressNote note_of_opening(const QString& path) const;
  void ask_about_size(const QString& path, qint64 size,
                      const std::function<void(bool opens)>& answer);
  void follow_files(const QString& old_path, const QString& new_path);

  CanvasHost& host_;
  Messenger& messenger_;
  CanvasRegistry& registry_;
  QHash<QString, QList<Opened>> opening_;  // by path
  QHash<QString, bool> others_opening_;    // that aren't Python; whether not only as text
};
