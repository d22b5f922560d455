#include "shell/canvases/file_tab_bar.h"

#include "test_registry.h"

namespace {

QStringList texts(const QTabBar& bar) {
  QStringList all;
  for (int index = 0; index < bar.count(); ++index) all += bar.tabText(index);
  return all;
}

}  // namespace

class FileTabBarTest : public QObject {
  Q_OBJECT
 private slots:
  void files_of_the_same_name_are_told_apart() {
    const struct {
      QStringList open;
      QString name, unique;
    } cases[] = {
        {{}, "a.py", "a.py"},           {{"b.py"}, "a.py", "a.py"},
        {{"a.py"}, "a.py", "a.py (1)"}, {{"a.py", "a.py (2)", "a.py (x)"}, "a.py", "a.py (3)"},
        {{"a.py (2)"}, "a.py", "a.py"}, {{"%1 (x).py"}, "%1 (x).py", "%1 (x).py (1)"},
    };
    for (const auto& [open, name, unique] : cases) {
      FileTabBar bar;
      for (const QString& each : open) bar.add_tab_with_index(each);
      bar.update_biaoqian_names();  // the numbers are no part of the names
      QCOMPARE(bar.generate_unique_tab_name(name), unique);
    }
  }

  void numbers_come_and_go() {
    FileTabBar bar;
    for (const char* name : {"a.py", "b (1).py", "R&D.py"}) bar.add_tab_with_index(name);
    const QStringList plain{"a.py", "b (1).py", "R&&D.py"};
    QCOMPARE(texts(bar), plain);
    for (int time = 0; time < 2; ++time) bar.update_biaoqian_names();
    QCOMPARE(texts(bar), QStringList({"a.py (71)", "b (1).py (72)", "R&&D.py (73)"}));
    bar.update_biaoqian_names_with_space();
    QCOMPARE(texts(bar).first(), "a.py     ");
    bar.update_biaoqian_names();
    bar.rename_tab(0, "c.py");
    bar.remove_tab_with_index(1);
    QCOMPARE(texts(bar), QStringList({"c.py (71)", "R&&D.py (72)"}));
  }

  void scrolls_where_tabs_find_no_room() {
    FileTabBar bar;
    for (int number = 0; number < 20; ++number)
      bar.add_tab_with_index(QString("file_%1.py").arg(number));
    const int width = bar.tabRect(0).width();
    bar.resize(300, bar.sizeHint().height());
    bar.show();
    QCOMPARE(bar.tabRect(0).width(), width);  // no name is cut as long as it is short
    bar.rename_tab(19, QString(100, 'm'));
    QVERIFY(bar.tabRect(19).width() < bar.width());
    const int left = bar.tabRect(0).left();
    bar.scroll_right();
    QVERIFY(bar.tabRect(0).left() < left);
    bar.scroll_left();
    QCOMPARE(bar.tabRect(0).left(), left);
  }
};

const AddTest<FileTabBarTest> add("file_tab_bar_test");
#include "file_tab_bar_test.moc"
