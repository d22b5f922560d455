#include "shell/canvases/file_tab_bar.h"

#include <QAbstractButton>
#include <QRegularExpression>

namespace {

constexpr char look[] =
    "QTabBar::tab { background: #2e2e2e; color: #ffffff; border: 1px solid #555555;"
    "  border-bottom-color: #2e2e2e; padding: 5px 10px; height: 15px;"
    "  border-top-left-radius: 4px; border-top-right-radius: 4px;"
    "  border-bottom-left-radius: 0px; border-bottom-right-radius: 0px; }"
    "QTabBar::tab:selected, QTabBar::tab:hover { background: #555555; color: #ffffff; }"
    "QTabBar::tab:!selected { margin-top: 0px; }"
    "QTabBar::tab:selected { border-color: #ffaa00; border-bottom-color: transparent; }"
    "QTabBar::tab:hover { background: #444444; }";

}  // namespace

FileTabBar::FileTabBar() {
  setExpanding(false);
  setElideMode(Qt::ElideMiddle);
  setFocusPolicy(Qt::NoFocus);  // nothing would show it, and Ctrl+Tab goes through the files
#ifndef Q_OS_WIN
  setStyleSheet(look);
#endif
  connect(this, &QTabBar::tabMoved, this, [this] { update_biaoqian_names(shows_numbers_); });
}

int FileTabBar::add_tab_with_index(const QString& name) {
  setTabsClosable(true);  // not before: the button's picture delays the program's start
  const int index = addTab({});
  rename_tab(index, name);
  return index;
}

void FileTabBar::remove_tab_with_index(int index) {
  removeTab(index);
  update_biaoqian_names(shows_numbers_);
}

void FileTabBar::rename_tab(int index, const QString& name) {
  setAccessibleTabName(index, name);
  show_name(index, number_behind(index));
}

void FileTabBar::show_name(int index, const QString& behind) {
  setTabText(index, name_of(index).replace('&', "&&") + behind);  // a single one marks a key
}

QString FileTabBar::number_behind(int index) const {
  return shows_numbers_ ? QString(" (%1)").arg(index + first_number) : QString();
}

QString FileTabBar::generate_unique_tab_name(const QString& original_name) const {
  const QRegularExpression counter('^' + QRegularExpression::escape(original_name) +
                                   R"( \(\s*(\d+)\s*\)$)");
  bool is_taken = false;
  int largest = 0;
  for (int index = 0; index < count(); ++index) {
    const QString name = name_of(index);
    is_taken |= name == original_name;
    largest = std::max(largest, counter.match(name).captured(1).toInt());
  }
  return is_taken ? original_name + " (" + QString::number(largest + 1) + ')' : original_name;
}

void FileTabBar::update_biaoqian_names(bool with_number) {
  shows_numbers_ = with_number;
  for (int index = 0; index < count(); ++index) show_name(index, number_behind(index));
}

void FileTabBar::update_biaoqian_names_with_space() {
  for (int index = 0; index < count(); ++index) show_name(index, QString(5, ' '));
}

QSize FileTabBar::tabSizeHint(int index) const {
  constexpr int widest = 240;
  const QSize size = QTabBar::tabSizeHint(index);
  return {std::min(size.width(), widest), size.height()};
}

void FileTabBar::highlight_tab(int index) { setTabTextColor(index, Qt::red); }

void FileTabBar::click_scroll_button(const QString& name) {
  if (auto* button = findChild<QAbstractButton*>(name)) button->click();
}
