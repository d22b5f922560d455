#include "shell/files/folder_commands.h"

#include <QAbstractButton>
#include <QInputDialog>
#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QSemaphore>
#include <QVBoxLayout>

#include "base/files.h"
#include "base/folder_files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/widgets/note_bar.h"
#include "hanging_file.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/files/new_files.h"
#include "shell/files/project_files.h"
#include "shell/look/name_dialog.h"
#include "shell/look/toast_label.h"
#include "shell/test_host.h"
#include "test_registry.h"

namespace {

struct TestFolder {
  explicit TestFolder(const QStringList& files) {
    for (const QString& name : files) {
      QDir().mkpath(QFileInfo(path(name)).path());
      if (!write_file(path(name), "a = 1\n")) qFatal("no test files");
    }
    column.addWidget(&folders);
    host.state.up_res_path = folder.filePath("resources");
    host.state.folder_path = path({});
    window.resize(800, 600);
    area.resize(window.size());
    window.show();
  }

  QString path(const QString& name) const { return folder.filePath("project/" + name); }
  QString text(const QString& name) const { return read_text(path(name)).value_or("no file"); }
  FolderRowPtr row(const QString& name, int level = 1) const {
    return std::make_shared<FolderRow>(path(name), level, QFileInfo(path(name)).isDir());
  }

  CanvasWidget* open(const QString& name) {
    CanvasWidget* opened = nullptr;
    project_files.open_py_file(path(name), [&](CanvasWidget* canvas) { opened = canvas; });
    while (!opened) QTest::qWait(1);
    return opened;
  }
  // At the end of the first line.
  void type(CanvasWidget* canvas, const QString& text) {
    QTRY_VERIFY(!QApplication::activeModalWidget());
    window.activateWindow();  // no window manager does it here
    QVERIFY(QTest::qWaitForWindowActive(&window));
    CanvasScene& code = *canvas->canvas_scene();
    code.edit().enter({code.document().get_item_line_by_lineno_in_pyfile(1), -1});
    QTest::keyClicks(canvas->canvas_view(), text);
    QVERIFY(code.document().text().contains(text));
  }

  // Answers the open question, or the one for a name.
  void answer(const QString& button) const {
    for (QAbstractButton* each : window.findChild<QMessageBox*>()->buttons())
      if (each->text() == button && !each->isHidden()) return each->click();
    QFAIL("no such button");
  }
  QInputDialog* dialog() const { return window.findChild<QInputDialog*>(); }
  void give_name(const QString& name) const {
    dialog()->setTextValue(name);
    dialog()->accept();
  }
  QString message() const {
    if (const auto* box = window.findChild<QMessageBox*>()) return box->text();
    const auto* toast = window.findChild<ToastLabel*>();  // for whoever types
    return toast && !toast->isHidden() ? toast->text() : QString();
  }

  const QTemporaryDir folder;
  QWidget window;
  TestHost host{window};
  CanvasMdiArea area{"empty", &window};
  FileTabBar tabs;
  CanvasRegistry registry{host, area, tabs};
  ProjectFiles project_files{host, host.messenger, registry};
  NameDialog name_dialog{window, host.state};
  NewFiles new_files{host, name_dialog, project_files};
  QWidget pane{&window};
  QVBoxLayout column{&pane};
  CanvasView folders{host};
  FolderScene scene{host, &folders};
  FolderCommands commands{scene, registry, host.messenger, name_dialog, new_files};
  QSignalSpy changed{&commands, &FolderCommands::folder_changed};
};

NoteBar* wait_for_note(const QWidget& pane) {
  while (!pane.findChild<NoteBar*>()) QTest::qWait(1);
  return pane.findChild<NoteBar*>();
}

}  // namespace

