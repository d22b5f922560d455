#include "canvas/folders/folder_scene.h"

#include <QContextMenuEvent>
#include <QLineEdit>
#include <QLoggingCategory>
#include <QScrollBar>
#include <QThreadPool>

#include "base/files.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/listening_canvas.h"
#include "test_registry.h"

namespace {

void make_files(const QString& folder, const QStringList& names) {
  for (const QString& name : names) {
    const QString path = folder + '/' + name;
    if (!QDir().mkpath(QFileInfo(path).path()) || (!name.endsWith('/') && !write_file(path, "")))
      qFatal("no file");
  }
}

// The folder canvas of a project with these files.
struct Folders {
  explicit Folders(const QStringList& names) {
    make_files(path, names);
    view.resize(300, 400);
    view.show();
    if (!QTest::qWaitForWindowActive(&view)) qFatal("no window");
    scene.read_in_folder(path);
    finish_reading();
  }
  static void finish_reading() {
    for (int reading = 0; reading < 2; ++reading) {  // the second one for what was wanted meanwhile
      QThreadPool::globalInstance()->waitForDone();
      QCoreApplication::processEvents();
    }
  }

  FolderRowPtr row(const QString& name) const {
    const auto has_name = [&name](const FolderRowPtr& row) { return row->source() == name; };
    return *std::ranges::find_if(scene.list0(), has_name);
  }
  QPoint place_of(const QString& name) const {
    return view.mapFromScene(row(name)->x + 50, row(name)->y + row(name)->h / 2);
  }
  void click(const QString& name) {
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, place_of(name));
    finish_reading();
  }
  void ask_for_menu(QContextMenuEvent::Reason reason, const QPoint& place) {
    QContextMenuEvent event(reason, place, view.viewport()->mapToGlobal(place));
    QCoreApplication::sendEvent(view.viewport(), &event);
  }
  QString current() const { return scene.posline ? scene.posline->source() : QString(); }
  // The names with "+" before closed folders and "-" before open ones, indented by two.
  QString rows() const {
    QStringList lines;
    for (const FolderRowPtr& row : scene.list0())
      lines += QString(2 * row->level, ' ') +
               (row->is_folder ? row->icon_is_right ? "+" : "-" : "") + row->source();
    return lines.join('\n');
  }

  const QTemporaryDir folder;
  const QString path = folder.filePath("tides");
  ListeningCanvas canvas;
  CanvasView view{canvas.host()};
  FolderScene scene{canvas.host(), &view};
};

}  // namespace

class FolderSceneTest : public QObject {
  Q_OBJECT
 private slots:
  // The icons are in a folder above this one.
  void initTestCase() { QLoggingCategory::setFilterRules("qt.svg=false"); }

  void shows_folders_before_files_by_name() {
    const Folders folders({"b.py", "A.txt", "a10/x.py", "Z/", ".git/x", ".env", "__pycache__/x",
                           "a/", " c", "海.py"});
    QCOMPARE(folders.rows(), "-tides\n  +a\n  +a10\n  +Z\n   c\n  A.txt\n  b.py\n  海.py");
  }

  void a_click_opens_a_file_and_opens_or_closes_a_folder() {
    Folders folders({"a/b/c.py", "d.py"});
    QStringList files;
    connect(&folders.scene, &FolderScene::file_chosen, this,
            [&files](const QString& path) { files += path; });
    folders.click("a");
    folders.click("b");
    folders.click("c.py");
    QCOMPARE(folders.rows(), "-tides\n  -a\n    -b\n      c.py\n  d.py");
    QCOMPARE(files, QStringList(folders.path + "/a/b/c.py"));
    folders.click("a");
    QCOMPARE(folders.rows(), "-tides\n  +a\n  d.py");
    folders.click("a");
    QTest::mouseDClick(folders.view.viewport(), Qt::LeftButton, {}, folders.place_of("a"));
    Folders::finish_reading();
    QCOMPARE(folders.rows(), "-tides\n  -a\n    -b\n      c.py\n  d.py");
  }

  void reading_again_leaves_what_is_seen() {
    QStringList names{"a/b.py"};
    for (int number = 100; number < 200; ++number) names += QString::number(number);
    Folders folders(names);
    folders.click("a");
    folders.scene.mark_file(folders.path + "/150");
    QTest::keyClick(&folders.view, Qt::Key_End);
    QScrollBar& bar = *folders.view.verticalScrollBar();
    const int place = bar.value();
    QVERIFY(place > 0);

    int readings = 0;
    connect(&folders.scene, &FolderScene::folder_read, this, [&readings] { ++readings; });
    const auto read_again = [&folders] {
      folders.scene.read_in_folder(folders.path);
      Folders::finish_reading();
    };
    const FolderRowPtr row = folders.row("199");
    read_again();
    QCOMPARE(readings, 0);
    QCOMPARE(folders.row("199"), row);

    make_files(folders.path, {"a/c.py", "200"});
    read_again();
    QCOMPARE(readings, 1);
    QVERIFY(folders.rows().startsWith("-tides\n  -a\n    b.py\n    c.py\n  100\n"));
    QCOMPARE(bar.value(), place);
    QCOMPARE(folders.current(), "199");
    QVERIFY(QFile::remove(folders.path + "/199"));
    read_again();
    QCOMPARE(folders.current(), "200");
  }

