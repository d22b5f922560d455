#include "browser/keyword_score_dialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QSpinBox>

#include "base/python_text.h"

KeywordScoreDialog::KeywordScoreDialog(Language language, QWidget* parent)
    : QDialog(parent), keyword_input_(new QLineEdit), score_input_(new QSpinBox) {
  setWindowTitle(ui_text("Add Keyword and Score", "添加关键词和分数").in(language));
  score_input_->setRange(0, 10);
  score_input_->setFixedWidth(80);

  auto* buttons = new QDialogButtonBox;
  buttons->addButton(ui_text("OK", "确定").in(language), QDialogButtonBox::AcceptRole);
  buttons->addButton(ui_text("Cancel", "取消").in(language), QDialogButtonBox::RejectRole);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  auto* layout = new QFormLayout(this);
  layout->addRow(ui_text("Keyword:", "关键词:").in(language), keyword_input_);
  layout->addRow(ui_text("Score (0-10):", "分数 (0-10):").in(language), score_input_);
  layout->addRow(buttons);
  keyword_input_->setPlaceholderText(ui_text("Enter keyword text", "输入关键词").in(language));
  setMinimumWidth(330);
}

std::pair<QString, int> KeywordScoreDialog::get_values() const {
  return {strip(keyword_input_->text()), score_input_->value()};
}
