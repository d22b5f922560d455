#include "browser/highlight_keyword_table.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QSpinBox>

#include "base/python_text.h"
#include "browser/dialog_parts.h"
#include "browser/highlight_swatch.h"

namespace {

// The keyword is without white space around it; it may be empty.
void ask_for_keyword(Language language, QWidget* asker,
                     const std::function<void(const QString& keyword, int score)>& given) {
  auto* dialog = new QDialog(asker->window());
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(ui_text("Add Keyword and Score", "添加关键词和分数").in(language));
  dialog->setMinimumWidth(330);
  auto* keyword_input = new QLineEdit;
  keyword_input->setPlaceholderText(ui_text("Enter keyword text", "输入关键词").in(language));
  auto* score_input = new QSpinBox;
  score_input->setRange(0, 10);
  score_input->setFixedWidth(80);
  auto* buttons = new QDialogButtonBox;
  buttons->addButton(ui_text("OK", "确定").in(language), QDialogButtonBox::AcceptRole);
  buttons->addButton(ui_text("Cancel", "取消").in(language), QDialogButtonBox::RejectRole);
  auto* layout = new QFormLayout(dialog);
  layout->addRow(ui_text("Keyword:", "关键词:").in(language), keyword_input);
  layout->addRow(ui_text("Score (0-10):", "分数 (0-10):").in(language), score_input);
  layout->addRow(buttons);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  QObject::connect(dialog, &QDialog::accepted, asker,
                   [=] { given(strip(keyword_input->text()), score_input->value()); });
  dialog->open();
}

}  // namespace

HighlightKeywordTable::HighlightKeywordTable(Language language)
    : QTableWidget(0, 2), language_(language) {
  setHorizontalHeaderLabels(
      {ui_text("Keyword", "关键词").in(language), ui_text("Score", "分数").in(language)});
  horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
  horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  horizontalHeader()->setHighlightSections(false);
  horizontalHeader()->setSectionsClickable(false);
  verticalHeader()->hide();
  verticalHeader()->setDefaultSectionSize(25);
  setShowGrid(false);
  setSelectionBehavior(SelectRows);
  setSelectionMode(SingleSelection);
  setTabKeyNavigation(false);  // Tab leads to the buttons
  connect(this, &QTableWidget::itemChanged, this,
          [](QTableWidgetItem* item) { item->setText(in_one_line(item->text())); });
  connect(this, &QTableWidget::itemChanged, this, &HighlightKeywordTable::color_swatches);
  connect(model(), &QAbstractItemModel::rowsRemoved, this, &HighlightKeywordTable::color_swatches);
}

Result<ScoredKeywords> HighlightKeywordTable::keywords() const {
  ScoredKeywords keywords;
  QHash<QString, qsizetype> places;
  for (int row = 0; row < rowCount(); ++row) {
    const Result<int> score = this->score(row);
    if (!score) return Error{score.error()};
    const QString keyword = item(row, 0)->text();
    if (!places.contains(keyword)) {
      places[keyword] = keywords.size();
      keywords.emplace_back(keyword, 0);
    }
    keywords[places[keyword]].second = *score;
  }
  return keywords;
}

void HighlightKeywordTable::set_keywords(const ScoredKeywords& keywords) {
  setRowCount(0);
  for (const auto& [keyword, score] : keywords) append(keyword, score);
  color_swatches();
}

void HighlightKeywordTable::add_word() {
  ask_for_keyword(language_, this, [this](const QString& keyword, int score) {
    if (keyword.isEmpty()) return;
    append(keyword, score);
    color_swatches();
    selectRow(rowCount() - 1);
  });
}

void HighlightKeywordTable::edit_word(int row) {
  const Result<int> score = this->score(row);
  if (!score) return show_warning(score.error(), language_, window());
  const QPersistentModelIndex word = model()->index(row, 0);  // the table may be filled anew
  const QInputDialog* prompt =
      ask_for_text(ui_text("Edit Keyword", "编辑关键词"), ui_text("Enter keyword:", "输入关键词:"),
                   word.data().toString(), language_, window());
  connect(prompt, &QInputDialog::textValueSelected, this,
          [this, word, score = *score](const QString& keyword) {
            ask_for_score(word, keyword, score);
          });
}

void HighlightKeywordTable::ask_for_score(const QPersistentModelIndex& word, const QString& keyword,
                                          int score) {
  const QInputDialog* prompt =
      ask_for_number(ui_text("Edit Score", "编辑分数"), ui_text("Enter score:", "输入分数:"), score,
                     100, language_, window());
  connect(prompt, &QInputDialog::intValueSelected, this, [this, word, keyword](int new_score) {
    model()->setData(word, keyword);
    model()->setData(word.sibling(word.row(), 1), QString::number(new_score));
  });
}

void HighlightKeywordTable::append(const QString& keyword, int score) {
  const QSignalBlocker blocker(this);
  const int row = rowCount();
  insertRow(row);
  setItem(row, 0, new QTableWidgetItem(in_one_line(keyword)));
  setItem(row, 1, new QTableWidgetItem(QString::number(score)));
}

Result<int> HighlightKeywordTable::score(int row) const {
  const std::optional<qint64> score = read_integer(item(row, 1)->text());
  if (score && std::in_range<int>(*score)) return int(*score);
  return Error{ui_text("Row %1 (“%2”): the score must be a whole number.",
                       "第 %1 行（“%2”）：分数必须是整数。")
                   .arg(QString::number(row + 1), item(row, 0)->text())};
}

// All of them, since the highest score tells what the others mean.
void HighlightKeywordTable::color_swatches() {
  QHash<QString, int> scores;
  for (int row = 0; row < rowCount(); ++row) {
    if (const Result<int> score = this->score(row)) scores[item(row, 0)->text()] = *score;
  }
  const int highest_score =
      scores.isEmpty() ? 0 : *std::max_element(scores.cbegin(), scores.cend());
  const QSignalBlocker blocker(this);
  for (int row = 0; row < rowCount(); ++row) {
    const auto score = scores.constFind(item(row, 0)->text());
    item(row, 0)->setIcon(highlight_swatch(score == scores.cend()
                                               ? QColor(Qt::transparent)
                                               : keyword_mark_color(*score, highest_score)));
  }
}