class FolderCommandsTest : public QObject {
  Q_OBJECT
 private slots:
  void open_files_follow_a_renamed_folder() {
    TestFolder test({"data/a.py", "data/sub/b.py", "database.py"});
    CanvasWidget* other = test.open("database.py");
    CanvasWidget* hidden = test.open("data/sub/b.py");
    test.registry.hide_sub_window(1);
    CanvasWidget* canvas = test.open("data/a.py");
    test.type(canvas, "2");  // not on disk yet

    test.commands.rename_folder_or_file(test.row("data"));
    test.give_name("数据");
    QTRY_COMPARE(test.changed.count(), 1);
    QCOMPARE(canvas->widget_file_path, test.path("数据/a.py"));
    QCOMPARE(hidden->widget_file_path, test.path("数据/sub/b.py"));
    QCOMPARE(other->widget_file_path, test.path("database.py"));
    QCOMPARE(test.text("数据/a.py"), "a = 12\n");
    QCOMPARE(canvas->current_json_save_path,
             json_file_path(test.host.state.up_res_path, test.path("数据/a.py")));

    test.type(canvas, "3");
    test.registry.show_hidden_canvas(hidden);
    test.type(hidden, "4");
    canvas->canvas_scene()->saving().save();
    hidden->canvas_scene()->saving().save();
    QTRY_COMPARE(test.text("数据/a.py"), "a = 123\n");
    QTRY_COMPARE(test.text("数据/sub/b.py"), "a = 14\n");
    QVERIFY(!QFileInfo::exists(test.path("data")));
  }

  void what_is_typed_while_a_file_moves_goes_where_the_file_goes() {
    for (const QString new_name : {"sub/a.py", ""}) {  // or into the trash
      TestFolder test({"a.py", "sub/b.py"});
      const QPointer canvas(test.open("a.py"));
      QSemaphore begun, may_end;
      bool is_done = false;
      const auto move = [&]() -> Result<QString> {
        begun.release();
        may_end.acquire();
        if (new_name.isEmpty()) return move_to_trash(test.path("a.py"));
        return move_path(test.path("a.py"), test.path("sub"));
      };
      test.registry.move_files(test.path("a.py"), move, [&](const auto&) { is_done = true; });
      begun.acquire();
      test.type(canvas, "2");
      canvas->canvas_scene()->saving().save();
      const auto is_written = [&test] { return test.text("a.py") != "a = 1\n"; };
      QVERIFY(!QTest::qWaitFor(is_written, 50));  // while the file moves
      may_end.release();
      QTRY_VERIFY(is_done);
      if (!new_name.isEmpty()) QTRY_COMPARE(test.text(new_name), "a = 12\n");
      QTRY_VERIFY(!canvas || !canvas->canvas_scene()->saving().waif_for_save_done());
      QVERIFY(!QFileInfo::exists(test.path("a.py")));
    }
  }

  void a_file_that_moves_while_it_opens_is_opened_from_its_new_place() {
    TestFolder test({"a.py"});
    auto hanging = std::make_unique<HangingFile>(test.path("a.py"));
    if (!*hanging) QSKIP("no file can be made to hang here");
    CanvasWidget* opened = nullptr;
    test.project_files.open_py_file(test.path("a.py"), [&](CanvasWidget* each) { opened = each; });
    QTRY_COMPARE(test.message(), "Opening a.py...");
    test.commands.rename_folder_or_file(test.row("a.py"));
    test.give_name("b.py");
    QTRY_COMPARE(test.changed.count(), 1);
    hanging.reset();
    QTRY_VERIFY(opened);
    QCOMPARE(opened->widget_file_path, test.path("b.py"));
    QThreadPool::globalInstance()->waitForDone();  // it is read at its old place, too
    QCoreApplication::processEvents();
    QCOMPARE(test.registry.canvas_widgets(), QList({opened}));
    QTRY_COMPARE(test.message(), "");
  }

