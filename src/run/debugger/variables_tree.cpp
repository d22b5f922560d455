#include "run/debugger/variables_tree.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace {

// What has room in a line: a text of many thousand letters takes long to lay out.
class LineBeginning : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;
  QString displayText(const QVariant& value, const QLocale&) const override {
    return value.toString().left(1000);
  }
};

// The debug server's own names are English. A variable may be called like a scope, but none has a
// blank in its name.
QString group_name(const QString& name, bool is_scope, Language language) {
  static const QHash<QString, QString> scopes = {{"Locals", "局部变量"}, {"Globals", "全局变量"}};
  static const QHash<QString, QString> groups = {{"special variables", "特殊变量"},
                                                 {"protected variables", "受保护的变量"},
                                                 {"function variables", "函数变量"},
                                                 {"class variables", "类变量"}};
  if (language == Language::English) return name;
  return (is_scope ? scopes : groups).value(name, name);
}

int reference_of(const QTreeWidgetItem& item) { return item.data(0, Qt::UserRole).toInt(); }

}  // namespace

VariablesTree::VariablesTree(Language language) : language_(language) {
  setHeaderLabels({ui_text("Variable", "变量").in(language), ui_text("Value", "值").in(language)});
  header()->resizeSection(0, 200);
  setUniformRowHeights(true);
  setItemDelegate(new LineBeginning(this));
  connect(this, &QTreeWidget::itemExpanded, this, &VariablesTree::on_item_expanded);
  clear_timer_.setSingleShot(true);
  clear_timer_.setInterval(step_patience);
  connect(&clear_timer_, &QTimer::timeout, this, [this] {
    if (!old_scroll_value_) old_scroll_value_ = verticalScrollBar()->value();
    // Out of sight they keep what is open in them for the next stop.
    for (int i = 0; i < topLevelItemCount(); ++i) topLevelItem(i)->setHidden(true);
  });
}

void VariablesTree::show_scopes(const JsonArray& scopes) {
  clear_timer_.stop();
  known_variables_.clear();
  const QString first_scope = topLevelItem(0) ? topLevelItem(0)->text(0) : QString();
  populate_variables_tree(scopes, invisibleRootItem());
  if (const std::optional<int> value = std::exchange(old_scroll_value_, {})) {
    for (int i = 0; i < topLevelItemCount(); ++i) topLevelItem(i)->setHidden(false);
    executeDelayedItemsLayout();  // until then there is no room to scroll
    verticalScrollBar()->setValue(*value);
  }
  QTreeWidgetItem* first = topLevelItem(0);
  if (first && first->text(0) != first_scope) first->setExpanded(true);
}

void VariablesTree::show_variables(int reference, const JsonArray& variables) {
  known_variables_[reference] = variables;
  fill_open_items(reference, invisibleRootItem());
}

void VariablesTree::renew() {
  known_variables_.clear();
  for (int i = 0; i < topLevelItemCount(); ++i)
    emit variables_wanted(reference_of(*topLevelItem(i)));
}

void VariablesTree::forget_values() { clear_timer_.start(); }

// Items that are there already stay, with what is open in them.
void VariablesTree::populate_variables_tree(const JsonArray& variables_info,
                                            QTreeWidgetItem* parent) {
  int row = 0;
  for (const Json& record : variables_info) {
    const QString name =
        group_name(record["name"].to_string(), parent == invisibleRootItem(), language_);
    int same = row;
    while (same < parent->childCount() && parent->child(same)->text(0) != name) ++same;
    if (same == parent->childCount())
      parent->insertChild(row, new QTreeWidgetItem({name}));
    else
      while (same-- > row) delete parent->child(row);
    show_record(record, parent->child(row++));
  }
  while (parent->childCount() > row) delete parent->child(row);
}

void VariablesTree::show_record(const Json& record, QTreeWidgetItem* item) {
  item->setText(1, record["value"].to_string());
  const int reference = int(record["variablesReference"].to_integer());
  item->setData(0, Qt::UserRole, reference > 0 ? reference : QVariant());
  if (reference <= 0)
    qDeleteAll(item->takeChildren());
  else if (item->isExpanded())
    on_item_expanded(item);
  else if (item->childCount() == 0)
    item->addChild(new QTreeWidgetItem({ui_text("Loading...", "正在读取...").in(language_)}));
}

void VariablesTree::on_item_expanded(QTreeWidgetItem* item) {
  const int reference = reference_of(*item);
  if (known_variables_.contains(reference))
    populate_variables_tree(known_variables_[reference], item);
  else if (item->parent())  // scopes are told without a question
    emit variables_wanted(reference);
}

// Several items can have one reference, also one in the other: a list may contain itself.
void VariablesTree::fill_open_items(int reference, QTreeWidgetItem* parent) {
  for (int i = 0; i < parent->childCount(); ++i) {
    QTreeWidgetItem* item = parent->child(i);
    if (!item->isExpanded()) continue;
    if (reference_of(*item) == reference)
      on_item_expanded(item);
    else
      fill_open_items(reference, item);
  }
}
