#include "canvas/editing/scene_pictures.h"

#include <QFileDialog>

#include "base/files.h"
#include "canvas/items/canvas_animated_image_item.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/test_items.h"
#include "canvas/typing.h"
#include "test_registry.h"

namespace {

// Pictures stand in brackets: "x = [logo]"
QString shown(const std::vector<CanvasItemPtr>& items) {
  QString text;
  for (const CanvasItemPtr& item : items)
    text += item->item_type == CanvasItem::Picture ? '[' + item->toPlainText() + ']'
                                                   : item->toPlainText();
  return text;
}

QString shown(const LinePtr& line) {
  return LineItems::has_items(*line) ? shown(find_record(*line)->items)
                                     : line->text_find().toString();
}

std::vector<CanvasItemPtr> items_of(const QString& text) {
  std::vector<CanvasItemPtr> items;
  for (const QString& piece : text.split('[')) {
    const QStringList parts = piece.split(']');
    if (parts.size() > 1) items.emplace_back(new CanvasPixmapItem("", parts[0], QPixmap(9, 9)));
    items.emplace_back(new CanvasCodeLineItem(parts.last()));
  }
  return items;
}

}  // namespace

class ScenePicturesTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_.emplace();
    QPixmap pixmap(40, 50);
    pixmap.fill(Qt::green);
    for (const char* name : {"logo.png", "猫.PNG", "my logo.png", "class.png", "2d.png"})
      QVERIFY(pixmap.save(folder_->filePath(name), "PNG"));
    QVERIFY(write_file(folder_->filePath("wave.gif"), moving_gif()));
    QVERIFY(write_file(folder_->filePath("broken.png"), "no picture"));
  }

  void pictures_follow_their_names_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("after");
    const std::array<QString, 3> rows[] = {
        {"a = [logo]", "long_name = logo + 1", "long_name = [logo] + 1"},
        {"[logo].x", "print(logo)", "print([logo])"},
        {"logo = [logo]", "logo2 = logo", "logo2 = [logo]"},
        {"[logo] = logo", "x = logo", "x = logo"},
        {"[logo] + [cat]", "cat", "[cat]"},
        {"[logo] + [logo]", "logo", "[logo]"},
        {"[cat] + [logo]", "logo + cat", "logo + [cat]"},
        {"[猫].x", "a = 猫.x", "a = [猫].x"},
        {"[logo]", "my_logo", "my_logo"},
        {"[logo]", "logo2", "logo2"},
        {"[logo]", "é_logo logo", "é_logo [logo]"},
        {"x[logo]", "xlogo", "x[logo]"},  // typed beside it, and a blank may follow
        {"[logo]", "", ""},
    };
    for (const auto& [before, text, after] : rows)
      QTest::addRow("%s -> %s", qPrintable(before), qPrintable(text)) << before << text << after;
  }

  void pictures_follow_their_names() {
    QFETCH(QString, before);
    QFETCH(QString, text);
    const std::vector<CanvasItemPtr> items = items_for_text(text, items_of(before));
    QTEST(shown(items), "after");
    // One can type before, between and behind pictures.
    for (size_t i = 0; i < items.size(); ++i)
      QCOMPARE(items[i]->item_type, i % 2 ? CanvasItem::Picture : CanvasItem::Code);
  }

  void a_picture_goes_where_the_cursor_is_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<int>("index");
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("message");
    QTest::newRow("end") << "logo.png" << 7 << "x = a+1 [logo]"
                         << "";
    QTest::newRow("between") << "猫.PNG" << 6 << "x = a+[猫] 1"
                             << "";
    QTest::newRow("in a word") << "wave.gif" << 0 << "[wave] x = a+1"
                               << "";
    QTest::newRow("no name") << "my logo.png" << 7 << "x = a+1"
                             << "my logo.png can't stand";
    QTest::newRow("keyword") << "class.png" << 7 << "x = a+1"
                             << "class.png can't stand";
    QTest::newRow("digit") << "2d.png" << 7 << "x = a+1"
                           << "2d.png can't stand";
    QTest::newRow("broken") << "broken.png" << 7 << "x = a+1"
                            << "broken.png has no picture";
  }

  void a_picture_goes_where_the_cursor_is() {
    QFETCH(QString, file);
    QFETCH(int, index);
    QFETCH(QString, line);
    QFETCH(QString, message);
    TestCanvas canvas("x = a+1\ny = 2\n");
    ScenePictures& pictures = canvas.scene().pictures();
    QCOMPARE(pictures.insert_picture(folder_->filePath(file), canvas.line(1), index),
             message.isEmpty());
    QCOMPARE(shown(canvas.line(1)), line);
    QCOMPARE(canvas.scene().document().text(), QString(line).remove('[').remove(']') + "\ny = 2\n");
    QCOMPARE(canvas.messages.value(0).first(message.size()), message);
  }

  void typing_goes_on_when_pictures_take_the_house_of_a_header_away() {
    TestCanvas canvas("def f(logo):\n    x\n");
    canvas.host().state.pics_path = folder_->path();
    show(canvas);
    put_cursor(canvas, "^def f(logo):\n    x\n");
    type(canvas.view(), "y");  // the house stays until the line is left
    canvas.scene().pictures().All_instead_line_use_pic_item();
    QTRY_COMPARE(shown(canvas.line(1)), "ydef f([logo]):");
    type(canvas.view(), "z");
    QCOMPARE(text_with_cursor(canvas.scene()), "yz|def f(logo):\n    x\n");

    canvas.scene().create_canvas_scene_content_from_py("def f():\n    x\n");
    put_cursor(canvas, "^def f():\n    x\n");
    const LinePtr name_line = canvas.line(1)->house()->name_line();
    QVERIFY(canvas.scene().pictures().insert_picture(folder_->filePath("logo.png"), name_line, 0));
    type(canvas.view(), "<End>y");
    QCOMPARE(text_with_cursor(canvas.scene()), "logo def f():y|\n    x\n");
  }

  void a_large_picture_gets_smaller() {
    const QString path = folder_->filePath("large.png");
    QVERIFY(QPixmap(400, 300).save(path));
    TestCanvas canvas("x\n");
    QVERIFY(canvas.scene().pictures().insert_picture(path, canvas.line(1), 1));
    const QSize size = *LineItems::size_with_pictures(*canvas.line(1));
    QVERIFY(size.height() <= 100 && size.width() > 100);

    const QByteArray high_gif = moving_gif().replace(8, 2, "\x90\x01");  // 4 x 400
    QVERIFY(write_file(folder_->filePath("high.gif"), high_gif));
    CanvasAnimatedImageItem item(folder_->filePath("high.gif"));
    for (int frame = 0; frame < 3; ++frame) {
      QCOMPARE(item.boundingRect().size(), QSizeF(1, 100));
      QCOMPARE(item.pixmap.size(), QSize(1, 100));
      item.update_gif_timer();
    }
  }

  void a_second_picture_leaves_the_first_alone() {
    TestCanvas canvas("logo\n");
    ScenePictures& pictures = canvas.scene().pictures();
    const LinePtr line = canvas.line(1);
    const QString logo = folder_->filePath("logo.png");
    QVERIFY(pictures.insert_picture(logo, line, 2));  // its name is there already
    QCOMPARE(shown(line), "[logo]");
    QVERIFY(pictures.insert_picture(folder_->filePath("wave.gif"), line, 0));
    QVERIFY(pictures.insert_picture(logo, line, 99));
    QCOMPARE(shown(line), "[wave] [logo] [logo]");
    canvas.scene().document().set_text(line, "f(logo, wave)");
    canvas.scene().changed_layer_lists_check_subitems_and_boundary();
    QCOMPARE(shown(line), "f(logo, [wave])");
  }

  void one_can_click_before_and_behind_a_picture() {
    TestCanvas canvas("logo\n");
    const LinePtr line = canvas.line(1);
    QVERIFY(canvas.scene().pictures().insert_picture(folder_->filePath("logo.png"), line, 0));
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    const std::pair<double, int> presses[] = {
        {line->left() - 20, 0}, {line->left() + 20, 1}, {line->left() + 60, 2}};
    for (const auto& [x, item] : presses) {
      const QPoint place = canvas.view().mapFromScene(QPointF(x, line->top() + 45));
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {}, place);
      QCOMPARE(canvas.scene().focusItem(), &canvas.scene().items_of(line)[item]->graphics());
    }
  }

  void a_taken_picture_comes_back_to_its_place() {
    TestCanvas canvas("x = \n");
    ScenePictures& pictures = canvas.scene().pictures();
    const LinePtr line = canvas.line(1);
    QVERIFY(pictures.insert_picture(folder_->filePath("logo.png"), line, 4));
    for (const char* text : {"x = logo + 1", "x =  + 1", "x"}) {
      std::vector<CanvasItemPtr> items = std::exchange(record_of(*line).items, {});
      CanvasItemPtr picture = std::move(take_pictures(items).begin()->second);
      canvas.scene().removeItem(&picture->graphics());
      canvas.scene().document().set_text(line, text);
      pictures.recover_insert_pixmap_item(std::move(picture));
      QCOMPARE(shown(line), text == QString("x") ? "x [logo]" : "x = [logo] + 1");
    }
  }

  void the_folder_shows_all_its_pictures_and_all_texts_again() {
    const QString text =
        "def wave(logo):\n    return logo.my_logo, broken, 猫  # logo\nlogos = 1\n";
    TestCanvas canvas(text);
    ScenePictures& pictures = canvas.scene().pictures();
    canvas.host().state.pics_path = folder_->path();
    const auto lines = [&canvas] {
      return QStringList{shown(canvas.line(1)), shown(canvas.line(1)->house()->name_line()),
                         shown(canvas.line(2)), shown(canvas.line(3))};
    };
    const QStringList texts{"def wave(logo):", "def wave(logo):",
                            "return logo.my_logo, broken, 猫  # logo", "logos = 1"};
    const QStringList with_pictures{"def [wave]([logo]):", "def [wave]([logo]):",
                                    "return [logo].my_logo, broken, [猫]  # [logo]", "logos = 1"};
    for (const QStringList& expected : {with_pictures, texts, with_pictures}) {
      pictures.All_instead_line_use_pic_item();
      QTRY_COMPARE(lines(), expected);
    }
    canvas.scene().document().set_text(canvas.line(3), "logo");
    canvas.scene().changed_layer_lists_check_subitems_and_boundary();
    pictures.All_instead_line_use_pic_item();  // not all are shown
    QTRY_COMPARE(lines().last(), "[logo]");
    QCOMPARE(lines().first(), with_pictures.first());
    QCOMPARE(canvas.scene().document().text(), QString(text).replace("logos = 1", "logo"));

    QCOMPARE(canvas.messages, QStringList());
    canvas.host().state.pics_path = folder_->filePath("missing");
    pictures.All_instead_line_use_pic_item();
    QTRY_COMPARE(canvas.messages.size(), 1);
  }

  void the_user_chooses_the_file() {
    TestCanvas canvas("x = 1\n");
    ScenePictures& pictures = canvas.scene().pictures();
    pictures.create_pixmap_item();
    QCOMPARE(canvas.messages.size(), 1);  // no line was clicked
    canvas.scene().posline = canvas.line(1);
    pictures.create_pixmap_item();
    auto* dialog = canvas.widget.findChild<QFileDialog*>();
    QVERIFY(dialog);
    canvas.host().state.pics_path = folder_->filePath("pictures");
    const QString copy = folder_->filePath("pictures/logo.png");
    emit dialog->fileSelected(folder_->filePath("logo.png"));
    QTRY_COMPARE(shown(canvas.line(1)), "x = 1 [logo]");
    QCOMPARE(*read_file(copy), *read_file(folder_->filePath("logo.png")));

    TestCanvas opened_again(canvas.scene().document().text());
    opened_again.host().state.pics_path = canvas.host().state.pics_path;
    opened_again.scene().pictures().All_instead_line_use_pic_item();
    QTRY_COMPARE(shown(opened_again.line(1)), "x = 1 [logo]");

    QVERIFY(QPixmap(3, 3).save(copy));  // another one, which stays
    const QByteArray other = *read_file(copy);
    for (const char* name : {"logo.png", "class.png", "broken.png"}) {
      canvas.messages.clear();
      emit dialog->fileSelected(folder_->filePath(name));
      QTRY_COMPARE(canvas.messages.size(), 1);
    }
    QCOMPARE(shown(canvas.line(1)), "x = 1 [logo]");
    QCOMPARE(*read_file(copy), other);
    QCOMPARE(QDir(canvas.host().state.pics_path).entryList(QDir::Files), QStringList("logo.png"));
  }

  void pictures_come_and_go_with_undo_data() {
    using Edit = std::function<void(TestCanvas&, const QString&)>;
    QTest::addColumn<QString>("text");
    QTest::addColumn<Edit>("edit");
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("after");
    const auto row = [](const char* name, const char* text, const char* before, const char* after,
                        const Edit& edit) {
      QTest::newRow(name) << QString(text) << edit << QString(before) << QString(after);
    };
    const auto insert_at = [](int index) {
      return [index](TestCanvas& canvas, const QString& logo) {
        QVERIFY(canvas.scene().pictures().insert_picture(logo, canvas.line(1), index));
      };
    };
    row("put in", "x =\n", "x =", "x =[logo]", insert_at(3));
    row("shown for its name", "logo, logo\n", "logo, logo", "logo, [logo]", insert_at(6));
    const auto press_at = [](int line, int index, Qt::Key key, int picture = 0) {
      return [=](TestCanvas& canvas, const QString& logo) {
        CanvasScene& scene = canvas.scene();
        QVERIFY(scene.pictures().insert_picture(logo, canvas.line(line), picture));
        canvas.widget.undo_stack.clear();
        scene.edit().enter({canvas.line(line), index});
        scene.posline = canvas.line(line);  // without a window the line gets no focus
        QKeyEvent event(QEvent::KeyPress, key, {});
        scene.edit().in_edit_text_item->handle_key(&event);
      };
    };
    row("Backspace behind it", "+ 1\n", "[logo]+ 1", "+ 1", press_at(1, 4, Qt::Key_Backspace));
    row("Backspace joins its line", "a +\n+ 1\n", "a +\n[logo]+ 1", "a +[logo]+ 1",
        press_at(2, 0, Qt::Key_Backspace));
    row("Enter before it", "a +\n", "a +[logo]", "a +\n[logo]", press_at(1, 3, Qt::Key_Return, 3));
    row("taken out with its line", "+ 1\n", "[logo]+ 1", "",
        [](TestCanvas& canvas, const QString& logo) {
          CanvasScene& scene = canvas.scene();
          QVERIFY(scene.pictures().insert_picture(logo, canvas.line(1), 0));
          canvas.widget.undo_stack.clear();
          scene.undo().record(UndoState::Kind::change_items_all_scope,
                              [&] { scene.document().take_line(canvas.line(1)); });
        });
    row("in the name of a function", "def f():\n    x\n", "def f(): / def f():\nx",
        "def f(logo): / def f([logo]):\nx", [](TestCanvas& canvas, const QString& logo) {
          const LinePtr name_line = canvas.line(1)->house()->name_line();
          QVERIFY(canvas.scene().pictures().insert_picture(logo, name_line, 6));
        });
  }

  void pictures_come_and_go_with_undo() {
    QFETCH(QString, text);
    QFETCH(std::function<void(TestCanvas&, const QString&)>, edit);
    TestCanvas canvas(text);
    SceneUndo& undo = canvas.scene().undo();
    const auto lines = [&canvas] {
      QStringList texts;
      for (const LinePtr& line : canvas.scene().document().item_line_list_as_codelineno()) {
        const HousePtr house = line->house();
        texts += shown(line) + (house ? " / " + shown(house->name_line()) : "");
      }
      return texts.join('\n');
    };
    edit(canvas, folder_->filePath("logo.png"));
    QTEST(lines(), "after");
    QCOMPARE(canvas.widget.undo_stack.count(), 1);
    for (int round = 0; round < 2; ++round) {
      undo.undo();
      QTEST(lines(), "before");
      undo.redo();
      QTEST(lines(), "after");
    }
  }

  void pictures_for_words_are_no_step_and_disturb_none() {
    TestCanvas canvas("a = logo\n");
    CanvasScene& scene = canvas.scene();
    canvas.host().state.pics_path = folder_->path();
    canvas.set_line(1, "b = logo");
    scene.pictures().All_instead_line_use_pic_item();
    QTRY_COMPARE(shown(canvas.line(1)), "b = [logo]");
    canvas.set_line(1, "c");
    QCOMPARE(canvas.widget.undo_stack.count(), 2);
    for (const char* text : {"b = [logo]", "a = [logo]"}) {
      scene.undo().undo();
      QCOMPARE(shown(canvas.line(1)), text);
    }
    for (const char* text : {"b = [logo]", "c"}) {
      scene.undo().redo();
      QCOMPARE(shown(canvas.line(1)), text);
    }
  }

  void a_copy_shows_the_same() {
    TestCanvas canvas("x = \n");
    ScenePictures& pictures = canvas.scene().pictures();
    QVERIFY(pictures.insert_picture(folder_->filePath("wave.gif"), canvas.line(1), 4));
    for (CanvasItem* item : canvas.scene().items_of(canvas.line(1))) {
      item->original_opacity = 0.5;
      item->effect.current_height = 5;
      const CanvasItemPtr copy = ScenePictures::deepcopy_item(*item);
      QCOMPARE(copy->item_type, item->item_type);
      QCOMPARE(copy->toPlainText(), item->toPlainText());
      QCOMPARE(copy->graphics().pos(), item->graphics().pos());
      QCOMPARE(copy->graphics().opacity(), 0.5);
      QCOMPARE(copy->effect.current_height, 0);
      QVERIFY(!copy->canvas_scene() && copy->line_belongto.expired());
    }
  }

  void a_canvas_becomes_a_picture_file() {
    TestCanvas canvas(QString("x = 1\n").repeated(3000));
    ScenePictures& pictures = canvas.scene().pictures();
    const QString file = folder_->filePath("canvas.png");
    const auto to_pic = [&pictures](const QString& path) {
      std::optional<bool> is_written;
      pictures.to_pic(path, [&is_written](bool value) { is_written = value; });
      return QTest::qWaitFor([&] { return is_written.has_value(); }, 60'000) && *is_written;
    };
    QVERIFY(to_pic(file));
    const QImage image(file);
    const QSizeF size = canvas.scene().sceneRect().size();
    QVERIFY(image.height() > 20000 && image.height() <= 32767);
    QVERIFY(qAbs(image.width() / size.width() - image.height() / size.height()) < 0.01);
    QVERIFY(image.pixelColor(image.width() / 4, image.height() - 400) !=
            image.pixelColor(image.width() - 1, image.height() - 400));  // drawn to the end
    QVERIFY(!to_pic(folder_->filePath("missing/canvas.png")));
    QVERIFY(!to_pic(folder_->filePath("canvas.txt")));
  }

  void the_user_hears_whether_the_canvas_was_exported() {
    TestCanvas canvas("x = 1\n");
    canvas.scene().pyfile_path = folder_->filePath("tide.py");
    canvas.scene().pictures().export_to_pic();
    auto* dialog = canvas.widget.findChild<QFileDialog*>();
    QVERIFY(dialog);
    QCOMPARE(dialog->selectedFiles(), QStringList(folder_->filePath("tide.png")));
    emit dialog->fileSelected(folder_->filePath("tide.png"));
    QTRY_COMPARE(canvas.messages, QStringList("Export successfully!"));
    QVERIFY(!QImage(folder_->filePath("tide.png")).isNull());
    emit dialog->fileSelected(folder_->filePath("missing/tide.png"));
    QTRY_COMPARE(canvas.messages.size(), 2);
    QVERIFY(canvas.messages[1].contains("missing/tide.png"));
  }

 private:
  std::optional<QTemporaryDir> folder_;
};

const AddTest<ScenePicturesTest> add("scene_pictures_test");
#include "scene_pictures_test.moc"