  void a_copy_that_takes_long_says_so_and_can_be_cancelled() {
    for (const bool is_cancelled : {false, true}) {
      TestFolder test({"a.py"});
      auto hanging = std::make_unique<HangingFile>(test.path("a.py"));
      if (!*hanging) QSKIP("no file can be made to hang here");
      test.commands.copy_folder_or_file(test.row("a.py"));
      test.commands.paste_folder_or_file(test.row("a.py"));
      const QPointer<NoteBar> note = wait_for_note(test.pane);
      QCOMPARE(note->findChild<QLabel*>()->text(), "Copying a.py...");
      if (is_cancelled) note->findChild<QPushButton*>()->click();
      hanging.reset();
      QTRY_VERIFY(!note);
      QCOMPARE(test.changed.count(), is_cancelled ? 0 : 1);
      QCOMPARE(test.message(), "");
      const QDir folder(test.path({}), {}, {},
                        QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot);
      QCOMPARE(folder.count(), is_cancelled ? 1 : 2);
    }
  }

  void what_is_cut_moves_once_and_what_is_copied_stays() {
    TestFolder test({"a.py", "sub/b.py"});
    CanvasWidget* canvas = test.open("a.py");
    test.commands.paste_folder_or_file(test.row("sub"));
    QCOMPARE(test.message(), "Nothing has been cut or copied.");
    test.commands.cut_folder_or_file(test.row("sub"));
    test.commands.copy_folder_or_file(test.row("a.py"));
    for (int count = 1; count <= 2; ++count) {
      test.commands.paste_folder_or_file(test.row("sub/b.py"));
      QTRY_COMPARE(test.changed.count(), count);
    }
    QCOMPARE(canvas->widget_file_path, test.path("a.py"));

    test.commands.cut_folder_or_file(test.row("a.py"));
    for (int time = 0; time < 2; ++time) test.commands.paste_folder_or_file(test.row("sub"));
    QTRY_COMPARE(test.changed.count(), 3);
    QCOMPARE(canvas->widget_file_path, test.path("sub/a-2.py"));
    QCOMPARE(test.tabs.tabText(0), "a-2.py");
    QCOMPARE(QDir(test.path("sub")).entryList(QDir::Files),
             QStringList({"a-1.py", "a-2.py", "a.py", "b.py"}));
    QCOMPARE(test.message(), "");
  }

  void deleted_files_close_and_do_not_come_back() {
    TestFolder test({"data/a.py", "data/b.py", "c.py"});
    const QString question = "Are you sure to move %1 to Recycle Bin?";
    test.commands.delete_folder_or_file(test.row("c.py"));
    QCOMPARE(test.message(), question.arg("c.py"));
    test.answer("No");
    QTRY_COMPARE(test.message(), "");

    test.type(test.open("data/a.py"), "2");
    test.open("data/b.py");
    test.registry.hide_sub_window(1);
    test.commands.delete_folder_or_file(test.row("data"));
    QCOMPARE(test.message(),
             question.arg("data") + "\nAttention: The code canvas will be closed synchronously.");
    test.answer("Yes");
    QTRY_COMPARE(test.changed.count(), 1);
    QCOMPARE(test.registry.canvas_widgets(), QList<CanvasWidget*>());
    QTRY_COMPARE(test.area.subWindowList().size(), 0);  // what they would write is written
    QCOMPARE(QDir(test.path({})).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
             QStringList("c.py"));
    const QString trash =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash/files/";
    QCOMPARE(*read_text(trash + "data/a.py"), "a = 12\n");
  }

  void unsaved_text_is_lost_only_when_the_user_says_so() {
    TestFolder test({"a.py"});
    CanvasWidget* canvas = test.open("a.py");
    QVERIFY(write_file(test.path("a.py"), "foreign"));
    test.type(canvas, "2");
    for (const char* answer : {"Cancel", "Delete"}) {
      test.commands.delete_folder_or_file(test.row("a.py"));
      test.answer("Yes");
      QTRY_VERIFY(test.message().contains("changed by another program"));
      test.answer(answer);
      QTRY_COMPARE(test.message(), "");
    }
    QTRY_COMPARE(test.changed.count(), 1);
    QVERIFY(test.registry.canvas_widgets().isEmpty());
    QVERIFY(!QFileInfo::exists(test.path("a.py")));
  }

