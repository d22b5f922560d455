#pragma once

#include <QTimer>
#include <QTreeWidget>
#include <optional>

#include "base/ordered_json.h"
#include "base/ui_text.h"

// Most steps are over then, and nothing flickers.
inline constexpr std::chrono::milliseconds step_patience(300);

// The values at the line where a debugged program waits, from the debug server's own records. What
// the user has opened stays open and is brought up to date at each stop.
class VariablesTree : public QTreeWidget {
  Q_OBJECT
 public:
  explicit VariablesTree(Language language);

  // The program waits; the variables of these scopes are told next.
  void show_scopes(const JsonArray& scopes);
  void show_variables(int reference, const JsonArray& variables);
  // A command may have changed any value.
  void renew();
  // The program goes on: no value holds any more.
  void forget_values();

 signals:
  // show_variables() is to bring what is in a variable.
  void variables_wanted(int reference);

 private:
  void populate_variables_tree(const JsonArray& variables_info, QTreeWidgetItem* parent);
  void show_record(const Json& record, QTreeWidgetItem* item);
  void on_item_expanded(QTreeWidgetItem* item);
  void fill_open_items(int reference, QTreeWidgetItem* parent);

  const Language language_;
  QHash<int, JsonArray> known_variables_;  // by reference, since the values may have changed
  QTimer clear_timer_;
  std::optional<int> old_scroll_value_;  // while the values are hidden
};
