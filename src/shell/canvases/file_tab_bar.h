#pragma once

#include <QTabBar>

// One tab for each file on display. The data of a tab is the "uuid" of its sub-window. While the
// user chooses a file by voice, every tab shows the number to say, also those that come then.
class FileTabBar : public QTabBar {
  Q_OBJECT
 public:
  FileTabBar();

  int add_tab_with_index(const QString& name);
  void remove_tab_with_index(int index);
  // Without what stands behind it on the tab.
  QString name_of(int index) const { return accessibleTabName(index); }
  void rename_tab(int index, const QString& name);
  // The name, with a number behind it if another tab has it already.
  QString generate_unique_tab_name(const QString& original_name) const;

  // "biaoqian" are the numbers on the tabs.
  void update_biaoqian_names(bool with_number = true);
  void update_biaoqian_names_with_space();
  static constexpr int first_number = 71;
  void highlight_tab(int index);

  void scroll_left() { click_scroll_button("ScrollLeftButton"); }
  void scroll_right() { click_scroll_button("ScrollRightButton"); }

 protected:
  QSize tabSizeHint(int index) const override;
  QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index); }

 private:
  void show_name(int index, const QString& behind);
  QString number_behind(int index) const;
  void click_scroll_button(const QString& name);

  bool shows_numbers_ = false;
};