  void follows_what_others_do_in_open_folders() {
    Folders folders({"a/", "c.py"});
    folders.click("a");
    make_files(folders.path, {"a/b.py"});
    QTRY_COMPARE(folders.rows(), "-tides\n  -a\n    b.py\n  c.py");
    QVERIFY(QFile::rename(folders.path + "/a/b.py", folders.path + "/d.py"));
    QTRY_COMPARE(folders.rows(), "-tides\n  -a\n  c.py\n  d.py");

    QTimer other_program;
    connect(&other_program, &QTimer::timeout, this, [&folders] {
      make_files(folders.path, {"data.db"});
      QFile::remove(folders.path + "/data.db");
    });
    other_program.start(100);
    make_files(folders.path, {"new.py"});
    QTRY_VERIFY(folders.rows().endsWith("\n  new.py"));
  }

  void what_is_new_is_brought_into_sight() {
    QStringList names{"a/b/new.py"};
    for (int number = 100; number < 200; ++number) names += "a/b/" + QString::number(number);
    Folders folders(names);
    folders.click("tides");
    folders.scene.show_path(folders.path + "/a/b/new.py");
    Folders::finish_reading();
    QCOMPARE(folders.current(), "new.py");
    QVERIFY(folders.view.viewport()->rect().contains(folders.place_of("new.py")));
  }

  void tells_once_that_a_folder_cannot_be_read() {
    Folders folders({"a.py"});
    QVERIFY(QDir(folders.path).removeRecursively());
    for (int time = 0; time < 2; ++time) {
      folders.scene.read_in_folder(folders.path);
      Folders::finish_reading();
      QCOMPARE(folders.rows(), "+tides");
      QCOMPARE(folders.canvas.messages,
               QStringList("Could not read the folder " + folders.path + '.'));
    }
    make_files(folders.path, {"b.py"});  // as when it is fetched anew
    folders.scene.read_in_folder(folders.path);
    Folders::finish_reading();
    QCOMPARE(folders.rows(), "-tides\n  b.py");
  }

  void the_newest_request_wins() {
    Folders folders({"a.py"});
    const QString other = folders.folder.filePath("other");
    make_files(other, {"b.py", "c/d.py"});
    folders.scene.read_in_folder(other);
    folders.scene.open_folder_state({other + "/c"});
    folders.scene.read_in_folder(folders.path);
    folders.scene.read_in_folder(other + '/');
    Folders::finish_reading();
    QCOMPARE(folders.rows(), "-other\n  -c\n    d.py\n  b.py");
  }

  void links_to_folders_around_them_do_no_harm() {
    Folders folders({"a/b.py"});
    QVERIFY(QFile::link(folders.path, folders.path + "/a/up"));
    folders.scene.open_folder_state({folders.path + "/a", folders.path + "/a/up"});
    Folders::finish_reading();
    QCOMPARE(folders.rows(), "-tides\n  -a\n    -up\n      +a\n    b.py");
  }

  void keys_lead_through_the_rows() {
    Folders folders({"a/b.py", "c.py"});
    struct Case {
      int key;
      QString current;
      QString rows = "-tides\n  -a\n    b.py\n  c.py";
    };
    const QString closed = "-tides\n  +a\n  c.py";
    QCOMPARE(folders.current(), "tides");
    const Case cases[] = {{Qt::Key_Down, "a", closed},
                          {Qt::Key_Right, "a"},
                          {Qt::Key_Down, "b.py"},
                          {Qt::Key_PageDown, "c.py"},
                          {Qt::Key_Down, "c.py"},
                          {Qt::Key_Up, "b.py"},
                          {Qt::Key_Left, "a"},
                          {Qt::Key_Left, "a", closed},
                          {Qt::Key_Left, "tides", closed},
                          {Qt::Key_End, "c.py", closed},
                          {Qt::Key_Return, "c.py", closed},
                          {Qt::Key_Home, "tides", closed},
                          {Qt::Key_Return, "tides", "+tides"}};
    QString file;
    connect(&folders.scene, &FolderScene::file_chosen, this,
            [&file](const QString& path) { file = path; });
    for (const auto& [key, current, rows] : cases) {
      QTest::keyClick(&folders.view, Qt::Key(key));
      Folders::finish_reading();
      QCOMPARE(folders.current(), current);
      QCOMPARE(folders.rows(), rows);
    }
    QCOMPARE(file, folders.path + "/c.py");
  }

