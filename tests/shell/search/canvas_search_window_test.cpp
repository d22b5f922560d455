#include "shell/search/canvas_search_window.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "canvas/search/scene_words.h"
#include "canvas/test_canvas.h"
#include "shell/search/search_result_list.h"
#include "shell/search/word_lists_panel.h"
#include "test_registry.h"

namespace {

struct TestWindow {
  TestWindow() {
    window.shiyong();
    if (!QTest::qWaitForWindowActive(&window)) qFatal("no active window");
  }
  // Wherever the keyboard is: an open list has it.
  void press(Qt::Key key) { QTest::keyClick(window.windowHandle(), key); }
  void type(const QString& text) {
    window.search_line->clear();
    for (const QChar letter : text) QTest::keyClick(window.windowHandle(), letter.toLatin1());
  }
  void search(const QString& text) {
    type(text);
    press(Qt::Key_Return);
  }
  QAbstractItemView& history() { return *window.search_line->completer()->popup(); }
  QString offered() {
    QStringList texts;
    const QAbstractItemModel& model = *history().model();
    for (int row = 0; history().isVisible() && row < model.rowCount(); ++row)
      texts += model.index(row, 0).data().toString();
    return texts.join('|');
  }
  static void click(QAbstractItemView& list, int row) {
    const QRect place = list.visualRect(list.model()->index(row, 0));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place.center());
  }

  QWidget main_window;
  CanvasSearchWindow window{main_window, Language::English};
  QSignalSpy searches{&window, &CanvasSearchWindow::search_wanted};
};

bool has_color(const QImage& picture, const QColor& color) {
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x)
      if (picture.pixelColor(x, y) == color) return true;
  return false;
}

}  // namespace

class CanvasSearchWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void a_pause_in_typing_searches() {
    TestWindow test;
    QTest::keyClicks(test.window.search_line, "abc");
    QTest::keyClick(test.window.search_line, Qt::Key_Backspace);
    QVERIFY(!test.searches.wait(900));  // two letters are too few
    QTest::keyClicks(test.window.search_line, "cd");
    QVERIFY(test.searches.wait());
    QCOMPARE(test.searches.size(), 1);
    QTest::keyClicks(test.window.search_line, "e");
    test.window.close();
    QVERIFY(!test.searches.wait(900));
    test.window.shiyong();
    QCOMPARE(test.window.search_line->text(), "abcde");
    test.window.showMinimized();
    test.window.shiyong();
    QVERIFY(!test.window.isMinimized());
  }

  void earlier_searches_are_offered() {
    TestWindow test;
    for (const char* text : {"import os", "print", "imp"}) test.search(text);
    QVERIFY(!test.searches.wait(900));
    QCOMPARE(test.searches.size(), 3);
    QCOMPARE(test.offered(), "");
    test.type("im");
    QCOMPARE(test.offered(), "import os|imp");
    const QPoint below =
        test.window.search_line->mapToGlobal(test.window.search_line->rect().bottomLeft());
    QVERIFY((test.history().geometry().topLeft() - below).manhattanLength() < 5);
    TestWindow::click(test.history(), 0);
    QCOMPARE(test.window.search_line->text(), "import os");
    QCOMPARE(test.offered(), "");

    test.type("imp");
    QCOMPARE(test.offered(), "import os|imp");
    QVERIFY(test.searches.wait());
    QCOMPARE(test.offered(), "");  // the results can be clicked
    test.press(Qt::Key_Return);    // the same search

    test.search({});
    QCOMPARE(test.offered(), "import os|print|imp|imp");
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}) test.press(key);
    QCOMPARE(test.window.search_line->text(), "print");
    QCOMPARE(test.offered(), "");
  }

  void only_the_last_hundred_searches_are_kept() {
    TestWindow test;
    test.search({});
    QCOMPARE(test.offered(), "");
    for (int i = 0; i < 101; ++i) test.search(QString::number(i));
    test.search({});
    QCOMPARE(test.offered().split('|').size(), 100);
    QVERIFY(test.offered().startsWith("1|2|"));
  }

  void a_word_from_the_lists_goes_into_the_search() {
    TestWindow test;
    test.window.word_lists_button->click();
    SceneNames names;
    names.class_word_list = {"Tide", "Harbour"};
    names.dongci_word_list = {"hide", "harvest"};
    test.window.word_lists->show_names(names);
    auto* filter = test.window.word_lists->findChild<QLineEdit*>();
    filter->setFocus();
    QTest::keyClicks(filter, "HA");
    const QList<QListWidget*> lists = test.window.word_lists->findChildren<QListWidget*>();
    QCOMPARE(lists.size(), 8);
    for (const int kind : {1, 5}) {
      QCOMPARE(lists[kind]->isRowHidden(0), true);
      TestWindow::click(*lists[kind], 1);
    }
    QCOMPARE(test.window.search_line->text(), "Harbour harvest");
    QTest::keyClick(lists[5], Qt::Key_Return);
    QCOMPARE(test.window.search_line->text(), "Harbour harvest harvest");
    filter->setFocus();
    QVERIFY(test.searches.wait());
    QVERIFY(filter->hasFocus());  // the user may be looking for the next word
    test.window.word_lists->show_names(names);
    QVERIFY(!lists[1]->isRowHidden(0));
  }

  void speaks_one_language() {
    for (const Language language : {Language::English, Language::Chinese}) {
      QWidget main_window;
      const CanvasSearchWindow window(main_window, language);
      QStringList texts;
      for (const auto* button : window.findChildren<QAbstractButton*>()) texts += button->text();
      for (const auto* label : window.findChildren<QLabel*>()) texts += label->text();
      for (const auto* line : window.findChildren<QLineEdit*>()) texts += line->placeholderText();
      texts.removeAll({});
      QVERIFY(texts.size() > 10);
      for (const QString& text : texts)
        QVERIFY2(text.contains(QRegularExpression("\\p{Han}")) == (language == Language::Chinese),
                 qPrintable(text));
    }
  }

  void found_words_are_red() {
    const struct {
      QString line;
      QStringList words;
      bool is_red;
    } cases[] = {{"Main main", {"ma", "MAIN"}, true},
                 {"f(x)", {"(", ""}, true},
                 {"f(x)", {"f."}, false},
                 {"f(x)", {"", ""}, false},
                 {"f(x)", {}, false}};
    for (const auto& [text, words, is_red] : cases) {
      TestCanvas canvas(text);
      SearchResultList list;
      list.show_matched_item_lines({{&canvas.scene(), canvas.line(1), "a.py"}}, words);
      QCOMPARE(has_color(list.grab().toImage(), Qt::red), is_red);
    }
  }

  void lines_stand_below_their_canvas() {
    TestCanvas canvas("a\nb\nc\n");
    QList<FoundLine> lines;
    for (const QString title : {"A", "A", "B", "A"})
      lines += {&canvas.scene(), canvas.line(1), title, title == "B" ? 2 : 0};
    SearchResultList list;
    list.show_matched_item_lines(lines, {});
    QStringList rows;
    for (int row = 0; row < list.count(); ++row) rows += list.item(row)->text();
    QCOMPARE(rows, QStringList({"A:  ", "    a", "    a", "B:  ", QString(20, ' ') + "a",
                                "A:  ", "    a"}));
    QCOMPARE(list.get_result_item_by_index(3), list.item(4));
    QCOMPARE(list.get_result_item_by_index(5), nullptr);
    list.selected_item = list.item(1);
    QVERIFY(has_color(list.grab().toImage(), Qt::yellow));
    list.show_matched_item_lines(lines, {});
    QVERIFY(!has_color(list.grab().toImage(), Qt::yellow));
  }
};

const AddTest<CanvasSearchWindowTest> add("canvas_search_window_test");
#include "canvas_search_window_test.moc"
