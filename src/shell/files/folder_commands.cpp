#include "shell/files/folder_commands.h"

#include <QFileInfo>
#include <QGraphicsView>
#include <QMenu>
#include <QTimer>

#include "base/background.h"
#include "base/folder_files.h"
#include "base/system_opener.h"
#include "canvas/canvas_host.h"
#include "canvas/widgets/note_bar.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/files/new_files.h"
#include "shell/look/name_dialog.h"

namespace {

QString name_of(const QString& path) { return QFileInfo(path).fileName(); }

}  // namespace

void FolderCommands::show_menu(const FolderRowPtr& row, const QPoint& screen_place) {
  CanvasHost& host = scene_.main_window();
  auto* menu = new QMenu(host.window());
  menu->setAttribute(Qt::WA_DeleteOnClose);
  const auto add = [&](const UiText& text, const std::function<void()>& operation) {
    menu->addAction(text.in(host.state.language), this, operation);
  };
  const auto add_command = [&](const UiText& text,
                               void (FolderCommands::*command)(const FolderRowPtr&)) {
    add(text, [this, row, command] { (this->*command)(row); });
  };
  const QString& path = row->folder_path;
  const bool is_project = row->level == 0;
  if (!row->is_folder)
    add(ui_text("edit", "编辑"), [this, path] { emit scene_.file_chosen(path); });
  if (!is_project) {
    add_command(ui_text("cut", "剪切"), &FolderCommands::cut_folder_or_file);
    add_command(ui_text("copy", "复制"), &FolderCommands::copy_folder_or_file);
  }
  add_command(ui_text("paste", "粘贴"), &FolderCommands::paste_folder_or_file);
  if (!is_project) {
    add_command(ui_text("delete", "删除"), &FolderCommands::delete_folder_or_file);
    add_command(ui_text("rename", "重命名"), &FolderCommands::rename_folder_or_file);
  }
  add(ui_text("new file", "新建文件"), [this, path] { new_files_.create_new_canvas_file(path); });
  add(ui_text("new folder", "新建文件夹"), [this, path] { new_files_.create_new_folder(path); });
  if (row->is_folder) {
    add(ui_text("Fuzzy Search", "模糊搜索"), [this, path] { emit search_wanted(path); });
    add(ui_text("expand-hide", "展开-隐藏"), [this, row] { scene_.toggleButtonIcon(row); });
  }
  add(ui_text("Open folder or text file", "打开文件夹或文本文件"), [this, path] {
    open_path_in_system(path, this, [this](const UiText& error) { messenger_.show_tips(error); });
  });
  host.context_menu.popup(*menu, screen_place);
}

void FolderCommands::cut_folder_or_file(const FolderRowPtr& row) {
  path_to_cut_ = row->folder_path;
  path_to_copy_.clear();
}

void FolderCommands::copy_folder_or_file(const FolderRowPtr& row) {
  path_to_cut_.clear();
  path_to_copy_ = row->folder_path;
}

void FolderCommands::paste_folder_or_file(const FolderRowPtr& row) {
  const QString place = row->folder_path;
  if (!path_to_copy_.isEmpty()) {
    const DiskWork work =
        begin_work(ui_text("Copying %1...", "正在复制 %1...").arg(name_of(path_to_copy_)));
    const auto copy = [path = path_to_copy_, place, is_stopped = work.is_stopped] {
      return copy_path(path, place, *is_stopped);
    };
    return in_background(this, copy, [this, work](const Result<QString>& path) { finish(path); });
  }
  if (path_to_cut_.isEmpty())
    return messenger_.show_message(
        ui_text("Nothing has been cut or copied.", "没有剪切或复制任何内容。"));
  const QString path = std::exchange(path_to_cut_, {});  // a second paste finds nothing
  const DiskWork work = begin_move(path);
  registry_.move_files(
      path,
      [path, place, is_stopped = work.is_stopped] { return move_path(path, place, *is_stopped); },
      [this, path, work](const Result<QString>& new_path) {
        if (!new_path && path_to_copy_.isEmpty() && path_to_cut_.isEmpty()) path_to_cut_ = path;
        if (new_path) scene_.follow_folder(path, *new_path);
        finish(new_path);
      });
}

