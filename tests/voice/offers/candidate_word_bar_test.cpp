#include "voice/offers/candidate_word_bar.h"

#include <QAction>

#include "base/files.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/words/word_counts.h"
#include "voice/words/word_lists.h"

namespace {

// A bar over a canvas whose line in edit takes what is said.
struct Dictation {
  explicit Dictation(const QString& text, int line = 1) : canvas(text) {
    canvas.host().state.up_res_path = folder.path();
    QDir(folder.path()).mkdir("Plenwick_res");
    words.count_words_in_file(nullptr,
                              "self.name self.name self.size\ntitle = self\nimport sys\n"
                              "sys.path\nclass Boat\nclass Boat\ndraw draw draw drop\n");
    vocabularies.all_words_to_complete = {"dry", "draught"};
    vocabularies.similar_dict = {
        {"sis", {"sys", "this"}}, {"self", {"shelf"}}, {"boat", {"Boat", "bowl"}}};
    canvas.widget.show();
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(line), -1});
  }
  VoiceEditTarget& target() { return *canvas.host().dictation_target.for_words(); }
  void say(const QStringList& texts) {
    write(texts);
    QTRY_VERIFY(bar.isVisible());
  }
  void write(const QStringList& texts) {  // the bar does not show them yet
    for (const QString& text : texts) {
      const auto [separator, word] = bar.jieshou_text(target(), text);
      target().edit_by_voice([&] { target().insertPlainText(separator + word); });
    }
  }
  QString text() { return canvas.scene().document().text(); }

  // What the bar shows: the texts of each column from above.
  QString shown() {
    QMap<int, QMap<int, QString>> columns;
    for (const QPushButton* button : bar.findChildren<QPushButton*>()) {
      const QPoint place = button->mapTo(&bar, QPoint());
      if (button->isVisible() && !button->text().isEmpty())
        columns[place.x()][place.y()] = button->text();
    }
    QStringList texts;
    for (const auto& column : columns) texts += QStringList(column.values()).join(' ');
    return texts.join(" | ");
  }
  // The delete button has no text.
  void click(int column, const QString& text) {
    QList<int> places;
    for (const QPushButton* button : bar.findChildren<QPushButton*>())
      if (button->isVisible()) places += button->mapTo(&bar, QPoint()).x();
    std::ranges::sort(places);
    places.erase(std::unique(places.begin(), places.end()), places.end());
    for (QPushButton* button : bar.findChildren<QPushButton*>())
      if (button->isVisible() && button->text() == text &&
          button->mapTo(&bar, QPoint()).x() == places[column])
        return QTest::mouseClick(button, Qt::LeftButton);
    QFAIL(qPrintable("no button " + text + " in " + shown()));
  }

  const QTemporaryDir folder;
  TestCanvas canvas;
  ProjectWords words;
  WordLists vocabularies;
  CandidateWordBar bar{canvas.host(), words, vocabularies};
};

}  // namespace

