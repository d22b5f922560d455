#include "canvas/editing/scene_saving.h"

#include <QFileDialog>
#include <QLineEdit>

#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/document/structure_lines.h"
#include "canvas/items/code_line_item.h"
#include "canvas/typing.h"
#include "full_disk.h"
#include "hanging_file.h"
#include "test_registry.h"

namespace {

void write_foreign(const QString& path, const QByteArray& content) {
  if (!write_file(path, content)) qFatal("Could not write %s", qPrintable(path));
}

// A canvas that shows a file as the main window opens it.
struct FileCanvas : TestCanvas {
  FileCanvas(const QString& path, const QString& up_res_path) {
    host().state.up_res_path = up_res_path;
    const QString text = *PyFileStore(path, {}).read();
    scene().saving().take_file(path, text);
    scene().saving().structure_list =
        structure_list_readin(json_file_path(up_res_path, path), path);
    scene().create_canvas_scene_content_from_py(text);
  }

  void insert_first_line(const QString& text) {
    scene().undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
      scene().document().insert_line(0, std::make_shared<CodeLine>(text));
    });
  }
  bool is_written() { return scene().saving().finish_writing().has_value(); }
};

}  // namespace

class SceneSavingTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    QDir(folder_->path()).mkdir("project");
    path_ = folder_->filePath("project/tide.py");
    resources_ = folder_->filePath("resources");
    write_foreign(path_, "a = 1\nb = 2\n");
  }

  void an_edit_changes_only_its_own_bytes() {
    for (const QByteArray& mark : {QByteArray(), QByteArray("\xef\xbb\xbf")}) {
      for (const char* rest : {"\r\n\tb\r\n", "\n\xc2\xa0\x0c", "\rb\r\nc\n", ""}) {
        const QByteArray file = mark + "a" + rest;
        write_foreign(path_, file);
        FileCanvas canvas(path_, resources_);
        canvas.set_line(1, "中 = '🌊'");
        QVERIFY(canvas.is_written());
        QCOMPARE(*read_file(path_), mark + "中 = '🌊'" + rest);
        QCOMPARE(*read_file(*canvas.scene().saving().backup_path), file);
        canvas.scene().undo().undo();
        QVERIFY(canvas.is_written());
        QCOMPARE(*read_file(path_), file);
        QCOMPARE(canvas.messages, {});
      }
    }
  }

  // Where files have been put together.
  void a_byte_order_mark_within_the_file_stays_one() {
    write_foreign(path_, "a\n\xef\xbb\xbf# b\nc\n");
    FileCanvas canvas(path_, resources_);
    canvas.scene().undo().record(SceneUndo::Kind::change_items_all_scope,
                                 [&] { canvas.scene().document().take_line(canvas.line(1)); });
    canvas.set_line(1, canvas.line(1)->text_find().toString() + '2');
    QVERIFY(canvas.is_written());
    QCOMPARE(*read_file(path_), "\xef\xbb\xbf# b2\nc\n");
  }

  void a_new_line_without_text_leaves_no_blanks_in_the_file() {
    write_foreign(path_, "def f():\n    a\nb\n");
    {
      FileCanvas canvas(path_, resources_);
      show(canvas);
      put_cursor(canvas, "def f():\n    a|\n");
      type(canvas.view(), "<Return>c<Ctrl+Z>");
      canvas.view().clearFocus();  // for the console, say
      QVERIFY(canvas.is_written());
      QCOMPARE(*read_file(path_), "def f():\n    a\n    \nb\n");
    }
    QCOMPARE(*read_file(path_), "def f():\n    a\n\nb\n");
  }

  void a_failure_stands_on_the_canvas_until_the_file_is_written() {
    const QString project = folder_->filePath("project");
    const QString aside = folder_->filePath("aside");
    std::optional<FullDisk> full;
    struct Obstacle {
      std::function<void()> begin;
      std::function<void()> end;
    };
    for (const auto& [begin, end] : {Obstacle{[&] { full.emplace(); }, [&] { full.reset(); }},
                                     Obstacle{[&] { QDir().rename(project, aside); },
                                              [&] { QDir().rename(aside, project); }}}) {
      write_foreign(path_, "a = 1\nb = 2\n");
      FileCanvas canvas(path_, {});
      begin();
      canvas.set_line(1, "lost = 1");
      QTRY_VERIFY(canvas.note().contains(path_));
      const bool is_saved = canvas.scene().saving().canvas_scene_to_py_complete();
      QTest::qWait(0);
      const QString note = canvas.note();
      end();
      QVERIFY(!is_saved);
      QVERIFY2(note.contains(path_), qPrintable(note));
      QCOMPARE(*read_file(path_), "a = 1\nb = 2\n");

      canvas.answer_note("Try again");
      QVERIFY(canvas.is_written());
      QCOMPARE(*read_file(path_), "lost = 1\nb = 2\n");
      QTRY_COMPARE(canvas.note(), "");
    }
  }

  void another_programs_change_and_typed_text_wait_for_an_answer() {
    for (const bool reads : {true, false}) {
      write_foreign(path_, "a = 1\nb = 2\n");
      FileCanvas canvas(path_, resources_);
      canvas.widget.show();
      QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
      canvas.scene().edit().enter({canvas.line(1), -1});
      QTest::keyClicks(&canvas.view(), "2");
      write_foreign(path_, "a = 1\nforeign = 1\n");
      QTRY_COMPARE(canvas.note(),
                   "tide.py was changed by another program. What you have changed is not saved.");
      QTest::keyClicks(&canvas.view(), "3 ");  // keys go where they went before
      QTest::keyClick(&canvas.view(), Qt::Key_Return);
      QTest::keyClicks(&canvas.view(), "c");
      QTest::keyClick(&canvas.view(), Qt::Key_S, Qt::ControlModifier);
      const QString typed = "a = 123 \nc\nb = 2\n";
      QCOMPARE(canvas.scene().document().text(), typed);
      QVERIFY(!canvas.is_written());
      QCOMPARE(*read_file(path_), "a = 1\nforeign = 1\n");

      canvas.answer_note(reads ? "Read the file" : "Overwrite");
      QTRY_COMPARE(canvas.note(), "");
      QVERIFY(canvas.is_written());
      QCOMPARE(*read_file(path_), reads ? "a = 1\nforeign = 1\n" : typed.toUtf8());
      QCOMPARE(canvas.scene().document().text().toUtf8(), *read_file(path_));
      if (!reads) {
        QTRY_COMPARE(canvas.messages, QStringList("Saved"));
        QCOMPARE(*read_file(*canvas.scene().saving().backup_path), "a = 1\nforeign = 1\n");
        continue;
      }
      canvas.scene().undo().undo();
      QVERIFY(canvas.is_written());
      QCOMPARE(*read_file(path_), typed.toUtf8());
      QCoreApplication::processEvents();
      QCOMPARE(canvas.messages, QStringList());  // the text that was to be saved had gone
    }
  }

  void a_question_stays_until_it_is_settled() {
    FileCanvas canvas(path_, resources_);
    write_foreign(path_, "\xff");
    canvas.set_line(1, "a = 10");
    QTRY_VERIFY(canvas.note().contains("another program"));
    canvas.answer_note("Read the file");
    QTRY_VERIFY(canvas.note().contains("no UTF-8"));
    canvas.answer_note("Overwrite");
    QTRY_COMPARE(canvas.note(), "");
    QCOMPARE(*read_file(path_), "a = 10\nb = 2\n");

    canvas.widget.show();
    write_foreign(path_, "foreign = 1\n");
    canvas.set_line(1, "a = 11");
    QTRY_VERIFY(canvas.note().contains("another program"));
    QFrame other(&canvas.widget);  // comes over it before anybody has read that
    other.resize(canvas.widget.size());
    other.show();
    QTRY_COMPARE(canvas.messages, QStringList{canvas.note()});
    canvas.scene().undo().undo();  // which leaves nothing to lose
    QTRY_COMPARE(canvas.scene().document().text(), "foreign = 1\n");
    QCOMPARE(canvas.note(), "");
  }

  void a_canvas_follows_its_file() {
    FileCanvas canvas(path_, resources_);
    canvas.scene().document().set_name({});  // as in the document that is compared
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    canvas.set_line(1, "a = 10");
    canvas.scene().edit().enter({canvas.line(2), 3});
    const LinePtr line = canvas.line(2);
    for (const char* text : {"import os\n\na = 10\nb = 2\n", "b = 2", "x = 0\r\nb = 2\r\n"}) {
      QVERIFY(canvas.is_written());
      write_foreign(path_, text);
      QTRY_COMPARE(canvas.scene().document().text(), text);
      QCOMPARE(canvas.note(), "");
      const auto cursor = canvas.scene().edit().text_cursor();
      QVERIFY(cursor && cursor->line == line && cursor->index == 3);
    }
    QCOMPARE(fault_of_undo(canvas, "a = 1\nb = 2\n"), "");
    QVERIFY(canvas.is_written());
    QCOMPARE(*read_file(path_), "x = 0\r\nb = 2\r\n");
  }

  void the_file_holds_what_the_canvas_shows() {
    FileCanvas canvas(path_, resources_);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    const auto type = [&](const char* text) { QTest::keyClicks(&canvas.view(), text); };
    const auto take_back = [&] { QTest::keyClick(&canvas.view(), Qt::Key_Backspace); };
    canvas.scene().edit().enter({canvas.line(1), -1});
    type("00");
    QTRY_COMPARE(*read_file(path_), "a = 100\nb = 2\n");  // after a pause
    QCOMPARE(canvas.widget.undo_stack.count(), 0);
    take_back();
    take_back();
    canvas.scene().edit().leave();
    QVERIFY(canvas.is_written());
    QCOMPARE(*read_file(path_), "a = 1\nb = 2\n");

    canvas.scene().edit().enter({canvas.line(1), -1});
    type("5");
    QTest::keyClick(&canvas.view(), Qt::Key_S, Qt::ControlModifier);
    QTRY_COMPARE(canvas.messages, QStringList{"Saved"});
    type("6");
    canvas.scene().undo().undo();
    QVERIFY(canvas.is_written());
    QCOMPARE(*read_file(path_), "a = 15\nb = 2\n");  // what was saved is a step of its own
  }

  void typed_lines_are_written_once_a_second_and_at_once_for_who_goes_elsewhere() {
    FileCanvas canvas(path_, resources_);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    canvas.scene().edit().enter({canvas.line(2), -1});
    QSignalSpy written(&canvas.scene().saving(), &SceneSaving::file_written);
    QElapsedTimer time;
    time.start();
    while (written.isEmpty() || time.elapsed() < 300) {
      QTest::keyClick(&canvas.view(), Qt::Key_Return);
      QTest::keyClicks(&canvas.view(), "c");
      QTest::qWait(10);
    }
    const qint64 most = 1 + time.elapsed() / 900;
    QVERIFY2(written.count() <= most, qPrintable(QString::number(written.count())));
    {
      const HangingFile hanging(path_);
      if (!hanging) QSKIP("no file can be made to hang here");
      QTest::keyClicks(&canvas.view(), "d");
      canvas.view().clearFocus();
      QTest::qWait(20);
      QVERIFY(canvas.scene().saving().is_writing());
    }
    QTRY_COMPARE(*read_file(path_), canvas.scene().document().text().toUtf8());
  }

  void what_is_typed_right_before_closing_is_on_disk() {
    {
      FileCanvas canvas(path_, resources_);
      canvas.widget.show();
      QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
      canvas.scene().edit().enter({canvas.line(2), -1});
      QTest::keyClicks(&canvas.view(), "34");
      QVERIFY(canvas.scene().saving().save_before_closing());
      QCOMPARE(*read_file(path_), "a = 1\nb = 234\n");
      canvas.set_line(1, "a = 0");
    }
    QCOMPARE(*read_file(path_), "a = 0\nb = 234\n");
  }

  void closing_tries_again_and_leaves_the_telling_to_its_caller() {
    FileCanvas canvas(path_, resources_);
    canvas.widget.show();
    write_foreign(path_, "foreign = 1\n");
    canvas.set_line(1, "own = 1");
    const Result<> saved = canvas.scene().saving().save_before_closing();
    QVERIFY(!saved && saved.error().english.contains(path_));
    QTest::qWait(0);
    QCOMPARE(canvas.messages, {});
    QVERIFY(QFile::remove(path_));
    QVERIFY(canvas.scene().saving().save_before_closing());
    QCOMPARE(*read_file(path_), "own = 1\nb = 2\n");
  }

  void closing_waits_no_longer_than_it_may() {
    FileCanvas canvas(path_, {});
    edit_on_full_disk(canvas);
    const HangingFile hanging(path_);
    if (!hanging) QSKIP("no file can be made to hang here");
    QElapsedTimer time;
    time.start();
    QVERIFY(!canvas.scene().saving().save_before_closing(QDeadlineTimer(50)));
    QVERIFY(time.elapsed() < 2000);
  }

  void a_text_counts_as_saved_only_when_it_is_on_disk() {
    FileCanvas canvas(path_, {});
    edit_on_full_disk(canvas);
    {
      const HangingFile hanging(path_);
      if (!hanging) QSKIP("no file can be made to hang here");
      for (int i = 0; i < 2; ++i) canvas.scene().saving().save();
      canvas.scene().saving().write("own = 1\nb = 2\n");  // as after a pause in typing
      QCOMPARE(canvas.messages, QStringList());
    }
    QTRY_COMPARE(canvas.messages, QStringList("Saved"));
    QCOMPARE(*read_file(path_), "own = 1\nb = 2\n");
  }

  void another_content_does_not_go_into_the_old_file() {
    FileCanvas canvas(path_, resources_);
    canvas.scene().create_canvas_scene_content_from_py("other = 1\n");
    QVERIFY(canvas.is_written());
    canvas.scene().clear();
    canvas.insert_first_line("more = 2");
    QVERIFY(canvas.is_written());
    QCOMPARE(*read_file(path_), "a = 1\nb = 2\n");
    QVERIFY(!canvas.scene().saving().save_before_closing());  // it has no place on disk
  }

  void what_was_typed_stays_with_its_own_file() {
    const QString other = folder_->filePath("other.py");
    write_foreign(other, "c = 3\n");
    for (const bool shows_other : {true, false}) {
      write_foreign(path_, "a = 1\nb = 2\n");
      FileCanvas canvas(path_, resources_);
      canvas.widget.show();
      QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
      canvas.scene().edit().enter({canvas.line(2), -1});
      QTest::keyClicks(&canvas.view(), "34");
      if (shows_other) {
        canvas.scene().saving().take_file(other, "c = 3\n");
        canvas.scene().create_canvas_scene_content_from_py("c = 3\n");
      } else {
        canvas.scene().clear();
      }
      QVERIFY(canvas.is_written());
      QCOMPARE(*read_file(path_), "a = 1\nb = 234\n");
      QCOMPARE(*read_file(other), "c = 3\n");
    }
  }

  void columns_come_back_when_the_file_is_opened_again() {
    {
      FileCanvas canvas(path_, resources_);
      canvas.scene().columns().recreate_column_group_from_line(canvas.line(2));
    }
    FileCanvas canvas(path_, resources_);
    QCOMPARE(canvas.scene().document().structure_house()->list0().size(), 2);
    canvas.insert_first_line("new = 0");
    const QStringList moved{path_, "\tcolumns\t2"};
    const QString state_file = json_file_path(resources_, path_);
    QTRY_COMPARE(structure_list_readin(state_file, path_), moved);

    // This path makes the same name, and has nothing to store.
    const QString twin = folder_->filePath("project_tide.py");
    QCOMPARE(json_file_path(resources_, twin), state_file);
    write_foreign(twin, "a = 1\n");
    FileCanvas(twin, resources_).set_line(1, "a = 2");
    QCOMPARE(structure_list_readin(state_file, path_), moved);
  }

  void a_canvas_without_a_file_takes_the_chosen_one_and_copies_go_elsewhere() {
    TestCanvas canvas("a = 1\n");
    QVERIFY(!canvas.scene().saving().canvas_scene_to_py_complete());
    choose(canvas, folder_->filePath("first"));
    const QString first = folder_->filePath("first.py");
    QTRY_COMPARE(canvas.scene().pyfile_path, first);
    QCOMPARE(*read_file(first), "a = 1\n");
    QCOMPARE(canvas.widget.windowTitle(), "first.py");
    QCOMPARE(canvas.line(0)->text_find(), u"first.py");

    canvas.scene().saving().canvas_scene_to_another_py();
    choose(canvas, folder_->filePath("copy.py"));
    QTRY_COMPARE(read_file(folder_->filePath("copy.py")).value_or({}), "a = 1\n");
    QCOMPARE(canvas.scene().pyfile_path, first);
    QTRY_COMPARE(canvas.messages,
                 QStringList({"Saved as " + first, "Saved as " + folder_->filePath("copy.py")}));
  }

  void the_user_goes_on_while_a_slow_disk_takes_the_chosen_file() {
    TestCanvas canvas("a = 1\n");
    canvas.scene().saving().canvas_scene_to_another_py();
    {
      const HangingFile hanging(path_);
      if (!hanging) QSKIP("no file can be made to hang here");
      QTRY_VERIFY(canvas.widget.findChild<QFileDialog*>());
      auto* dialog = canvas.widget.findChild<QFileDialog*>();
      emit dialog->fileSelected(path_);
      dialog->reject();
      QCOMPARE(canvas.messages, {});  // it has not been waited for
      canvas.scene().edit().enter({canvas.line(1), -1});
      canvas.scene().item_in_edit()->insert_text("2");
    }
    QTRY_COMPARE(canvas.scene().pyfile_path, path_);
    QCOMPARE(canvas.scene().edit().text_cursor(), LineCursor({canvas.line(1), 6}));
    QVERIFY(canvas.scene().saving().finish_writing());
    QCOMPARE(*read_file(path_), "a = 12\n");
  }

 private:
  // Leaves a text that is not saved.
  static void edit_on_full_disk(FileCanvas& canvas) {
    const FullDisk full;
    canvas.set_line(1, "own = 1");
    QVERIFY(!canvas.is_written());
  }

  // A new file.
  static void choose(const TestCanvas& canvas, const QString& path) {
    const auto dialog = [&canvas] { return canvas.widget.findChild<QFileDialog*>(); };
    QTRY_VERIFY(dialog() && dialog()->isVisible());
    dialog()->findChild<QLineEdit*>()->setText(path);
    QMetaObject::invokeMethod(dialog(), "accept");
    QTRY_VERIFY(!dialog());
  }

  std::unique_ptr<QTemporaryDir> folder_;
  QString path_;
  QString resources_;
};

const AddTest<SceneSavingTest> add("scene_saving_test");
#include "scene_saving_test.moc"
