#include "shell/search/word_lists_panel.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QShortcut>

#include "canvas/search/scene_words.h"

namespace {

struct Category {
  UiText title;
  QStringList SceneNames::*words;
};

const std::array<Category, 8>& categories() {
  static const std::array<Category, 8> all = {{
      {ui_text("external references:", "外部引用:"), &SceneNames::outside_word_list},
      {ui_text("class names:", "类名称:"), &SceneNames::class_word_list},
      {ui_text("attribute names:", "属性名:"), &SceneNames::attr_word_list},
      {ui_text("function names:", "函数名称:"), &SceneNames::def_word_list},
      {ui_text("variable names:", "变量名称:"), &SceneNames::var_word_list},
      {ui_text("verbs:", "动词:"), &SceneNames::dongci_word_list},
      {ui_text("nouns:", "名词:"), &SceneNames::mingci_word_list},
      {ui_text("connecting words:", "连接词:"), &SceneNames::connect_word_list},
  }};
  return all;
}

void filter_list_widget(QListWidget& list, const QString& beginning) {
  for (int row = 0; row < list.count(); ++row)
    list.setRowHidden(row, !list.item(row)->text().startsWith(beginning, Qt::CaseInsensitive));
}

}  // namespace

WordListsPanel::WordListsPanel(Language language) : shared_search_box_(new QLineEdit) {
  constexpr int columns = 4;
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->addWidget(shared_search_box_, 0, 0, 1, columns);
  shared_search_box_->setPlaceholderText(
      ui_text("Search in all lists...", "在所有列表中搜索...").in(language));
  for (const Category& category : categories()) {
    const int index = int(list_widgets_.size());
    auto* list = list_widgets_.emplace_back(new QListWidget);
    list->setUniformItemSizes(true);
    const int row = 1 + index / columns * 2;
    grid->addWidget(new QLabel(category.title.in(language)), row, index % columns);
    grid->addWidget(list, row + 1, index % columns);
    connect(shared_search_box_, &QLineEdit::textChanged, list,
            [list](const QString& beginning) { filter_list_widget(*list, beginning); });
    const auto pick = [this, list] {
      const QListWidgetItem* word = list->currentItem();
      if (word && !word->isHidden()) emit word_picked(word->text());
    };
    connect(list, &QListWidget::itemClicked, this, pick);
    new QShortcut(Qt::Key_Return, list, this, pick, Qt::WidgetShortcut);
  }
}

void WordListsPanel::show_names(const SceneNames& names) {
  shared_search_box_->clear();
  for (qsizetype index = 0; index < list_widgets_.size(); ++index) {
    list_widgets_[index]->clear();
    list_widgets_[index]->addItems(names.*categories()[index].words);
  }
}