class CandidateWordBarTest : public QObject {
  Q_OBJECT
 private slots:
  void line_and_undo_follow_each_click() {
    Dictation user("x = \n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    QVERIFY(user.bar.isHidden());
    user.say({"self", "name"});
    QCOMPARE(user.text(), "x = self.name\n");
    QCOMPARE(user.shown(), "self shelf s | . ␣ _ = ( | name n");

    const struct {
      int column;
      const char* button;
      const char* text;
    } clicks[] = {{1, "_", "x = self_name\n"},    {1, "=", "x = self = name\n"},
                  {1, ".", "x = self.name\n"},    {2, "name", "x = self.Name\n"},
                  {2, "Name", "x = self.NAME\n"}, {0, "shelf", "x = shelf.NAME\n"},
                  {2, "", "x = shelf\n"},         {0, "", "x = \n"}};
    QStringList texts = {user.text()};
    for (const auto& [column, button, text] : clicks) {
      user.click(column, button);
      QCOMPARE(user.text(), text);
      texts += text;
    }
    QVERIFY(user.bar.isHidden());
    while (texts.size() > 1) {
      texts.removeLast();
      user.canvas.scene().undo().undo();
      QCOMPARE(user.text(), texts.last());
    }
    user.canvas.scene().undo().undo();
    QCOMPARE(user.text(), "x = self\n");
  }

  void words_fit_those_beside_them() {
    const struct {
      QStringList said;
      const char* text;
      const char* shown;
    } rows[] = {
        {{"import", "sis"}, "import sys\n", "import i | ␣ . _ = ( | sys sis this s"},
        {{"sis", "path"}, "sys.path\n", "sys sis this s | . ␣ _ = ( | path p"},
        {{"title", "=", "self"}, "title = self\n", "title t | = ␣ . _ ( | self shelf s"},
        {{"class", "boat", "(", ")", ":"}, "class Boat():\n", nullptr},
    };
    for (const auto& [said, text, shown] : rows) {
      Dictation user("\n");
      QTRY_VERIFY(!user.words.counts().isEmpty());
      user.say(said);
      QTRY_COMPARE(user.text(), text);
      if (shown) QTRY_COMPARE(user.shown(), shown);
    }
  }

  void other_text_stays_as_it_is() {
    Dictation user("x = \nself.name\n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    user.say({"self", "name"});
    QTest::keyClicks(&user.canvas.view(), "s");
    user.click(2, "name");
    QCOMPARE(user.text(), "x = self.names\nself.name\n");
    user.click(0, "self");
    QCOMPARE(user.text(), "x = Self.names\nself.name\n");
    user.canvas.scene().edit().enter({user.canvas.line(2), -1});
    user.click(0, "Self");
    QCOMPARE(user.text(), "x = Self.names\nself.name\n");
  }

  void the_words_are_those_of_the_line_after_other_edits() {
    Dictation user("x = \n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    user.say({"self", "name"});
    QTest::keyClick(&user.canvas.view(), Qt::Key_Home);
    user.click(0, "self");
    QCOMPARE(user.text(), "x = Self.name\n");
    QTest::keyClick(&user.canvas.view(), Qt::Key_End);
    user.canvas.scene().undo().undo();
    user.say({"size"});
    QCOMPARE(user.text(), "x = self.name size\n");
    QTRY_COMPARE(user.shown(), "self shelf s | . ␣ _ = ( | name n | ␣ . _ = ( | size s");
    for (int i = 0; i < 7; ++i) QTest::keyClick(&user.canvas.view(), Qt::Key_Backspace);
    user.bar.follow_text();
    QTRY_COMPARE(user.shown(), "self shelf s | . ␣ _ = (");
    user.canvas.scene().edit().leave();
    user.bar.follow_text();
    QTRY_VERIFY(user.bar.isHidden());
  }

  void a_click_means_the_word_that_was_shown() {
    Dictation user("x = \n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    user.say({"self", "boat"});
    user.write({"red", "green", "blue"});
    user.click(2, "");
    QCOMPARE(user.text(), "x = self.red green blue\n");
    user.bar.jieshou_text_from_letters("dr");
    QTRY_COMPARE(user.shown(), "Dr DR | dry | draw drop | draught");
    user.write({"red"});
    user.click(2, "draw");
    QCOMPARE(user.text(), "x = self.red green blue red\n");

    QTRY_VERIFY(user.shown().endsWith("red r"));
    QWindow* window = user.canvas.widget.windowHandle();
    const QPoint last_word = user.bar.geometry().topRight() + QPoint(-12, 12);
    QTest::mouseMove(window, last_word);
    QTest::mousePress(window, Qt::LeftButton, {}, last_word);
    user.write({"yellow"});
    QTest::qWait(20);
    QTest::mouseRelease(window, Qt::LeftButton, {}, last_word);
    QCOMPARE(user.text(), "x = self.red green blue Red yellow\n");
    QTRY_VERIFY(user.shown().endsWith("yellow y"));
  }

  void works_on_a_search_line_too() {
    Dictation user("x = 1\n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    auto* edit = new CommandLineEdit(user.canvas.scene());
    user.canvas.widget.layout()->addWidget(edit);
    edit->show();
    QTest::mouseClick(edit, Qt::LeftButton);
    user.say({"self", "name"});
    user.click(1, "_");
    QCOMPARE(edit->text(), "self_name");
    QVERIFY(edit->hasFocus());
  }

  void a_changed_word_can_be_offered_from_now_on() {
    Dictation user("\n");
    user.say({"tide"});
    QCOMPARE(user.shown(), "tide t");
    user.click(0, "tide");
    user.click(0, "Add");
    QCOMPARE(user.shown(), "Tide T");
    const QString path = user.folder.filePath("Plenwick_res/similar_words.txt");
    QTRY_COMPARE(read_file(path).value_or({}), "tide Tide\nTide tide\n");
    user.say({"tide"});
    QTRY_COMPARE(user.shown(), "Tide T | ␣ . _ = ( | tide Tide t");
  }

  void spelled_letters_offer_words() {
    Dictation user("x = dr\n");
    QTRY_VERIFY(!user.words.counts().isEmpty());
    QSignalSpy picked(&user.bar, &CandidateWordBar::letters_picked);
    user.bar.jieshou_text_from_letters("dr");
    QTRY_COMPARE(user.shown(), "Dr DR | dry | draw drop | draught");
    user.click(2, "drop");
    QCOMPARE(picked.takeFirst()[0], "drop");
    QVERIFY(user.bar.isHidden());

    user.bar.jieshou_text_from_letters("dr");
    QTRY_VERIFY(user.bar.isVisible());
    user.bar.actions()[0]->trigger();
    user.click(1, "dry");
    QCOMPARE(user.shown(), "Dr DR | draw drop | draught");
    QCOMPARE(picked.size(), 0);
    user.bar.jieshou_text_from_letters("dr");
    QTRY_COMPARE(user.shown(), "Dr DR | draw drop | draught");
    const QString path = user.folder.filePath("Plenwick_res/deleted_english_words.txt");
    QTRY_COMPARE(read_file(path).value_or({}), "dry\n");
  }

  void never_covers_the_line_in_edit() {
    Dictation user("title\n" + QString("x = 1\n").repeated(30));
    user.canvas.widget.resize(600, 500);
    for (int number = 1; number < 20; number += 3) {
      user.canvas.scene().edit().enter({user.canvas.line(number), -1});
      user.bar.remove_all_buttons();
      user.say({"self", "name"});
      const QRect line = user.target().cursor_rect_on_screen();
      const QRect bar(user.bar.mapToGlobal(QPoint()), user.bar.size());
      QVERIFY(bar.bottom() < line.top() || bar.top() > line.bottom());
      QVERIFY(user.canvas.widget.rect().contains(user.bar.geometry()));
      QCOMPARE(user.bar.geometry().right(), 600 - 11);
    }
  }
};

const AddTest<CandidateWordBarTest> add("candidate_word_bar_test");
#include "candidate_word_bar_test.moc"
