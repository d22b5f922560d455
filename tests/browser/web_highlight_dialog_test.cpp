/*
 * Drives the dialog for highlight words as a user would, with clicks and keys, and checks its
 * signals, messages and saved files. OpenDialog holds a shown dialog together with its folder and
 * spies, and offers the steps that the tests are made of. Words get in through prompts, table
 * cells or a loaded file; OK then turns them into a signal that highlighting is wanted or
 * unwanted. Prompts and message boxes don't block, so each helper waits until its prompt is gone
 * before the next step looks for another.
 */
#include "browser/web_highlight_dialog.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTableWidget>

#include "base/files.h"
#include "test_registry.h"

namespace {

// Saving is compared with these bytes, so indentation, order of keys and the escaped Chinese
// letters all matter. Other tests spoil single parts of it by replacing text.
const QByteArray harbour = R"({
    "keywords": {
        "storm": 10,
        "\u65b0\u95fb": 4,
        "a \"tide\"": 0
    },
    "banned_keywords": [
        "casino",
        "lottery"
    ],
    "confidential_keywords": [],
    "enable_highlight": true,
    "position": {
        "x": -20,
        "y": 35
    }
})";
const HighlightWords harbour_words = {
    {{"storm", 10}, {"新闻", 4}, {"a \"tide\"", 0}}, {"casino", "lottery"}, {}};

// What a user sees and does. `section` is 0 for keywords, 1 for banned and 2 for hidden ones.
struct OpenDialog {
  // The folder for configurations does not exist yet; saving has to create it. The dialog asks for
  // the place through the function, so a test can still change it later.
  explicit OpenDialog(Language language = Language::English)
      : dialog(
            language, folder.filePath("new/configs"), [this] { return place; }, &window) {
    window.show();
    dialog.show();
  }

  // The three sections have buttons with similar texts, so the section picks one among those that
  // match. It must be below the number of matches.
  void click(const QString& text, int section = 0) {
    QList<QPushButton*> buttons = dialog.findChildren<QPushButton*>();
    erase_if(buttons, [&](const QPushButton* button) { return !button->text().contains(text); });
    QTest::mouseClick(buttons[section], Qt::LeftButton);
  }
  void switch_highlight() { QTest::keyClick(dialog.findChild<QCheckBox*>(), Qt::Key_Space); }
  // With the button of its frame.
  void close_by_hand() {
    QCloseEvent event;
    // A window system marks its events as spontaneous, and that is how the dialog can tell this
    // from a call of close(). The event goes through notify() because sendEvent() would clear the
    // mark.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(&dialog, &event);
  }
  // Into the prompt that is open.
  void answer(const QString& text) {
    const QPointer prompt = dialog.findChild<QDialog*>();
    QVERIFY(prompt);
    // The field with the focus may be one for text or for a number; both take the same keys.
    QWidget* field = prompt->focusWidget();
    QTest::keyClick(field, Qt::Key_Delete);  // what stands there is selected
    QTest::keyClicks(field, text);
    QTest::keyClick(field, Qt::Key_Return);
    // Until the old prompt is deleted, findChild could return it in place of the next one.
    QTRY_VERIFY(!prompt);
  }
  void add_keyword(const QString& keyword, const QString& score) {
    click("Add");
    auto* prompt = dialog.findChild<QDialog*>();
    auto* score_input = prompt->findChild<QSpinBox*>();
    QTest::keyClicks(prompt->findChild<QLineEdit*>(), keyword);
    // The field already shows a number, which the typed one has to replace.
    score_input->selectAll();
    QTest::keyClicks(score_input, score);
    QTest::keyClick(score_input, Qt::Key_Return);
    QTRY_VERIFY(!dialog.findChild<QDialog*>());
  }
  // Of the box that is open, or comes up; it is closed.
  QString message() {
    const auto box = [this] { return dialog.findChild<QMessageBox*>(); };
    if (!QTest::qWaitFor(box)) return "no message";
    const QString text = box()->text();
    // Were the box left open, the next call would read its text again.
    delete box();
    return text;
  }
  void type_into(const QRect& cell, QAbstractItemView* view, const QString& text) {
    // The click also selects the row. Tests rely on this when they press "Edit Selected" or
    // "Delete Selected" after typing a score.
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, cell.center());
    QTest::mouseDClick(view->viewport(), Qt::LeftButton, {}, cell.center());
    const QPointer editor = view->findChild<QLineEdit*>();
    QTest::keyClick(editor, Qt::Key_Delete);
    QTest::keyClicks(editor, text);
    QTest::keyClick(editor, Qt::Key_Return);
    QTRY_VERIFY(!editor);
  }
  void type_score(int row, const QString& text) {
    type_into(table->visualItemRect(table->item(row, 1)), table, text);
  }
  void load(const QByteArray& content) {
    const QString path = folder.filePath("given.json");
    QVERIFY(write_file(path, content));
    click("Load Config");
    const QPointer prompt = dialog.findChild<QFileDialog*>();
    auto* field = prompt->findChild<QLineEdit*>();
    field->setText(path);
    QTest::keyClick(field, Qt::Key_Return);
    QTRY_VERIFY(!prompt);
  }
  QStringList colors() const {
    QStringList names;
    // Takes the middle pixel of each icon. The names include the alpha value, so a missing swatch
    // shows as #00000000 and not as black.
    for (int row = 0; row < table->rowCount(); ++row)
      names +=
          table->item(row, 0)->icon().pixmap(16).toImage().pixelColor(8, 8).name(QColor::HexArgb);
    return names;
  }
  HighlightWords wanted_words() const {
    return wanted.isEmpty() ? HighlightWords() : wanted.last()[0].value<HighlightWords>();
  }

  // The order of these members matters: the dialog is built with the folder, the place and the
  // window, and the table and the spies need the dialog. In reverse, the dialog is destroyed
  // before its parent window, which therefore doesn't delete it a second time.
  const QTemporaryDir folder;
  QPoint place;
  QWidget window;
  WebHighlightDialog dialog;
  QTableWidget* const table = dialog.findChild<QTableWidget*>();
  QSignalSpy wanted{&dialog, &WebHighlightDialog::highlight_wanted};
  QSignalSpy unwanted{&dialog, &WebHighlightDialog::highlight_unwanted};
  QSignalSpy moved{&dialog, &WebHighlightDialog::score_moved};
};

}  // namespace

