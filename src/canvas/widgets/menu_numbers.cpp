#include "canvas/widgets/menu_numbers.h"

constexpr int first_number = 21;

QList<QAction*> rename_actions_and_record(const QMenu& context_menu, bool hide12) {
  QList<QAction*> actions = context_menu.actions();
  actions.removeIf([](const QAction* action) { return action->isSeparator(); });
  for (const int place : {9, 19, 29, 39, 49})  // whole tens are taken by other commands
    if (actions.size() > place) actions.insert(place, nullptr);
  for (qsizetype i = 0; i < actions.size(); ++i) {
    if (!actions[i]) continue;
    const QString number = QString::number(first_number + i);
    const QString text = actions[i]->text();
    if (!hide12)
      actions[i]->setText(number + ": " + text + ' ');
    else if (!text.endsWith(' ' + number))  // some have it from the beginning
      actions[i]->setText(text + ' ' + number);
  }
  return actions;
}

void NumberedMenu::popup(QMenu& menu, const QPoint& place, bool hide12) {
  actions_.clear();
  for (QAction* action : rename_actions_and_record(menu, hide12)) actions_ += action;
  menu_ = &menu;
  menu.popup(place);
}

bool NumberedMenu::delete_context_menu() {
  if (!menu_) return false;
  const bool was_open = menu_->isVisible();
  menu_->close();
  menu_->deleteLater();
  menu_.clear();
  actions_.clear();
  return was_open;
}

QAction* NumberedMenu::action(int number) const { return actions_.value(number - first_number); }

bool NumberedMenu::choose(int number) {
  const QPointer<QAction> chosen = action(number);
  if (!is_open() || !chosen || !chosen->isEnabled()) return false;
  menu_->close();
  if (chosen) chosen->trigger();
  return true;
}
