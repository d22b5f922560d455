#pragma once

#include "canvas/document/file_place.h"
#include "canvas/document/file_writer.h"

// By which most changes can be told without reading the file: not those of the same size within one
// tick of the disk's clock.
struct FileStamp {
  qint64 changed = 0;  // when, in nanoseconds
  quint64 number = 0;
  qint64 size = -1;  // that of no file

  bool operator==(const FileStamp&) const = default;
};

// A Python file as text, and the way back to disk: only whole files, with a safety copy of what
// stood there before, and never over the change of another program without asking.
class PyFileStore : public QObject {
  Q_OBJECT
 public:
  // Without a `backup_path` there is no safety copy. `text` is what the file held when another
  // thread read it.
  PyFileStore(const QString& path, const QString& backup_path,
              const std::optional<QString>& text = {});

  FilePlacePtr place() const;
  // The file has another path now, and its safety copy, too.
  void follow_file(const QString& path, const QString& backup_path);

  // The text with its byte-order mark and line ends as they are. What still waits for an answer is
  // given up: the caller shows the file's own text from now on.
  Result<QString> read();

  // What the next write replaces becomes the safety copy, as with the first one.
  void copy_again();
  // Returns at once; the newest text ends up on disk.
  void write(const QString& text);
  bool is_writing() const { return writer_.is_writing(); }
  // Handles no events. An error whenever the newest text is not on disk.
  Result<> finish_writing(QDeadlineTimer deadline = QDeadlineTimer(FileWriter::patience)) {
    return writer_.finish_writing(deadline);
  }
  Result<> save_python_file_for_canvas_scene(const QString& text);
  // For a name that the user has just chosen: writes over whatever stands there.
  Result<> canvas_scene_to_another_py(const QString& text);

  // Looks in the background whether another program has changed the file.
  void look();
  // The next look tells again what the last one has told.
  void look_anew() { seen_ = {}; }

  // The two answers to another program's change. After the second the caller shows this text, which
  // the file holds; false when something else is being written.
  void overwrite();
  bool take_foreign(const QString& text);
  // For when the other program may have given way.
  void ask_again() { writer_.write_again(); }
  // The next failure is told, whatever has been told before.
  void tell_again() { writer_.tell_again(); }

  // Replaces the lines `start` to `end` - 1 of a file, counted from 1, by a text with its own line
  // ends. Can be called from every thread. A store of that file takes it for a foreign change.
  static Result<> tihuan_from_start_line_to_end_line(const QString& path, qsizetype start,
                                                     qsizetype end, const QString& text);

 signals:  // from the event loop only, never from within a call
  void file_written(const QString& path);
  // Told once until writing succeeds again.
  void write_failed(const UiText& error);
  // A text could not be written without losing the change.
  void changed_by_another_program(const QString& path);
  // A look has found the change. Nothing waits to be written.
  void text_changed(const QString& text);

 private:
  struct File;
  struct Look {
    FileStamp stamp;
    std::optional<QByteArray> content;  // none without a file, or when the stamp is known
  };
  void take_look(const Look& look);
  const std::shared_ptr<File> file_;
  QString backup_path_;
  FileWriter writer_;
  FileStamp seen_;
  int writes_ = 0;
  bool is_looking_ = false;
};