void FolderCommands::delete_folder_or_file(const FolderRowPtr& row) {
  const QString path = row->folder_path;
  UiText text = ui_text("Are you sure to move %1 to Recycle Bin?", "你确定要将 %1 放入回收站吗？")
                    .arg(name_of(path));
  if (!registry_.canvases_below(path).isEmpty()) {
    text.english += "\nAttention: The code canvas will be closed synchronously.";
    text.chinese += "\n注意：对应的代码画布将同时关闭。";
  }
  const Messenger::Question question{.text = text,
                                     .accept_word = ui_text("Yes", "是"),
                                     .cancel_word = ui_text("No", "否"),
                                     .title = ui_text("Delete", "删除")};
  messenger_.message_box(question, [this, path](std::optional<bool> accepted, const QString&) {
    if (accepted == true) ask_about_unsaved(path);
  });
}

// The trash has what is on disk.
void FolderCommands::ask_about_unsaved(const QString& path) {
  const QDeadlineTimer deadline(1000);
  const Result<> saved =
      CanvasRegistry::save_before_closing(registry_.canvases_below(path), deadline);
  if (saved) return take_to_trash(path);
  scene_.main_window().ask(
      {saved.error().english + "\nDelete all the same? What is not saved will be lost.",
       saved.error().chinese + "\n仍要删除吗？未保存的内容将会丢失。"},
      ui_text("Delete", "删除"), ui_text("Cancel", "取消"), [this, path](bool deletes) {
        if (deletes) take_to_trash(path);
      });
}

void FolderCommands::take_to_trash(const QString& path) {
  const DiskWork work = begin_move(path);
  registry_.move_files(
      path, [path, is_stopped = work.is_stopped] { return move_to_trash(path, *is_stopped); },
      [this, work](const Result<QString>& nowhere) { finish(nowhere); });
}

FolderCommands::DiskWork FolderCommands::begin_work(const UiText& text) const {
  constexpr int patience = 500;  // what is done by then needs no word
  const DiskWork work{std::make_shared<StopFlag>(false), std::make_shared<QObject>()};
  // Also when the program ends meanwhile.
  connect(work.note.get(), &QObject::destroyed,
          [is_stopped = work.is_stopped] { *is_stopped = true; });
  QTimer::singleShot(patience, work.note.get(),
                     [this, text, is_stopped = work.is_stopped, note = work.note.get()] {
                       const Language language = scene_.main_window().state.language;
                       auto* bar = new NoteBar(scene_.views().first()->parentWidget());
                       bar->show_note(text.in(language),
                                      {{ui_text("Cancel", "取消").in(language), [=] {
                                          *is_stopped = true;
                                          bar->hide();
                                        }}});
                       connect(note, &QObject::destroyed, bar, &NoteBar::put_away);
                     });
  return work;
}

// Between disks it is as slow as copying.
FolderCommands::DiskWork FolderCommands::begin_move(const QString& path) const {
  return begin_work(ui_text("Moving %1...", "正在移动 %1...").arg(name_of(path)));
}

void FolderCommands::rename_folder_or_file(const FolderRowPtr& row) {
  const QString path = row->folder_path;
  name_dialog_.create_dialog_to_input(
      {.default_file_name = name_of(path)}, [this, path](const QString& name) {
        if (name.isEmpty())
          return messenger_.show_message(
              ui_text("Cancelled. Operation cancelled by user.", "已取消操作。"));
        registry_.move_files(
            path, [path, name] { return rename_path(path, name); },
            [this, path](const Result<QString>& new_path) {
              if (new_path) scene_.follow_folder(path, *new_path);
              finish(new_path);
            });
      });
}

void FolderCommands::finish(const Result<QString>& path) {
  if (path)
    emit folder_changed(*path);
  else if (path.error() != UiText())  // else the user has stopped it
    messenger_.show_tips(path.error());
}
