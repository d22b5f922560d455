#pragma once

#include <QAction>
#include <QMenu>
#include <QPointer>

// Shows in each entry the number by which a spoken word chooses it: behind the text or, without
// `hide12`, before it. Gives the entries in the order of their numbers, which begin with 21; for
// some numbers there is none.
QList<QAction*> rename_actions_and_record(const QMenu& context_menu, bool hide12 = true);

// The menu from which a spoken number chooses. Whoever opens a menu may delete it at any time.
class NumberedMenu {
 public:
  // Numbers the entries, remembers the menu and opens it without waiting for an answer.
  void popup(QMenu& menu, const QPoint& place, bool hide12 = true);
  // True when it was open.
  bool delete_context_menu();

  // None for a number that no entry has.
  QAction* action(int number) const;

  bool is_open() const { return menu_ && menu_->isVisible(); }
  // Closes the menu and does what the entry says. False for a number that no entry has.
  bool choose(int number);

 private:
  QPointer<QMenu> menu_;
  QList<QPointer<QAction>> actions_;
};
