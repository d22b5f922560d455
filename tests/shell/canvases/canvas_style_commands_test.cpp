#include "shell/canvases/canvas_style_commands.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QFontDialog>
#include <QInputDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/picture_item.h"
#include "canvas/windows/scene_json.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

namespace {

// A window with one canvas: a line of code with a picture at its end.
struct TestWindow : QWidget {
  TestWindow() {
    host.state.pics_path = folder.filePath("pictures");
    (new QVBoxLayout(this))->addWidget(&mdi_area);
    show();
    canvas = registry.create_new_canvas(false, true);
    const QString text = "x = 'a' + logo\ny = 2\n";
    scene().saving().take_file(path("tide.py"), text);
    scene().create_canvas_scene_content_from_py(text);
    QPixmap picture(40, 50);
    picture.fill(Qt::white);
    if (!write_file(path("tide.py"), text.toUtf8()) || !picture.save(path("logo.png")) ||
        !scene().pictures().insert_picture(path("logo.png"), line(1), 10))
      qFatal("no test files");
  }

  CanvasScene& scene() { return *canvas->canvas_scene(); }
  LinePtr line(int number) { return scene().document().get_item_line_by_lineno_in_pyfile(number); }
  QString path(const QString& name) const { return folder.filePath(name); }

  template <typename Dialog>
  Dialog& dialog() {
    return *findChild<Dialog*>();
  }
  void close_dialog(bool accept) {
    QDialog& open = dialog<QDialog>();
    accept ? open.accept() : open.reject();
    QCoreApplication::sendPostedEvents(&open, QEvent::DeferredDelete);
  }
  // What the user is told, and the end of it.
  QString take_message() {
    const std::unique_ptr<QMessageBox> box(findChild<QMessageBox*>());
    return box ? box->text() : QString();
  }

  const QTemporaryDir folder;
  TestHost host{*this};
  CanvasMdiArea mdi_area{{}};
  FileTabBar tab_bar;
  CanvasRegistry registry{host, mdi_area, tab_bar};
  CanvasStyleCommands commands{registry, host, host.messenger};
  QPointer<CanvasWidget> canvas;
};

using Command = void (CanvasStyleCommands::*)();

struct StyleCase {
  const char* name;
  Command command;
  const char* tip;  // without an item
  QVariant value;
  void (*choose)(TestWindow& window, const QVariant& value);
  QVariant (*look)(const CanvasItem& item);
};

void choose_number(TestWindow& window, const QVariant& value) {
  window.dialog<QInputDialog>().setDoubleValue(value.toDouble());
}

const StyleCase style_cases[] = {
    {"scale", &CanvasStyleCommands::scale_item, "Please first choose one item to scale.", -1.5,
     choose_number, [](const CanvasItem& item) -> QVariant { return item.graphics().scale(); }},
    {"colour", &CanvasStyleCommands::set_item_color, "Please first choose one item.",
     QColor(255, 0, 0, 128),
     [](TestWindow& window, const QVariant& value) {
       window.dialog<QColorDialog>().setCurrentColor(value.value<QColor>());
     },
     [](const CanvasItem& item) -> QVariant {
       return item.item_type == CanvasItem::Code
                  ? static_cast<const CanvasCodeLineItem&>(item).defaultTextColor()
                  : static_cast<const PictureItem&>(item).color();
     }},
    {"font", &CanvasStyleCommands::set_text_item_font, "Please first choose one text item.", 40,
     [](TestWindow& window, const QVariant& value) {
       window.dialog<QFontDialog>().setCurrentFont(QFont("Sans", value.toInt()));
     },
     [](const CanvasItem& item) -> QVariant {
       return static_cast<const CanvasCodeLineItem&>(item).font().pointSize();
     }},
    {"opacity", &CanvasStyleCommands::show_change_opacity_dialog, "Please first choose one item.",
     0.5, choose_number,
     [](const CanvasItem& item) -> QVariant { return item.graphics().opacity(); }},
};

}  // namespace

class CanvasStyleCommandsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_chosen_item_gets_the_chosen_look() {
    for (const auto& [name, command, tip, value, choose, look] : style_cases) {
      TestWindow window;
      const auto run = [&, command = command] { (window.commands.*command)(); };
      QVERIFY(QTest::qWaitForWindowActive(&window));
      window.scene().setFocusItem(nullptr);
      run();
      QCOMPARE(window.take_message(), tip);
      for (const int index : {1, 0}) {  // the picture and the code before it
        CanvasItem* item = window.scene().items_of(window.line(1))[index];
        item->graphics().setFocus();
        run();
        if (command == &CanvasStyleCommands::set_text_item_font &&
            item->item_type == CanvasItem::Picture) {
          QCOMPARE(window.take_message(), tip);
          continue;
        }
        const QVariant old_value = look(*item);
        choose(window, value);
        window.close_dialog(false);
        QCOMPARE(look(*item), old_value);
        run();
        choose(window, value);
        window.close_dialog(true);
        QVERIFY2(look(*item) == value, name);
        QVERIFY2(look(*ScenePictures::deepcopy_item(*item)) == value, name);
      }
      QVERIFY(window.line(2)->top() >= window.line(1)->top() + window.line(1)->h);
      run();
      choose(window, value);
      delete window.canvas;
      window.close_dialog(true);
    }
  }

  void a_canvas_is_written_into_the_chosen_file() {
    struct {
      Command command;
      QString file;
      std::function<QString(CanvasScene&)> content;
    } const cases[] = {
        {&CanvasStyleCommands::save_json_as, "canvas.json", &canvas_scene_to_json},
        {&CanvasStyleCommands::save_structure, "structure.json",
         [](CanvasScene& scene) { return scene.saving().structure_list.join('\n'); }},
    };
    TestWindow window;
    window.scene().columns().recreate_column_group_from_line(window.line(2));
    for (const auto& [command, file, content] : cases) {
      for (const QString folder : {"", "missing/"}) {
        const QString path = window.path(folder + file);
        window.canvas->current_json_save_path.clear();
        (window.commands.*command)();
        emit window.dialog<QFileDialog>().fileSelected(path);
        window.close_dialog(false);
        if (folder.isEmpty()) {
          QTRY_COMPARE(read_text(path).value_or({}), content(window.scene()));
          QVERIFY(!content(window.scene()).isEmpty());
        } else {
          QTRY_VERIFY(window.findChild<QMessageBox*>());
          QVERIFY(window.take_message().contains(path));
        }
      }
    }
  }

  void an_emptied_canvas_leaves_its_file_alone() {
    TestWindow window;
    QVERIFY(QTest::qWaitForWindowActive(&window));
    window.scene().edit().enter({window.line(2), -1});
    QTest::keyClicks(window.canvas->focusWidget(), "3");
    QVERIFY(window.commands.save_json());
    QCOMPARE(*read_file(window.path("tide.py")), "x = 'a' + logo\ny = 23\n");
    window.commands.clear();
    QVERIFY(window.scene().document().text().isEmpty());
    QCOMPARE(window.tab_bar.tabText(0), "Canvas");
    QCOMPARE(window.canvas->sub_window->windowTitle(), "Canvas");
    window.scene().saving().canvas_scene_to_py_complete(false);
    QCOMPARE(*read_file(window.path("tide.py")), "x = 'a' + logo\ny = 23\n");
  }

  void a_new_canvas_waits_for_the_text_to_be_saved() {
    struct {
      bool has_file;
      QMessageBox::StandardButton answer;  // none when there is no question
      bool is_new;
    } const cases[] = {{true, QMessageBox::NoButton, true},
                       {false, QMessageBox::Cancel, false},
                       {false, QMessageBox::Yes, false},  // asks for a name
                       {false, QMessageBox::No, true}};
    for (const auto& [has_file, answer, is_new] : cases) {
      TestWindow window;
      if (!has_file) window.scene().saving().take_file({}, {});
      window.commands.new_file();
      if (answer != QMessageBox::NoButton) window.dialog<QMessageBox>().button(answer)->click();
      QVERIFY(!window.findChild<QMessageBox*>() || !window.dialog<QMessageBox>().isVisible());
      QCOMPARE(window.scene().document().text().isEmpty(), is_new);
      QCOMPARE(window.canvas->undo_stack.count() == 0, is_new);
      QCOMPARE(window.canvas->findChild<QDialog*>() != nullptr, is_new);
    }
  }

  void a_canvas_comes_back_from_its_json_file() {
    TestWindow window;
    QVERIFY(QTest::qWaitForWindowActive(&window));
    const QString text = window.scene().document().text();
    const QString json = canvas_scene_to_json(window.scene());
    const auto import = [&window](const QByteArray& content) {
      QVERIFY(write_file(window.path("canvas.json"), content));
      window.commands.import_file();
      emit window.dialog<QFileDialog>().fileSelected(window.path("canvas.json"));
      window.close_dialog(false);
    };
    window.scene().undo().record(SceneUndo::Kind::replace_content_of_lines, [&] {
      window.scene().document().set_text(window.line(1), "def f():");
      window.scene().document().set_text(window.line(2), "    y = 3");
    });
    window.scene().edit().enter({window.line(2), -1});
    const QString changed = window.scene().document().text();
    for (const char* wrong :
         {"", "{}", "[1]", "\xff", R"({"items": [{"type": "line", "text": "a\nb"}]})"}) {
      import(wrong);
      QTRY_VERIFY(window.findChild<QMessageBox*>());
      QVERIFY(window.take_message().startsWith("File Open Error: "));
      QCOMPARE(window.scene().document().text(), changed);
      QVERIFY(window.scene().sceneRect().contains(window.line(2)->left(), window.line(2)->top()));
    }
    import(json.toUtf8());
    QTRY_COMPARE(window.scene().document().text(), text);
    QCOMPARE(canvas_scene_to_json(window.scene()), json);
    window.scene().undo().undo();
    QCOMPARE(window.scene().document().text(), changed);
    QVERIFY(window.commands.save_json());
    QCOMPARE(*read_file(window.path("tide.py")), changed);
  }

  void knows_the_pictures_of_the_picture_folder() {
    TestWindow window;
    const QString& folder = window.host.state.pics_path;
    window.commands.load_pics_to_index();
    QTRY_VERIFY(QFileInfo(folder).isDir());
    for (const char* name : {"a.b.PNG", "c.webp", "d.txt", "e.gif"})
      QVERIFY(QFile::copy(window.path("logo.png"), folder + '/' + name));
    window.commands.load_pics_to_index();
    window.commands.add_pics_in_folder_to_cache();
    QTRY_COMPARE(window.commands.pics_names_list_to_code, QStringList({"a.b.PNG", "e.gif"}));
    QTRY_COMPARE(window.commands.pixmap_dict.size(), 2);
    QCOMPARE(window.commands.pixmap_dict["a.b"].size(), QSize(40, 50));
  }
};

const AddTest<CanvasStyleCommandsTest> add("canvas_style_commands_test");
#include "canvas_style_commands_test.moc"
