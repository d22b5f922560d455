#include "run/debugger/variables_tree.h"

#include <QScrollBar>

#include "test_registry.h"

namespace {

JsonObject record(const QString& name, const QString& value, int reference = 0) {
  return {{"name", name}, {"value", value}, {"variablesReference", reference}};
}

// Answers like the debug server, and at once.
struct TestTree : VariablesTree {
  explicit TestTree(Language language = Language::English) : VariablesTree(language) {
    connect(this, &VariablesTree::variables_wanted, this, [this](int reference) {
      wanted += reference;
      show_variables(reference, variables.value(reference));
    });
  }
  void stop(const QMap<int, JsonArray>& now) {
    variables = now;
    wanted.clear();
    show_scopes({JsonObject{{"name", "Locals"}, {"variablesReference", now.firstKey()}}});
    show_variables(now.firstKey(), now.first());
  }

  // What can be seen, a line for each entry.
  QStringList text() const {
    QStringList lines;
    for (QModelIndex index = indexAt({}); index.isValid(); index = indexBelow(index)) {
      int level = 0;
      for (QModelIndex above = index.parent(); above.isValid(); above = above.parent()) ++level;
      const QTreeWidgetItem* item = itemFromIndex(index);
      lines += QString(level, ' ') + item->text(0) + ' ' + item->text(1);
    }
    return lines;
  }
  QTreeWidgetItem* item(const QString& name) const {
    return findItems(name, Qt::MatchExactly | Qt::MatchRecursive).value(0);
  }

  QMap<int, JsonArray> variables;
  QList<int> wanted;
};

}  // namespace

class VariablesTreeTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_open_is_brought_up_to_date() {
    TestTree tree;
    tree.stop({{1, {record("a", "[7]", 2), record("c", "[8]", 3)}},
               {2, {record("0", "7")}},
               {3, {record("0", "8")}}});
    QCOMPARE(tree.text(), QStringList({"Locals ", " a [7]", " c [8]"}));
    QCOMPARE(tree.wanted, QList<int>());  // only what is opened
    tree.item("c")->setExpanded(true);
    QCOMPARE(tree.text(), QStringList({"Locals ", " a [7]", " c [8]", "  0 8"}));

    const QTreeWidgetItem* c = tree.item("c");
    tree.setCurrentItem(tree.item("c"));
    tree.stop({{4, {record("b", "1"), record("c", "[8, 9]", 6)}},
               {6, {record("0", "8"), record("1", "9")}}});
    QCOMPARE(tree.text(), QStringList({"Locals ", " b 1", " c [8, 9]", "  0 8", "  1 9"}));
    QCOMPARE(tree.currentItem(), c);

    tree.variables[4] = {record("b", "2"), record("c", "None")};  // by a command
    tree.renew();
    QCOMPARE(tree.text(), QStringList({"Locals ", " b 2", " c None"}));
  }

  void a_list_in_itself_opens_step_by_step() {
    TestTree tree;
    tree.stop({{1, {record("a", "[[...]]", 2)}}, {2, {record("0", "[[...]]", 2)}}});
    tree.item("a")->setExpanded(true);
    tree.item("0")->setExpanded(true);
    const QStringList open = {"Locals ", " a [[...]]", "  0 [[...]]", "   0 [[...]]"};
    QCOMPARE(tree.text(), open);
    tree.stop({{3, {record("a", "[[...]]", 4)}}, {4, {record("0", "[[...]]", 4)}}});
    QCOMPARE(tree.text(), open);
    QCOMPARE(tree.wanted, QList<int>{4});
  }

  void groups_have_names_in_the_language_of_the_window() {
    TestTree tree(Language::Chinese);
    tree.stop({{1, {record("special variables", "", 2), record("Locals", "7")}}});
    QCOMPARE(tree.text(), QStringList({"局部变量 ", " 特殊变量 ", " Locals 7"}));
  }

  void values_go_when_the_program_goes_on() {
    TestTree tree;
    const QMap<int, JsonArray> variables = {{1, {record("a", "[7]", 2)}}, {2, {record("0", "7")}}};
    tree.stop(variables);
    tree.item("a")->setExpanded(true);
    tree.forget_values();
    QVERIFY(!tree.text().isEmpty());  // a step is over in a moment
    QTRY_COMPARE(tree.text(), QStringList());
    tree.stop(variables);
    QCOMPARE(tree.text(), QStringList({"Locals ", " a [7]", "  0 7"}));
  }

  void the_place_is_kept_while_the_program_goes_on() {
    TestTree tree;
    tree.show();
    JsonArray many;
    for (int i = 0; i < 100; ++i) many += record(QString::number(i), "7");
    tree.stop({{1, many}});
    tree.scrollToItem(tree.item("50"), QTreeWidget::PositionAtTop);
    const int place = tree.verticalScrollBar()->value();
    QVERIFY(place > 0);
    tree.forget_values();
    QTRY_COMPARE(tree.text(), QStringList());
    tree.stop({{1, many}});
    QCOMPARE(tree.verticalScrollBar()->value(), place);
  }
};

const AddTest<VariablesTreeTest> add("variables_tree_test");
#include "variables_tree_test.moc"