class WebHighlightDialogTest : public QObject {
  Q_OBJECT
 private slots:
  void the_edited_words_are_wanted() {
    OpenDialog test;
    test.add_keyword("  low water ", "4");
    test.add_keyword("storm", "10");
    test.add_keyword(" ", "3");
    // Of "11" the second digit is refused, so the score becomes 1.
    test.add_keyword("gale", "11");  // the field takes 0 to 10
    test.add_keyword("storm", "2");
    // The blank keyword was not added, but the second "storm" has a row of its own.
    QCOMPARE(test.table->rowCount(), 4);
    // A row just added is the selected one, so this changes the second "storm". Two prompts
    // follow, for the word and for its score, and here 20 is allowed.
    test.click("Edit Selected");
    test.answer("Storm");
    test.answer("20");
    test.type_score(0, "10");
    // Now "storm" stands in two rows, with 10 and with 5. In the result it keeps the place of the
    // first and takes the score of the last; "Storm" is another word.
    test.add_keyword("storm", "5");
    test.click("Add", 1);
    test.answer("casino");
    test.click("Add", 1);
    // An empty answer adds nothing.
    test.answer("");
    test.click("Add", 2);
    test.answer("my street");
    test.click("Edit Selected", 2);
    test.answer("my town");
    test.click("Add", 2);
    test.answer("my name");
    test.click("Delete Selected", 2);
    test.switch_highlight();
    test.click("OK");
    QVERIFY(!test.dialog.isVisible());
    QCOMPARE(test.wanted_words(),
             (HighlightWords{{{"low water", 10}, {"storm", 5}, {"gale", 1}, {"Storm", 20}},
                             {"casino"},
                             {"my town"}}));
  }

  void pasted_lines_become_one() {
    OpenDialog test;
    test.add_keyword("water", "1");
    // Set directly, as a cell can receive line breaks that typing would not produce. The breaks
    // between the words become one blank, the one at the end is dropped.
    test.table->item(0, 0)->setText("low\r\nwater\n");
    test.click("Add", 1);
    auto* field = test.dialog.findChild<QInputDialog*>()->findChild<QLineEdit*>();
    field->insert("casino\n");
    QTest::keyClick(field, Qt::Key_Return);
    test.switch_highlight();
    test.click("OK");
    QCOMPARE(test.wanted_words(), (HighlightWords{{{"low water", 1}}, {"casino"}, {}}));
  }

  void nothing_is_edited_without_a_selection() {
    OpenDialog test;
    test.load(harbour);
    QTRY_COMPARE(test.table->rowCount(), 3);
    // Ordered like the sections, so that the index serves for both.
    const QString kinds[] = {"keyword", "banned keyword", "confidential keyword"};
    for (int section = 0; section < 3; ++section) {
      for (const QString action : {"Edit", "Delete"}) {
        test.click(action + " Selected", section);
        QCOMPARE(test.message(), "Select a " + kinds[section] + " to " + action.toLower() + '.');
      }
    }
    QCOMPARE(test.table->rowCount(), 3);
  }

