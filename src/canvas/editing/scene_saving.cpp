#include "canvas/editing/scene_saving.h"

#include <QDir>
#include <QFileDialog>
#include <QPointer>
#include <QTimer>

#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/structure_lines.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"

void SceneSaving::take_file(const QString& path, const QString& text) {
  scene_.edit().leave();  // what was typed belongs to the old file
  name_canvas(path);
  make_writers(text);
}

void SceneSaving::follow_file(const QString& path) {
  if (!has_file()) return;
  const std::optional<EditState::Cursor> cursor = scene_.edit().text_cursor();
  scene_.edit().leave();  // its line may move for the new name
  name_canvas(path);
  make_state_files();
  file_->follow_file(path, backup_path.value_or(QString()));
  show_name();
  if (cursor) scene_.edit().enter(*cursor);
}

void SceneSaving::name_canvas(const QString& path) {
  scene_.pyfile_path = path;
  scene_.canvas_widget()->widget_file_path = path;
  scene_.canvas_widget()->setWindowTitle(QFileInfo(path).fileName());
}

void SceneSaving::show_name() {
  scene_.document().set_name(QFileInfo(path_).fileName());
  scene_.fix_item_lineY_and_column_group_for_house(scene_.document().structure_house());
  save_structure();
}

// The path can also have been changed by others, who know of no writers.
bool SceneSaving::has_file() {
  if (scene_.pyfile_path != path_) make_writers({});
  return file_ != nullptr;
}

void SceneSaving::make_writers(const std::optional<QString>& text) {
  file_.reset();
  make_state_files();
  if (path_.isEmpty()) return;
  file_ = std::make_unique<PyFileStore>(path_, backup_path.value_or(QString()), text);
  connect(file_.get(), &PyFileStore::write_failed, this, &SceneSaving::tell);
  connect(file_.get(), &PyFileStore::changed_by_another_program, this,
          &SceneSaving::ask_about_foreign_change);
}

void SceneSaving::make_state_files() {
  path_ = scene_.pyfile_path;
  backup_path.reset();
  structure_file_.reset();
  const QString& folder = scene_.main_window().state.up_res_path;
  if (path_.isEmpty() || folder.isEmpty()) return;
  backup_path = backup_file_path(folder, path_);
  structure_file_ = std::make_unique<FileWriter>(json_file_path(folder, path_));
  connect(structure_file_.get(), &FileWriter::write_failed, this, &SceneSaving::tell);
}

void SceneSaving::write(const QString& text) {
  if (!has_file()) return;
  file_->write(text);
  // With one column for everything, only the user says which other columns are remembered.
  if (!scene_.main_window().state.single_code_column) save_structure();
}

void SceneSaving::save_structure() {
  structure_list = structure_output(scene_.document(), scene_.pyfile_path);
  if (!has_file() || !structure_file_) return;
  const QString json_path = json_file_path(scene_.main_window().state.up_res_path, path_);
  structure_file_->write_with(
      [json_path, path = path_, lines = structure_list]() -> FileWriter::Outcome {
        // Nothing to say leaves alone what another Python file may have there.
        if (structure_list_readin(json_path, path) == lines) return {};
        QDir().mkpath(QFileInfo(json_path).path());
        return {write_file(json_path, lines.join('\n').toUtf8())};
      });
}

void SceneSaving::save() {
  if (scene_.kind() == CanvasKind::AiArea) return;
  if (!has_file()) return canvas_scene_to_another_py();
  file_->tell_again();
  write(scene_.document().text());
}

bool SceneSaving::canvas_scene_to_py_complete(bool wait) {
  if (scene_.kind() == CanvasKind::AiArea) return false;
  if (!has_file()) {
    if (wait) canvas_scene_to_another_py();
    return false;
  }
  write(scene_.document().text());
  return !wait || wait_and_tell();
}

bool SceneSaving::save_python_file_for_canvas_scene() {
  if (!has_file()) return false;
  file_->write(scene_.document().text());
  return wait_and_tell();
}

// Whoever has asked for it hears of a failure, also when that of an edit has been told before.
bool SceneSaving::wait_and_tell() {
  file_->tell_again();
  const Result<> written = finish_writing();
  if (file_->is_writing()) tell(written.error());  // the writer tells only what has ended
  return written.has_value();
}

Result<> SceneSaving::finish_writing(QDeadlineTimer deadline) {
  return file_ ? file_->finish_writing(deadline) : Result<>();
}

void SceneSaving::try_again() {
  scene_.undo().record_typing();
  if (has_file() && !file_->is_writing() && !file_->finish_writing())
    file_->write(scene_.document().text());
}

void SceneSaving::save_unwritten() {
  if (has_file()) file_->tell_again();
  try_again();
}

Result<> SceneSaving::save_before_closing(QDeadlineTimer deadline) {
  if (scene_.kind() == CanvasKind::AiArea) return {};
  try_again();
  if (!has_file()) {
    if (scene_.document().text().isEmpty()) return {};
    return Error{ui_text("This canvas has no file yet.", "此画布还没有文件。")};
  }
  const Result<> saved = finish_writing(deadline);
  if (!saved) file_->keep_foreign();
  return saved;
}

void SceneSaving::canvas_scene_to_another_py() {
  // A dialog that opened within a key press would keep the key.
  QTimer::singleShot(0, this, [this] {
    const Language language = scene_.main_window().state.language;
    auto* dialog = new QFileDialog(scene_.canvas_widget(),
                                   ui_text("Save as", "另存为").in(language), scene_.pyfile_path,
                                   ui_text("Python files", "Python 文件").in(language) + " (*.py)");
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix("py");
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QFileDialog::fileSelected, this, &SceneSaving::save_copy);
    dialog->open();
  });
}

void SceneSaving::save_copy(const QString& path) {
  if (QFileInfo(path) == QFileInfo(scene_.pyfile_path)) {
    canvas_scene_to_py_complete();
    return;
  }
  const QString text = scene_.document().text();
  const QString& folder = scene_.main_window().state.up_res_path;
  const QString backup = folder.isEmpty() ? QString() : backup_file_path(folder, path);
  if (const Result<> saved = PyFileStore(path, backup).canvas_scene_to_another_py(text); !saved)
    return tell(saved.error());
  if (has_file()) return;
  take_file(path, text);
  show_name();
}

void SceneSaving::ask_about_foreign_change(const QString& path) {
  const auto answer = [this, file = QPointer(file_.get())](bool overwrites) {
    if (!file) return;  // the canvas is gone or shows another one
    if (!overwrites) return file->keep_foreign();
    file->overwrite();
    write(scene_.document().text());  // while the question was open, others may have given up
  };
  scene_.main_window().ask(
      ui_text("%1 was changed by another program. Overwrite it?", "%1 已被其他程序修改。要覆盖吗？")
          .arg(path),
      ui_text("Overwrite", "覆盖"), ui_text("Cancel", "取消"), answer);
}

void SceneSaving::tell(const UiText& text) {
  // A box that opened within a key press or a click would disturb it.
  QTimer::singleShot(0, this, [this, text] { scene_.main_window().message_box(text); });
}