  void a_menu_is_for_the_row_that_shows_as_chosen() {
    Folders folders({"a.py", "b.py"});
    FolderRowPtr row;
    QPoint place;
    connect(&folders.scene, &FolderScene::menu_wanted, this,
            [&](const FolderRowPtr& wanted, const QPoint& screen_place) {
              row = wanted;
              place = folders.view.viewport()->mapFromGlobal(screen_place);
            });
    const auto ground_of = [&folders](const QString& name) {
      const QPoint beside(250, folders.place_of(name).y());
      return QColor(folders.view.viewport()->grab().toImage().pixelColor(beside));
    };
    const QPoint below(50, 300);
    folders.ask_for_menu(QContextMenuEvent::Keyboard, below);
    QCOMPARE(row, folders.row("tides"));
    const double y = folders.view.mapToScene(place).y();
    QVERIFY(row->y < y && y < row->bottom());
    folders.ask_for_menu(QContextMenuEvent::Mouse, folders.place_of("b.py"));
    QCOMPARE(row, folders.row("b.py"));
    QCOMPARE(place, folders.place_of("b.py"));
    folders.ask_for_menu(QContextMenuEvent::Mouse, below);
    QCOMPARE(row, folders.row("b.py"));
    QCOMPARE(place, below);
    QCOMPARE(ground_of("b.py"), QColor(chosen_row_color));
    QCOMPARE(ground_of("a.py"), QColor(desk_color));

    folders.scene.mark_file(folders.path + "/b.py");
    QLineEdit other(&folders.view);
    other.show();
    other.setFocus();
    QCOMPARE(ground_of("b.py"), QColor(front_row_color));
  }

  void spoken_numbers_choose_the_rows_in_sight() {
    QStringList names;
    for (int number = 100; number < 200; ++number) names += QString::number(number);
    Folders folders(names);
    folders.view.resize(300, 1000);
    folders.view.verticalScrollBar()->setValue(int(10.3 * folders.row("100")->h * 0.85));
    QLineEdit other(&folders.view);
    other.show();
    other.setFocus();
    const auto picture = [&folders] { return folders.view.viewport()->grab().toImage(); };
    const QImage quiet = picture();
    QVERIFY(!folders.scene.choose_by_label(1));

    folders.canvas.numbers = VoiceInput::Numbered::Folders;
    QVERIFY(picture() != quiet);
    bool has_opened = false;
    connect(&folders.scene, &FolderScene::file_chosen, this, [&] { has_opened = true; });
    const std::pair<int, QString> rows[] = {{1, "109"},  {9, "117"},  {21, "118"}, {29, "126"},
                                            {41, "127"}, {49, "135"}, {51, "136"}, {54, "139"}};
    for (const auto& [label, name] : rows) {
      QVERIFY(folders.scene.choose_by_label(label));
      QCOMPARE(folders.current(), name);
      const QPoint beside(280, folders.place_of(name).y());
      QCOMPARE(picture().pixelColor(beside), QColor(chosen_row_color));
    }
    for (const int other_command : {0, 10, 31, 39, 50, 55, 56, 71})
      QVERIFY(!folders.scene.choose_by_label(other_command));
    QCOMPARE(folders.current(), "139");
    QVERIFY(!has_opened);

    QString menu;
    connect(&folders.scene, &FolderScene::menu_wanted, this,
            [&menu](const FolderRowPtr& row) { menu = row->source(); });
    QVERIFY(folders.scene.show_menu());
    QCOMPARE(menu, "139");
    folders.scene.posline = nullptr;
    QVERIFY(!folders.scene.show_menu());
    folders.canvas.numbers = VoiceInput::Numbered::Lines;
    QCOMPARE(picture(), quiet);
  }

  void the_wheel_scrolls_wherever_the_pointer_is() {
    QStringList names;
    for (int number = 0; number < 100; ++number) names += QString::number(number);
    Folders folders(names);
    QWidget* viewport = folders.view.viewport();
    const QPoint right_edge(viewport->width() - 5, 50);
    QWheelEvent event(right_edge, viewport->mapToGlobal(right_edge), {}, {0, -120}, {}, {},
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(viewport, &event);
    QVERIFY(folders.view.verticalScrollBar()->value() > 0);
  }

  void long_names_can_be_reached() {
    const QString name(80, u'海');
    Folders folders({"a.py"});
    QScrollBar& bar = *folders.view.horizontalScrollBar();
    QCOMPARE(bar.maximum(), 0);
    make_files(folders.path, {name});
    folders.scene.read_in_folder(folders.path);
    Folders::finish_reading();
    bar.setValue(bar.maximum());
    QVERIFY(folders.view.visible_scene_rect().right() > folders.row(name)->right());
    folders.ask_for_menu(QContextMenuEvent::Mouse, QPoint(50, folders.place_of(name).y()));
    QCOMPARE(folders.current(), name);
    QCOMPARE(bar.value(), bar.maximum());
  }
};

const AddTest<FolderSceneTest> add("folder_scene_test");
#include "folder_scene_test.moc"