  void swatches_have_the_colours_of_the_marks() {
    OpenDialog test;
    test.load(harbour);
    // Red is full and green falls with the share of the highest score: for 4 of 10 it is 255 * 0.6
    // = 153, or 99 in hexadecimal.
    QTRY_COMPARE(test.colors(), QStringList({"#ffff0000", "#ffff9900", "#ffffff00"}));
    test.type_score(2, "20");
    // A new highest score changes the other rows too: 10 of 20 gives 80, and 4 of 20 gives cc.
    QCOMPARE(test.colors(), QStringList({"#ffff8000", "#ffffcc00", "#ffff0000"}));
    test.type_score(0, "many");
    // A score that can't be read has no colour and leaves those of the other rows alone.
    QCOMPARE(test.colors(), QStringList({"#00000000", "#ffffcc00", "#ffff0000"}));
    test.click("Delete Selected");
    test.type_score(1, "0");
    QCOMPARE(test.colors(), QStringList({"#ffff0000", "#ffffff00"}));
    test.type_score(0, "0");
    // When the highest score is itself 0 there is no share to work out, and all rows get the full
    // red.
    QCOMPARE(test.colors(), QStringList({"#ffff0000", "#ffff0000"}));
  }

  void a_score_that_is_no_number_is_told() {
    OpenDialog test;
    test.load(harbour);
    QTRY_COMPARE(test.table->rowCount(), 3);
    // The last one is a whole number but too large for an int. All three buttons must refuse, and
    // the message counts rows from 1.
    for (const QString score : {"7.5", "", "99999999999"}) {
      test.type_score(1, score);
      for (const QString button : {"OK", "Save Config", "Edit Selected"}) {
        test.click(button);
        QCOMPARE(test.message(), "Row 2 (“新闻”): the score must be a whole number.");
      }
    }
    QVERIFY(test.dialog.isVisible() && test.wanted.isEmpty() && test.unwanted.isEmpty());
  }

  void tab_leads_to_every_button() {
    OpenDialog test;
    // With rows in the table, Tab could wander from cell to cell and never come out again.
    test.load(harbour);
    QTRY_COMPARE(test.table->rowCount(), 3);
    QList<QPushButton*> missing = test.dialog.findChildren<QPushButton*>();
    for (int i = 0; i < 20; ++i) {
      QTest::keyClick(test.dialog.focusWidget(), Qt::Key_Tab);
      missing.removeOne(test.dialog.focusWidget());
    }
    QCOMPARE(missing, QList<QPushButton*>());
  }

  void a_chinese_window_is_chinese_throughout() {
    OpenDialog test(Language::Chinese);
    // Opens the prompt for a new keyword, so that its texts are examined along with those of the
    // dialog.
    test.click("添加关键词");
    QString texts = test.dialog.windowTitle() + test.table->horizontalHeaderItem(0)->text() +
                    test.table->horizontalHeaderItem(1)->text();
    for (const QWidget* widget : test.dialog.findChildren<QWidget*>()) {
      // A widget without such a property gives an empty string. Only small letters count as
      // foreign, so "OK" or "X Y" may stay.
      for (const char* name : {"windowTitle", "text", "placeholderText"})
        texts += widget->property(name).toString();
    }
    QVERIFY2(!texts.contains(QRegularExpression("[a-z]")), qPrintable(texts));
  }

  void only_closing_and_ok_switch_the_marks_off() {
    OpenDialog test;
    QTest::keyClick(&test.dialog, Qt::Key_Escape);
    QVERIFY(!test.dialog.isVisible());
    QCOMPARE(test.unwanted.size(), 0);
    test.dialog.show();
    test.dialog.close();  // the user has said "cancel"
    QVERIFY(!test.dialog.isVisible());
    QCOMPARE(test.unwanted.size(), 0);
    test.dialog.show();
    test.close_by_hand();
    QVERIFY(!test.dialog.isVisible());
    QCOMPARE(test.unwanted.size(), 1);
    test.dialog.show();
    // The box is not ticked, so OK means that no marks are wanted.
    test.click("OK");
    QVERIFY(!test.dialog.isVisible());
    QCOMPARE(test.unwanted.size(), 2);
    QVERIFY(test.wanted.isEmpty());
  }

