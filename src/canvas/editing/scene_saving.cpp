#include "canvas/editing/scene_saving.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "base/background.h"
#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/structure_lines.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/editing/text_change.h"
#include "canvas/items/code_line_item.h"
#include "canvas/widgets/note_bar.h"

namespace {

// The canvas can't be changed behind somebody who drags, chooses from a menu or composes a word.
bool user_is_busy(const CanvasScene& scene) {
  if (QGuiApplication::mouseButtons() != Qt::NoButton || QApplication::activePopupWidget())
    return true;
  const CanvasCodeLineItem* item = scene.item_in_edit();
  return item && !item->document()->firstBlock().layout()->preeditAreaText().isEmpty();
}

// Other canvases can lie over a visible one.
bool is_in_sight(const QWidget& widget) {
  if (!widget.isVisible()) return false;
  const QWidget& window = *widget.window();
  const QWidget* top = window.childAt(widget.mapTo(&window, widget.rect().center()));
  return top == &widget || widget.isAncestorOf(top);
}

void settle(const QPointer<NoteBar>& note) {
  if (note) note->put_away();
}

}  // namespace

SceneSaving::SceneSaving(CanvasScene& scene) : scene_(scene) {
  soon_.setSingleShot(true);
  connect(&soon_, &QTimer::timeout, this, &SceneSaving::hand_over_newest);
  // Whoever goes elsewhere may need the file there.
  connect(qApp, &QApplication::focusChanged, this, [this] {
    if (soon_.isActive()) soon_.start(0);
  });
  look_timer_.setInterval(1000);
  connect(&look_timer_, &QTimer::timeout, this, &SceneSaving::look);
  connect(this, &SceneSaving::file_written, this, [this] {
    if (!std::exchange(is_asked_to_save_, false)) return;
    CanvasHost& host = scene_.main_window();
    host.show_message(host.window(), ui_text("Saved", "已保存"), 1000);
  });
}

void SceneSaving::look() {
  if (has_file()) file_->look();
}

void SceneSaving::take_file(const QString& path, const QString& text) {
  scene_.edit().leave();  // what was typed belongs to the old file
  write_now();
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
  soon_.stop();
  file_.reset();
  written_text_ = text;
  look_timer_.stop();
  settle(file_note_);
  make_state_files();
  if (path_.isEmpty()) return;
  file_ = std::make_unique<PyFileStore>(path_, backup_path.value_or(QString()), text);
  connect(file_.get(), &PyFileStore::file_written, this, [this] {
    settle(file_note_);
    emit file_written();
  });
  connect(file_.get(), &PyFileStore::write_failed, this, &SceneSaving::tell_failure);
  connect(file_.get(), &PyFileStore::changed_by_another_program, this,
          &SceneSaving::ask_about_foreign_change);
  connect(file_.get(), &PyFileStore::text_changed, this, &SceneSaving::follow_foreign_change);
  look_timer_.start();
}

void SceneSaving::make_state_files() {
  path_ = scene_.pyfile_path;
  backup_path.reset();
  structure_file_.reset();
  saved_structure_.reset();
  settle(structure_note_);
  const QString& folder = scene_.main_window().state.up_res_path;
  if (path_.isEmpty() || folder.isEmpty()) return;
  backup_path = backup_file_path(folder, path_);
  structure_file_ = std::make_unique<FileWriter>(json_file_path(folder, path_));
  connect(structure_file_.get(), &FileWriter::file_written, this,
          [this] { settle(structure_note_); });
  connect(structure_file_.get(), &FileWriter::write_failed, this, [this](const UiText& error) {
    show_note(structure_note_, error,
              {{ui_text("Tr&y again", "重试(&Y)"), &SceneSaving::save_structure}});
  });
}

void SceneSaving::text_typed() {
  has_typed_ = true;
  write_within(longest_wait);
  emit text_changed();
}

void SceneSaving::write_soon() {
  has_typed_ = false;
  write_within(pause_.remainingTimeAsDuration());
  emit text_changed();
}

