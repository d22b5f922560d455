/*
 * Drives the real input columns as a user would, by typing, clicking, tabbing and turning the
 * wheel, and checks what the widgets then hold or show. Pictures are read in the background and
 * dialogs open without blocking, so a test starts something, finds the dialog as a child of the
 * widget and waits with the QTRY_ macros for a late result. The columns can be const because their
 * widgets are reached through pointers.
 */
#include "video/generator_columns.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>

#include "hanging_file.h"
#include "test_registry.h"

namespace {

// The plain case names its format because the path may have no ending, as in the_preview_fits().
// The turned case goes through memory, since the extra bytes must be inserted right behind the two
// bytes with which a JPEG begins.
bool write_picture(const QString& path, QSize size, bool is_turned = false) {
  QImage picture(size, QImage::Format_RGBA64);
  picture.fill(Qt::red);
  if (!is_turned) return picture.save(path, "PNG");
  QBuffer buffer;
  if (!buffer.open(QIODevice::WriteOnly) || !picture.save(&buffer, "JPG")) return false;
  const QByteArray turn = QByteArray::fromHex(
      "ffe10022457869660000"                    // what follows is from a camera
      "49492a0008000000"                        // its list begins here
      "010012010300010000000600000000000000");  // and says: to be turned by 90 degrees
  QFile file(path);
  return file.open(QIODevice::WriteOnly) && file.write(buffer.buffer().insert(2, turn)) > 0;
}

}  // namespace

class GeneratorColumnsTest : public QObject {
  Q_OBJECT
 private slots:
  void voices_have_the_same_names_in_both_languages() {
    const GeneratorColumns english(Language::English);
    const GeneratorColumns chinese(Language::Chinese);
    QCOMPARE(english.first_speaker_voice_combo->currentText(),
             "zh-CN-YunxiaNeural (Chinese Male - Child)");
    QCOMPARE(chinese.second_speaker_voice_combo->currentText(),
             "zh-CN-YunyangNeural (中文男-稳重/成人)");
    const auto names = [](const QComboBox* voices) {
      QStringList found;
      for (int i = 0; i < voices->count(); ++i) found += voices->itemText(i).section(" (", 0, 0);
      return found;
    };
    const QStringList expected = names(english.first_speaker_voice_combo);
    QCOMPARE(expected.size(), 16);
    for (const QComboBox* voices :
         {english.second_speaker_voice_combo, chinese.first_speaker_voice_combo})
      QCOMPARE(names(voices), expected);
  }

  // The sizes fit a box of 320 x 180, which a picture fills as far as its shape allows, even if it
  // has to grow. 3000 x 1000 is scaled by 320 / 3000, and the height of 106.67 loses its fraction.
  // The line would get a height of 0.16 and is kept at 1. The turned one counts as 400 x 800.
  void the_preview_fits_data() {
    QTest::addColumn<QSize>("size");
    QTest::addColumn<bool>("is_turned");
    QTest::addColumn<QSize>("shown");
    QTest::newRow("wide") << QSize(3000, 1000) << false << QSize(320, 106);
    QTest::newRow("small") << QSize(9, 36) << false << QSize(45, 180);
    QTest::newRow("a line") << QSize(2000, 1) << false << QSize(320, 1);
    QTest::newRow("turned by the camera") << QSize(800, 400) << true << QSize(90, 180);
    // At 8 bytes a pixel this takes 160 MB, more than Qt 6 lets an image reader allocate by
    // default.
    QTest::newRow("too large for the toolkit") << QSize(5000, 4000) << false << QSize(225, 180);
  }

  void the_preview_fits() {
    QFETCH(const QSize, size);
    QFETCH(const bool, is_turned);
    QFETCH(const QSize, shown);
    const QTemporaryDir folder;
    const QString path = folder.filePath("picture");
    QVERIFY(write_picture(path, size, is_turned));
    const GeneratorColumns columns(Language::English);
    columns.image_file_edit->setText(path);
    // setText() does not emit this signal, so the test has to.
    emit columns.image_file_edit->editingFinished();
    QTRY_COMPARE(columns.image_preview->pixmap().size(), shown);
  }