  void who_may_expect_marks_is_told_why_there_are_none() {
    OpenDialog test;
    QSignalSpy noted(&test.dialog, &WebHighlightDialog::noted);
    // Takes the latest note away. An empty result later on thus also shows that no earlier step
    // left a second note behind.
    const auto note = [&noted] {
      return noted.isEmpty() ? QString() : noted.takeLast()[0].value<UiText>().english;
    };
    test.switch_highlight();
    test.click("OK");
    QVERIFY(note().endsWith("the lists are empty."));
    QCOMPARE(test.wanted.size(), 0);
    test.dialog.show();
    test.switch_highlight();
    test.add_keyword("storm", "1");
    test.click("OK");
    QVERIFY(note().endsWith("is not ticked."));
    test.dialog.show();
    test.switch_highlight();
    test.click("OK");
    // This time the box is ticked and there is a word, so the signal goes out, and no note with
    // it.
    QCOMPARE(test.wanted.size(), 1);
    test.dialog.show();
    test.switch_highlight();
    test.click("OK");  // he has switched them off
    QCOMPARE(note(), "");
    test.dialog.show();
    test.switch_highlight();
    test.close_by_hand();
    // Closing by hand switches off marks that the user had just asked for, so he is told. The box
    // is then found unticked, and closing once more needs no note.
    QVERIFY(note().startsWith("Web highlight is off"));
    test.dialog.show();
    QVERIFY(!test.dialog.findChild<QCheckBox*>()->isChecked());
    test.close_by_hand();
    QCOMPARE(note(), "");
  }

  void a_configuration_comes_back_as_it_was_saved() {
    OpenDialog test;
    // Saving writes the place the dialog asks for, not the one it has loaded. Both must agree for
    // the files to be equal.
    test.place = {-20, 35};
    test.load(harbour);
    QTRY_COMPARE(test.moved, QList<QVariantList>({{QPoint(-20, 35)}}));
    test.click("Save Config");
    // The name of the loaded file is not proposed; only a name used for saving is, as the second
    // round shows.
    QCOMPARE(test.dialog.findChild<QInputDialog*>()->textValue(), "default_config");
    test.answer("my words");
    const QString path = test.folder.filePath("new/configs/my words.json");
    QCOMPARE(test.message(), "Configuration saved successfully to:\n" + path);
    QCOMPARE(read_file(path).value_or({}), harbour);
    test.click("OK");
    QCOMPARE(test.wanted_words(), harbour_words);

    test.dialog.show();
    test.click("Save Config");
    QCOMPARE(test.dialog.findChild<QInputDialog*>()->textValue(), "my words");
    // From new/configs this path would lead to the test's own folder, where the file is looked for
    // below.
    test.answer("../../elsewhere");
    QCOMPARE(test.message(),
             "Failed to save configuration:\nThe name must not contain “/” or “\\”.");
    QVERIFY(!QFile::exists(test.folder.filePath("elsewhere.json")));
    test.click("Save Config");
    QTest::keyClick(test.dialog.findChild<QInputDialog*>(), Qt::Key_Escape);
    QCOMPARE(test.message(), "Configuration save cancelled.");
  }

  void a_file_of_no_use_changes_nothing_data() {
    QTest::addColumn<QByteArray>("replaced");
    QTest::addColumn<QByteArray>("replacement");
    QTest::addColumn<QString>("message");
    // An empty message means that only the start of the told text is checked, since every string
    // ends with an empty one.
    QTest::newRow("no JSON") << QByteArray("{\n") << QByteArray("") << "";
    QTest::newRow("a number") << harbour << QByteArray("3") << "given.json is no configuration.";
    QTest::newRow("no UTF-8") << QByteArray("casino") << QByteArray("\xff") << "";
    QTest::newRow("a score as text")
        << QByteArray("10") << QByteArray("\"10\"") << "“storm” has a value that can't be used.";
    QTest::newRow("a score with a fraction")
        << QByteArray("10") << QByteArray("7.5") << "“storm” has a value that can't be used.";
    // The number is valid JSON but larger than 2147483647, the highest int.
    QTest::newRow("a huge score") << QByteArray("10") << QByteArray("3000000000")
                                  << "“storm” has a value that can't be used.";
    QTest::newRow("a number as word") << QByteArray("\"casino\"") << QByteArray("7")
                                      << "“banned_keywords” has a value that can't be used.";
    QTest::newRow("no list") << QByteArray("[]") << QByteArray("{}")
                             << "“confidential_keywords” has a value that can't be used.";
    QTest::newRow("no switch") << QByteArray("true") << QByteArray("\"yes\"")
                               << "“enable_highlight” has a value that can't be used.";
  }

