#include "assist/debugging/multi_line_dialogs.h"

#include <QDialogButtonBox>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QVBoxLayout>

#include "canvas/widgets/dialog_parts.h"

MultiLineInputDialog::MultiLineInputDialog(const UiText& title, Language language, QWidget* parent)
    : QDialog(parent),
      editor_(new QPlainTextEdit),
      buttons_(make_dialog_buttons(*this, ui_text("OK", "确定").in(language))),
      layout_(new QVBoxLayout(this)) {
  setWindowTitle(title.in(language));
  editor_->ensurePolished();  // or its font is still another one
  editor_->setTabStopDistance(2 * editor_->fontMetrics().horizontalAdvance('a'));
  editor_->setWordWrapMode(QTextOption::NoWrap);
  layout_->addWidget(editor_);
  layout_->addWidget(buttons_);
}

void MultiLineInputDialog::getMultiLineText(const GivenLines& answer) {
  setAttribute(Qt::WA_DeleteOnClose);
  connect(this, &QDialog::finished, this,
          [this, answer](int result) { answer(getText(), result == Accepted); });
  open();
}

QString MultiLineInputDialog::getText() const { return editor_->toPlainText(); }

MultiLineInputWithSuggestions::MultiLineInputWithSuggestions(
    const UiText& title, Language language, QWidget* parent,
    const Suggestions& get_autocomplete_suggestions)
    : MultiLineInputDialog(title, language, parent),
      get_autocomplete_suggestions_(get_autocomplete_suggestions),
      suggestion_list_(new QListWidget) {
  buttons_->addButton(ui_text("Cancel", "取消").in(language), QDialogButtonBox::RejectRole);
  layout_->insertWidget(1, suggestion_list_);
  suggestion_list_->hide();
  if (!get_autocomplete_suggestions) return;
  connect(editor_, &QPlainTextEdit::textChanged, this,
          &MultiLineInputWithSuggestions::on_text_changed);
  connect(suggestion_list_, &QListWidget::itemClicked, this, [this](const QListWidgetItem* item) {
    editor_->insertPlainText(item->text());
    suggestion_list_->hide();
  });
}

void MultiLineInputWithSuggestions::on_text_changed() {
  const QTextCursor cursor = editor_->textCursor();
  suggestion_list_->clear();
  suggestion_list_->addItems(
      get_autocomplete_suggestions_(cursor.blockNumber() + 1, cursor.positionInBlock()));
  suggestion_list_->setVisible(suggestion_list_->count() > 0);
}