  void the_preview_shows_what_is_named_now() {
    const QTemporaryDir folder;
    const QString slow_picture = folder.filePath("slow.png");
    const QString picture = folder.filePath("picture.png");
    QVERIFY(write_picture(slow_picture, {300, 100}));
    QVERIFY(write_picture(picture, {100, 100}));
    GeneratorColumns columns(Language::English);
    const auto shown = [&columns] { return columns.image_preview->pixmap().size(); };
    const auto load = [&columns](const QString& path) {
      columns.image_file_edit->setText(path);
      columns.load_preview();
    };
    {
      // While this object lives, the read of the first picture hangs and the second one overtakes
      // it. The end of the block lets the late result come in.
      const HangingFile hanging(slow_picture);
      if (!hanging) QSKIP("no leases here");
      load(slow_picture);
      load(picture);
      QTRY_COMPARE(shown(), QSize(180, 180));
    }
    // Without this wait the next check could pass before the late result arrives. The slow picture
    // would show as 320 x 106, so its size would give it away.
    QTRY_VERIFY(columns.findChildren<QFutureWatcherBase*>().isEmpty());  // both are read
    QCOMPARE(shown(), QSize(180, 180));

    load(folder.filePath("missing.png"));
    QTRY_VERIFY(shown().isEmpty());
    // A picture has to be back first, or the empty preview below could still be the one of the
    // missing file.
    load(picture);
    QTRY_VERIFY(!shown().isEmpty());
    QFile no_picture(folder.filePath("text.png"));
    QVERIFY(no_picture.open(QIODevice::WriteOnly) && no_picture.write("text") &&
            no_picture.flush());
    load(no_picture.fileName());
    QTRY_VERIFY(shown().isEmpty());
  }

  void only_a_chosen_colour_counts() {
    const GeneratorColumns columns(Language::English);
    const auto choose = [&columns](QPushButton* button, const QColor& color, bool is_taken) {
      button->click();
      auto* dialog = columns.findChild<QColorDialog*>();
      dialog->setCurrentColor(color);
      is_taken ? dialog->accept() : dialog->reject();
      // The closed dialog must really be deleted before the next click, or findChild() could
      // return it instead of the new one.
      QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    const QColor clear_blue(0, 0, 255, 0);
    choose(columns.bg_color_btn, clear_blue, true);
    choose(columns.bg_color_btn, Qt::red, false);
    QCOMPARE(columns.bg_color(), clear_blue);
    choose(columns.font_color_btn, Qt::red, true);
    QCOMPARE(columns.font_color(), QColor(Qt::red));
  }

  void an_existing_film_can_be_chosen_again() {
    const QTemporaryDir folder;
    const QString film = folder.filePath("film.mp4");
    QVERIFY(QFile(film).open(QIODevice::WriteOnly));
    const GeneratorColumns columns(Language::English);
    columns.output_video_edit->setText(folder.filePath("earlier.mp4"));
    columns.browse_output_btn->click();
    auto* dialog = columns.findChild<QFileDialog*>();
    // The folder comes from the path in the field but the name does not: earlier.mp4 is not
    // offered.
    QCOMPARE(dialog->selectedFiles(), {folder.filePath("dialog_video.mp4")});
    dialog->selectFile(film);
    // accept() is protected in QFileDialog but public in QDialog. A question about replacing the
    // film would wait here for an answer that nobody gives.
    static_cast<QDialog*>(dialog)->accept();
    QCOMPARE(columns.output_video_edit->text(), film);
  }

  void the_keyboard_stays_in_the_window() {
    QWidget main_window;
    main_window.show();
    auto* window = new QWidget(&main_window, Qt::Tool);
    auto* columns = new GeneratorColumns(Language::English);
    (new QHBoxLayout(window))->addWidget(columns);
    window->layout()->addWidget(new QPushButton);
    window->show();
    QVERIFY(QTest::qWaitForWindowActive(window));
    columns->dialogue_text_edit->setFocus();
    QTest::keyClick(columns->dialogue_text_edit, Qt::Key_Tab);
    QVERIFY(!columns->dialogue_text_edit->hasFocus());

    columns->browse_image_btn->click();
    auto* dialog = window->findChild<QFileDialog*>();
    QVERIFY(QTest::qWaitForWindowActive(dialog));
    connect(dialog->windowHandle(), &QWindow::visibleChanged, &main_window,
            &QWidget::activateWindow);  // as some desktops do
    dialog->reject();
    QTRY_VERIFY(!window->findChild<QFileDialog*>());
    QVERIFY(window->isActiveWindow());
  }

  void the_wheel_scrolls_and_changes_no_number() {
    QScrollArea area;
    auto* columns = new GeneratorColumns(Language::English);
    columns->left_widget->show();
    area.setWidget(columns);
    area.resize(300, 200);
    area.show();
    QVERIFY(QTest::qWaitForWindowActive(&area));
    QSpinBox* input = columns->shake_amplitude_spin;
    const auto turn_wheel = [input] {
      const QPoint place = input->rect().center();
      QWheelEvent event(place, input->mapToGlobal(place), {}, {0, 120}, {}, {}, {}, false);
      QSpontaneKeyEvent::setSpontaneous(&event);  // others don't reach the area
      // sendEvent() would clear the spontaneous mark again, so notify() is called directly.
      qApp->notify(input, &event);
    };
    // A notch upwards lowers the scroll position, which would be impossible from 0.
    area.verticalScrollBar()->setValue(50);
    turn_wheel();
    QCOMPARE(input->value(), 0);
    QVERIFY(area.verticalScrollBar()->value() < 50);
    input->setFocus();
    turn_wheel();
    QCOMPARE(input->value(), 1);
  }
};

const AddTest<GeneratorColumnsTest> add("generator_columns_test");
#include "generator_columns_test.moc"