void SceneSaving::write_within(std::chrono::nanoseconds time) {
  if (!has_file() || !writes_by_itself()) return;
  if (soon_.isActive() && soon_.remainingTimeAsDuration() <= time) return;
  soon_.start(std::chrono::ceil<std::chrono::milliseconds>(time));
}

void SceneSaving::write_now() {
  if (soon_.isActive()) hand_over_newest();
}

void SceneSaving::hand_over_newest() {
  hand_over(has_typed_ ? scene_.document().text() : scene_.undo().recorded_text());
}

void SceneSaving::write(const QString& text) {
  if (has_file()) hand_over(text);
}

void SceneSaving::hand_over(const QString& text) {
  soon_.stop();
  pause_.setRemainingTime(longest_wait);
  const bool is_on_its_way = written_text_ == text && file_->is_writing();  // which will be told
  const bool is_written = written_text_ == text && !is_on_its_way && file_->finish_writing();
  if (is_written)
    emit file_written();
  else if (!is_on_its_way)
    file_->write(text);
  written_text_ = text;
  // With one column for everything, only the user says which other columns are remembered.
  if (!scene_.main_window().state.single_code_column) save_structure();
}

// Also when the file has gone meanwhile.
void SceneSaving::write_anew(const QString& text) {
  written_text_.reset();
  write(text);
}

void SceneSaving::save_structure() {
  structure_list = structure_output(scene_.document(), scene_.pyfile_path);
  if (!has_file() || !structure_file_) return;
  if (saved_structure_ == structure_list &&
      (structure_file_->is_writing() || structure_file_->finish_writing()))
    return;
  saved_structure_ = structure_list;
  const QString json_path = json_file_path(scene_.main_window().state.up_res_path, path_);
  structure_file_->write_with(
      [json_path, path = path_, lines = structure_list]() -> FileWriter::Outcome {
        // Nothing to say leaves alone what another Python file may have there.
        if (structure_list_readin(json_path, path) == lines) return {};
        QDir().mkpath(QFileInfo(json_path).path());
        return {write_file(json_path, lines.join('\n').toUtf8())};
      });
}

bool SceneSaving::writes_by_itself() const { return scene_.kind() == CanvasKind::Code; }

void SceneSaving::save() {
  if (!has_file()) return writes_by_itself() ? canvas_scene_to_another_py() : void();
  scene_.undo().record_typing();
  file_->tell_again();
  is_asked_to_save_ = true;
  write_anew(scene_.document().text());
}

bool SceneSaving::canvas_scene_to_py_complete(bool wait) {
  if (!has_file()) {
    if (wait) canvas_scene_to_another_py();
    return false;
  }
  write_anew(scene_.document().text());
  return !wait || wait_and_tell();
}

bool SceneSaving::save_python_file_for_canvas_scene() {
  if (!has_file()) return false;
  soon_.stop();
  written_text_ = scene_.document().text();
  file_->write(*written_text_);
  return wait_and_tell();
}

// Whoever has asked for it hears of a failure, also when that of an edit has been told before.
bool SceneSaving::wait_and_tell() {
  file_->tell_again();
  const Result<> written = finish_writing();
  if (file_->is_writing()) tell_failure(written.error());  // the writer tells only what has ended
  return written.has_value();
}

Result<> SceneSaving::finish_writing(QDeadlineTimer deadline) {
  write_now();
  return file_ ? file_->finish_writing(deadline) : Result<>();
}

void SceneSaving::try_again() {
  scene_.undo().record_typing();
  if (!writes_by_itself()) return;
  write(scene_.document().text());
  if (file_) file_->ask_again();
}

void SceneSaving::save_unwritten() {
  if (has_file()) file_->tell_again();
  try_again();
}