  void a_file_of_no_use_changes_nothing() {
    QFETCH(const QByteArray, replaced);
    QFETCH(const QByteArray, replacement);
    QFETCH(const QString, message);
    OpenDialog test;
    test.add_keyword("kept", "1");
    test.load(QByteArray(harbour).replace(replaced, replacement));
    const QString told = test.message();
    QVERIFY2(told.startsWith("An unexpected error occurred during load:\n"), qPrintable(told));
    QVERIFY2(told.endsWith(message), qPrintable(told));
    // Had the file ticked the box, this key would untick it and no words would be wanted. The test
    // therefore also proves that the file's switch was not taken over.
    test.switch_highlight();
    test.click("OK");
    QCOMPARE(test.wanted_words(), (HighlightWords{{{"kept", 1}}, {}, {}}));
    QVERIFY(test.moved.isEmpty());
  }

  void the_words_hold_without_a_usable_position() {
    // Cut off before the position, the text lacks its closing brace, which each use below adds.
    const QByteArray words = harbour.left(harbour.indexOf(",\n    \"position\""));
    for (const QByteArray position : {R"({"x": 1})", R"({"x": 1, "y": "2"})", "[1, 2]", "null"}) {
      OpenDialog test;
      test.load(words + ", \"position\": " + position + '}');
      QVERIFY(test.message().endsWith("“position” has a value that can't be used."));
      test.click("OK");
      // The faulty position is reported, yet the words and the switch of the same file are in
      // force.
      QCOMPARE(test.wanted_words(), harbour_words);
      QVERIFY(test.moved.isEmpty());
    }
    OpenDialog test;
    test.load(words + '}');
    // Waiting for the rows makes sure that the file has been read before the absence of a message
    // is checked.
    QTRY_COMPARE(test.table->rowCount(), 3);
    QVERIFY(test.moved.isEmpty() && !test.dialog.findChild<QMessageBox*>());
  }

  void a_file_without_all_words_is_passed_over() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("words.json");
    for (const char* key :
         {"keywords", "banned_keywords", "confidential_keywords", "enable_highlight"}) {
      // The quotes around the key keep "keywords" from matching inside "banned_keywords".
      QVERIFY(
          write_file(path, QByteArray(harbour).replace('"' + QByteArray(key) + '"', "\"other\"")));
      const auto parameters = read_highlight_parameters(path);
      // The outer value says that the file could be read, the empty inner one that it holds no
      // complete set of words. This is no error, unlike a value of the wrong kind.
      QVERIFY(parameters && !*parameters);
    }
  }

  void the_score_is_moved_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("message");
    QTest::newRow("plain") << "100 200"
                           << "";
    QTest::newRow("blanks around it") << "  100 200 "
                                      << "";
    const QString two = "Needs exactly two space-separated values (X Y).";
    QTest::newRow("nothing") << " "
                             << "Please enter coordinates in the format X Y.";
    // Each blank separates, so two in a row make an empty third part. Blanks at the ends are
    // dropped beforehand.
    QTest::newRow("two blanks") << "100  200" << two;
    QTest::newRow("one number") << "100" << two;
    QTest::newRow("three numbers") << "1 2 3" << two;
    // The details name the first part that is no int, which may be X or Y.
    const QString no_integer =
        "Invalid coordinate format. Ensure X and Y are integers.\nDetails: “%1”";
    QTest::newRow("letters") << "100 up" << no_integer.arg("up");
    QTest::newRow("a fraction") << "1.5 2" << no_integer.arg("1.5");
    QTest::newRow("too far") << "1 3000000000" << no_integer.arg("3000000000");
  }

  void the_score_is_moved() {
    QFETCH(const QString, text);
    QFETCH(const QString, message);
    OpenDialog test;
    // The field for the coordinates is the last line edit of the dialog; one added after it would
    // break this test.
    auto* field = test.dialog.findChildren<QLineEdit*>().last();
    QTest::mouseClick(field, Qt::LeftButton);
    QTest::keyClicks(field, text);
    QTest::keyClick(field, Qt::Key_Return);
    if (message.isEmpty())
      QCOMPARE(test.moved, QList<QVariantList>({{QPoint(100, 200)}}));
    else
      QCOMPARE(test.message(), message);
    QCOMPARE(test.moved.size(), message.isEmpty() ? 1 : 0);
    // Return in this field must only move the score and not press OK as well.
    QVERIFY(test.dialog.isVisible());
  }
};

// A constant at namespace scope is private to its source file, so the other test files can use the
// same name for theirs.
const AddTest<WebHighlightDialogTest> add("web_highlight_dialog_test");
#include "web_highlight_dialog_test.moc"
