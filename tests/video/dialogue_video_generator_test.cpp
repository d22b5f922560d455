#include "video/dialogue_video_generator.h"

#include <QScreen>
#include <QScrollBar>
#include <QTemporaryDir>

#include "test_registry.h"

class DialogueVideoGeneratorTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { open_window(Language::English); }

  void a_film_without_its_picture_fails_and_can_be_tried_again() {
    window_->generate_btn->setFocus();
    QTest::keyClick(window_->generate_btn, Qt::Key_Space);
    QTRY_VERIFY2(log().contains("\nTask failed."), qPrintable(log()));
    QVERIFY(!log().contains("Task completed"));
    QVERIFY(window_->generate_btn->isEnabled());
    QCOMPARE(window_->generate_btn->text(), "Start Generating Video");
    QVERIFY(window_->play_btn->isEnabled());
    // Whoever types on does so in no text and on no button.
    QCOMPARE(window_->focusWidget(), window_->log_view);
  }

  // The log shows three lines.
  void why_there_is_no_film_stands_at_the_end() {
    const QString picture = window_->columns->image_file_edit->text();
    const QString english_end = "\nTask failed.\nThe picture does not exist: " + picture;
    window_->generate_btn->click();
    QTRY_VERIFY2(log().endsWith(english_end), qPrintable(log()));
    QVERIFY(log().indexOf("name no speaker: 1, first \"Ada：Hi.\"\n") > log().indexOf("\n6. "));

    open_window(Language::Chinese);
    window_->generate_btn->click();
    QTRY_VERIFY2(log().endsWith("\n任务失败。\n输入图片文件不存在: " + picture), qPrintable(log()));
  }

  void without_a_dialogue_there_is_no_run() {
    QSignalSpy wishes(window_.get(), &DialogueVideoGenerator::generation_wanted);
    window_->columns->dialogue_text_edit->setPlainText("\nAda：Hi.");
    for (int i = 0; i < 2; ++i) QTest::mouseClick(window_->generate_btn, Qt::LeftButton);
    QTRY_COMPARE(log().count("Error: Dialogue content is empty"), 2);
    QCOMPARE(wishes.size(), 2);
    QVERIFY(log().contains("not as \"：\""));
    QVERIFY(window_->generate_btn->isEnabled());
    QVERIFY(window_->progress_bar->isHidden());
  }

  void the_log_shows_its_newest_line_as_it_is() {
    window_->columns->output_video_edit->setText("<b>film</b>");
    const QString line = "Error: Video file '<b>film</b>' does not exist.";
    window_->close();
    for (int i = 0; i < 40; ++i) window_->open_folder_btn->click();
    QTRY_COMPARE(log().count(line), 40);
    window_->show();
    QScrollBar* bar = window_->log_view->verticalScrollBar();
    QTRY_VERIFY(bar->maximum() > 30);
    QTRY_COMPARE(bar->value(), bar->maximum());
    window_->resize(300, 400);
    QTRY_COMPARE(bar->value(), bar->maximum());
  }

  void the_window_stays_on_its_screen() {
    const QRect screen = window_->screen()->availableGeometry();
    window_->move(screen.right() - 100, screen.bottom() - 100);
    for (const QString caption : {"Hide Config", "Show Config"}) {
      QTest::mouseClick(window_->toggle_config_btn, Qt::LeftButton);
      QCOMPARE(window_->toggle_config_btn->text(), caption);
      QCOMPARE(window_->columns->left_widget->isVisible(), caption == "Hide Config");
      QVERIFY(screen.contains(window_->frameGeometry()));
    }
    QCOMPARE(window_->width(), 500);
    window_->showMaximized();
    QTest::mouseClick(window_->toggle_config_btn, Qt::LeftButton);
    QVERIFY(window_->isMaximized());
  }

  void a_dialogue_is_there_the_next_time() {
    window_->columns->dialogue_text_edit->setPlainText("Ben: Once more.");
    window_->keep_dialogue();
    const DialogueVideoGenerator next(Language::English, folder_.path(), nullptr);
    QCOMPARE(next.columns->dialogue_text_edit->toPlainText(), "Ben: Once more.");
  }

  void a_run_can_be_cancelled() {
    start_long_run();
    QTest::mouseClick(window_->cancel_btn, Qt::LeftButton);
    QTRY_VERIFY2(log().endsWith("\nTask cancelled."), qPrintable(log()));
    QVERIFY(window_->generate_btn->isEnabled());
    QVERIFY(window_->cancel_btn->isHidden());
    QCOMPARE(QDir(folder_.path()).entryList(QDir::Files), QStringList("harbour.png"));
  }

  void a_run_ends_with_its_window() {
    start_long_run();
    window_.reset();
    QCOMPARE(QDir(folder_.path()).entryList(QDir::Files), QStringList("harbour.png"));
  }

 private:
  void start_long_run() {
    QImage picture(64, 48, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    QVERIFY(picture.save(window_->columns->image_file_edit->text()));
    window_->columns->dialogue_text_edit->setPlainText(QString("Ben: Hello.\n").repeated(500));
    QTest::mouseClick(window_->generate_btn, Qt::LeftButton);
    QTRY_VERIFY(!window_->progress_bar->isHidden());
  }

  void open_window(Language language) {
    window_ = std::make_unique<DialogueVideoGenerator>(language, folder_.path(), nullptr);
    window_->columns->image_file_edit->setText(folder_.filePath("harbour.png"));
    window_->columns->output_video_edit->setText(folder_.filePath("harbour.mp4"));
    window_->columns->dialogue_text_edit->setPlainText("Ben: Hello.\nAda：Hi.");
    window_->log_view->clear();
    window_->show();
    QVERIFY(QTest::qWaitForWindowActive(window_.get()));
  }

  QString log() const { return window_->log_view->toPlainText(); }

  const QTemporaryDir folder_;
  std::unique_ptr<DialogueVideoGenerator> window_;
};

const AddTest<DialogueVideoGeneratorTest> add("dialogue_video_generator_test");
#include "dialogue_video_generator_test.moc"