Result<> SceneSaving::save_before_closing(QDeadlineTimer deadline) {
  try_again();
  if (!has_file()) {
    if (!writes_by_itself() || scene_.document().text().isEmpty()) return {};
    return Error{ui_text("This canvas has no file yet.", "此画布还没有文件。")};
  }
  if (!writes_by_itself() && written_text_ != scene_.document().text())
    return Error{ui_text("%1 has changes that are not saved.", "%1 有尚未保存的更改。")
                     .arg(QFileInfo(path_).fileName())};
  return finish_writing(deadline);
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
  if (QFileInfo(path) == QFileInfo(scene_.pyfile_path)) return save();
  const QString text = scene_.document().text();
  const QString& folder = scene_.main_window().state.up_res_path;
  const QString backup = folder.isEmpty() ? QString() : backup_file_path(folder, path);
  const auto save = [path, backup, text] {
    return PyFileStore(path, backup).canvas_scene_to_another_py(text);
  };
  in_background(this, save, [this, path, text](const Result<>& saved) {
    CanvasHost& host = scene_.main_window();
    if (!saved) return host.message_box(saved.error());
    host.show_message(host.window(),
                      ui_text("Saved as %1", "已另存为 %1").arg(QDir::toNativeSeparators(path)));
    if (has_file()) return;
    const std::optional<EditState::Cursor> cursor = scene_.edit().text_cursor();
    take_file(path, text);
    show_name();
    write(scene_.document().text());  // with what was typed meanwhile
    if (cursor) scene_.edit().enter(*cursor);
  });
}

void SceneSaving::follow_foreign_change(const QString& text) {
  if (user_is_busy(scene_)) return file_->look_anew();
  const QString own_text = scene_.document().text();
  if (own_text != text && (written_text_ != own_text || !file_->finish_writing()))
    return writes_by_itself() ? write(own_text) : void();  // the question comes with writing
  take_foreign_text(text);
}

void SceneSaving::take_foreign_text(const QString& text) {
  scene_.undo().record_typing();
  write_now();
  if (!file_->take_foreign(text)) return;
  settle(file_note_);
  written_text_ = text;
  is_asked_to_save_ = false;  // what was to be saved has gone
  change_text(scene_, text);
}

void SceneSaving::ask_about_foreign_change() {
  const UiText text =
      ui_text("%1 was changed by another program. What you have changed is not saved.",
              "%1 已被其他程序修改。您所做的更改尚未保存。");
  show_question(text.arg(QFileInfo(path_).fileName()));
}

void SceneSaving::show_question(const UiText& text) {
  show_note(file_note_, text,
            {{ui_text("Read the fil&e", "读取文件(&E)"), &SceneSaving::read_foreign_text},
             {ui_text("Over&write", "覆盖(&W)"), &SceneSaving::overwrite_foreign_text}});
}

void SceneSaving::read_foreign_text() {
  const auto read = [path = path_] { return PyFileStore(path, {}).read(); };
  in_background(this, read, [this, path = path_](const Result<QString>& text) {
    if (path != path_ || !has_file()) return;
    if (!text) return show_question(text.error());
    take_foreign_text(*text);
  });
}

void SceneSaving::overwrite_foreign_text() {
  if (!has_file()) return;
  file_->overwrite();
  write(scene_.document().text());
}

void SceneSaving::tell_failure(const UiText& error) {
  show_note(file_note_, error, {{ui_text("Tr&y again", "重试(&Y)"), &SceneSaving::save}});
}

void SceneSaving::show_note(QPointer<NoteBar>& note, const UiText& text,
                            const QList<std::pair<UiText, Operation>>& answers) {
  const Language language = scene_.main_window().state.language;
  QList<NoteBar::Answer> buttons;
  for (const auto& [answer, operation] : answers)
    buttons += {answer.in(language), [this, operation] { (this->*operation)(); }};
  if (!note) {
    note = new NoteBar(scene_.canvas_widget(), danger_color);
    // Whoever was about to leave the canvas has not seen it either.
    QTimer::singleShot(1000, note, [this, &bar = *note, text] {
      CanvasHost& host = scene_.main_window();
      if (!is_in_sight(bar)) host.show_message(host.window(), text, 6000);
    });
  }
  note->show_note(text.in(language), buttons);
}