  void a_name_that_exists_changes_nothing() {
    TestFolder test({"a.py", "b.py"});
    CanvasWidget* canvas = test.open("a.py");
    test.commands.rename_folder_or_file(test.row("a.py"));
    test.give_name("b.py");
    QTRY_COMPARE(test.message(), "Unable to rename: File exists");
    if (test.window.findChild<QMessageBox*>()) test.answer("OK");
    test.type(canvas, "2");
    QVERIFY(canvas->canvas_scene()->saving().save_before_closing());
    QCOMPARE(test.text("a.py"), "a = 12\n");
    QCOMPARE(test.text("b.py"), "a = 1\n");
  }

  void new_files_and_folders_stand_where_the_user_wants_them() {
    TestFolder test({"sub/new_canvas.py"});
    const QSignalSpy made(&test.new_files, &NewFiles::made);
    test.new_files.create_new_canvas_file(test.path("sub/new_canvas.py"));
    QCOMPARE(test.dialog()->labelText(), "Please enter name for the new file or folder:");
    QCOMPARE(test.dialog()->okButtonText() + test.dialog()->cancelButtonText(), "FinishCancel");
    test.dialog()->accept();
    QTRY_COMPARE(made.count(), 1);
    QCOMPARE(test.text("sub/new_canvas_1.py"), "# This is a new file\n");
    QTRY_COMPARE(test.tabs.tabText(0), "new_canvas_1.py");

    test.new_files.create_new_folder(test.path("sub"));
    test.dialog()->accept();
    QTRY_COMPARE(made.count(), 2);
    QVERIFY(QFileInfo(test.path("sub/new_folder")).isDir());

    test.new_files.create_empty_canvas();
    test.dialog()->reject();
    QTRY_VERIFY(!test.dialog());
    test.new_files.create_empty_canvas();
    test.give_name("中.py.py");  // typed in front of what stood there
    QTRY_COMPARE(test.tabs.count(), 2);
    QCOMPARE(test.registry.get_active_canvas_widget()->widget_file_path, test.path("中.py"));
    QCOMPARE(made.count(), 3);

    test.new_files.create_empty_canvas();
    test.give_name("../x.py");
    QTRY_VERIFY(test.message().contains("../x.py is not in the folder"));
  }

  void the_menu_has_what_fits_the_row() {
    TestFolder test({"sub/a.py"});
    const auto entries = [&test](const FolderRowPtr& row) {
      test.commands.show_menu(row, {50, 50});
      QStringList texts;
      for (const QAction* action : QApplication::activePopupWidget()->actions())
        texts += action->text();
      return texts.join(", ");
    };
    QCOMPARE(entries(test.row("sub/a.py")),
             "edit 21, cut 22, copy 23, paste 24, delete 25, rename 26, new file 27, "
             "new folder 28, Open folder or text file 29");
    QWidget* menu = QApplication::activePopupWidget();
    QSignalSpy chosen(&test.scene, &FolderScene::file_chosen);
    QTest::keyClick(menu, Qt::Key_Down);
    QTest::keyClick(menu, Qt::Key_Return);
    QCOMPARE(chosen.value(0).value(0), test.path("sub/a.py"));
    QTRY_VERIFY(!QApplication::activePopupWidget());

    QCOMPARE(entries(test.row({}, 0)),
             "paste 21, new file 22, new folder 23, Fuzzy Search 24, expand-hide 25, "
             "Open folder or text file 26");
    QApplication::activePopupWidget()->close();
    test.host.state.language = Language::Chinese;
    QCOMPARE(entries(test.row("sub")),
             "剪切 21, 复制 22, 粘贴 23, 删除 24, 重命名 25, 新建文件 26, 新建文件夹 27, "
             "模糊搜索 28, 展开-隐藏 29, 打开文件夹或文本文件 31");
  }
};

const AddTest<FolderCommandsTest> add("folder_commands_test");
#include "folder_commands_test.moc"
