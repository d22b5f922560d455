#pragma once

#include <QPointer>
#include <QTimer>

#include "canvas/document/py_file_store.h"

class CanvasScene;
class NoteBar;

// The way between a canvas and its file: the file holds what the canvas shows, and the canvas what
// other programs write there. What only the user can decide stands in a bar on the canvas. A text
// file in the AI area is written only when the user saves it: questions are put together there.
class SceneSaving : public QObject {
  Q_OBJECT
 public:
  explicit SceneSaving(CanvasScene& scene);

  std::optional<QString> backup_path;  // safety copy of the file
  QStringList structure_list;          // where its houses and columns stand

  // The canvas belongs to this file from now on; `text` is what the file holds.
  void take_file(const QString& path, const QString& text);
  // The canvas's own file has moved.
  void follow_file(const QString& path);
  // For whoever moves it; none without a file.
  FilePlacePtr file_place() const { return file_ ? file_->place() : nullptr; }

  // The line in edit has another text. It is written within a second, and is no undo step yet.
  void text_typed();
  // The text is the recorded one again, while the file may hold what was typed in between.
  void follow_typing() {
    if (has_typed_) write_soon();
  }
  // Somebody else is about to replace what the user has written: the next write keeps it as the
  // safety copy.
  void copy_again() const {
    if (file_) file_->copy_again();
  }
  // Hands over the recorded text after the present event, when the canvas has been painted: in a
  // long file that takes longer than the edit. What follows within a second goes together then.
  void write_soon();
  // For whoever can't wait for that, such as before the canvas gets another text or file.
  void write_now();
  // Looks whether another program has changed the file, which happens once a second anyway.
  void look();
  // For the user, who goes on typing: a failure is told when the disk has answered.
  void save();
  // Hands the text and the places of its houses to their writers. Waits for the text if asked to;
  // false when it is not on disk then.
  bool canvas_scene_to_py_complete(bool wait = true);
  // The same with the document's text at hand, without waiting. A text that is on disk, or on its
  // way there, is not written again.
  void write(const QString& text);
  // Brings the places of the houses up to date and on their way to the disk.
  void save_structure();
  // Asks for a name.
  void canvas_scene_to_another_py();
  bool save_python_file_for_canvas_scene();
  Result<> finish_writing(QDeadlineTimer deadline = QDeadlineTimer(FileWriter::patience));
  // The text is on its way to the disk.
  bool waif_for_save_done() const { return soon_.isActive() || is_writing(); }
  // The same for what has been handed over, whatever is typed meanwhile.
  bool is_writing() const { return file_ && file_->is_writing(); }
  // Records what was typed. What could not be saved is on its way to the disk once more.
  void try_again();
  // The same for whoever needs the file: a failure is told, whatever has been told before.
  void save_unwritten();
  // Like try_again(), and waits for the disk. It is the caller who shows the error and asks whether
  // to close all the same.
  Result<> save_before_closing(QDeadlineTimer deadline = QDeadlineTimer(FileWriter::patience));

 signals:
  // Within each key press that types something, after every other edit, and when the canvas gets
  // another text.
  void text_changed();
  // The file holds what was handed over last.
  void file_written();

 private:
  static constexpr std::chrono::seconds longest_wait{1};  // costs that much typing when killed

  bool has_file();
  bool writes_by_itself() const;
  void write_within(std::chrono::nanoseconds time);
  void hand_over_newest();
  void hand_over(const QString& text);
  void name_canvas(const QString& path);
  void show_name();
  void make_writers(const std::optional<QString>& text);
  void make_state_files();
  bool wait_and_tell();
  void save_copy(const QString& path);
  void write_anew(const QString& text);
  void follow_foreign_change(const QString& text);
  void ask_about_foreign_change();
  void show_question(const UiText& text);
  void read_foreign_text();
  void overwrite_foreign_text();
  void take_foreign_text(const QString& text);
  void tell_failure(const UiText& error);

  using Operation = void (SceneSaving::*)();
  void show_note(QPointer<NoteBar>& note, const UiText& text,
                 const QList<std::pair<UiText, Operation>>& answers);

  CanvasScene& scene_;
  QTimer soon_;
  QDeadlineTimer pause_;  // since the last write
  bool has_typed_ = false;
  bool is_asked_to_save_ = false;  // by the user, who is told when it is done
  QTimer look_timer_;
  std::optional<QString> written_text_;  // that was read or handed over last
  QString path_;                         // that the writers are for
  std::unique_ptr<PyFileStore> file_;
  std::unique_ptr<FileWriter> structure_file_;  // none without a resource folder
  // What the user has to know of the two, until it is settled.
  QPointer<NoteBar> file_note_;
  QPointer<NoteBar> structure_note_;
  std::optional<QStringList> saved_structure_;  // that was handed over last
};
