#pragma once

#include <QList>

class QAction;
class QMenu;

// Shows in each entry the number by which a spoken word chooses it: behind the text or, without
// `hide12`, before it. Gives the entries in the order of their numbers, which begin with 21; for
// some numbers there is none.
QList<QAction*> rename_actions_and_record(const QMenu& context_menu, bool hide12 = true);
