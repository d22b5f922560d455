#include "canvas/widgets/menu_numbers.h"

#include <QMenu>

#include "test_registry.h"

class MenuNumbersTest : public QObject {
  Q_OBJECT
 private slots:
  void each_entry_shows_the_number_that_chooses_it() {
    for (const auto& [entries, last_number] :
         {std::pair(0, 20), {9, 29}, {10, 31}, {18, 39}, {19, 41}, {50, 75}, {56, 81}}) {
      QMenu menu;
      for (int i = 0; i < entries; ++i) {
        menu.addAction("entry");
        menu.addSeparator();
      }
      const QList<QAction*> actions = rename_actions_and_record(menu);
      QCOMPARE(actions.size(), last_number - 20);
      QCOMPARE(actions.size() - actions.count(nullptr), entries);
      for (int number = 21; number <= last_number; ++number)
        if (const QAction* action = actions[number - 21])
          QCOMPARE(action->text(), "entry " + QString::number(number));
        else
          QVERIFY(number % 10 == 0 && number <= 70);
    }
  }

  void numbers_stand_before_the_text_or_have_been_there_before() {
    QMenu menu;
    for (const char* text : {"Undo 21", "Redo 22", "copy"}) menu.addAction(text);
    rename_actions_and_record(menu);
    QCOMPARE(menu.actions()[0]->text(), "Undo 21");
    QCOMPARE(menu.actions()[2]->text(), "copy 23");
    QMenu results;
    results.addAction("Tide    /Sea.");
    rename_actions_and_record(results, false);
    QCOMPARE(results.actions()[0]->text(), "21: Tide    /Sea. ");
  }

  void a_menu_can_be_put_away_before_and_after_it_was_closed() {
    NumberedMenu numbered;
    QVERIFY(!numbered.delete_context_menu());
    for (const bool is_open : {true, false}) {
      const QPointer<QMenu> menu = new QMenu;
      menu->addAction("entry");
      numbered.popup(*menu, {}, true);
      if (!is_open) menu->close();
      QCOMPARE(numbered.delete_context_menu(), is_open);
      QTRY_VERIFY(!menu);
    }
    numbered.popup(*std::make_unique<QMenu>(), {});  // gone already
    QVERIFY(!numbered.delete_context_menu());
  }
};

const AddTest<MenuNumbersTest> add("menu_numbers_test");
#include "menu_numbers_test.moc"
