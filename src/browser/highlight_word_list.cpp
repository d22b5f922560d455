#include "browser/highlight_word_list.h"

#include "browser/dialog_parts.h"
#include "browser/highlight_swatch.h"

HighlightWordList::HighlightWordList(const Texts& texts, const QColor& mark_color,
                                     Language language)
    : texts_(texts), swatch_(highlight_swatch(mark_color)), language_(language) {
  connect(this, &QListWidget::itemChanged, this,
          [](QListWidgetItem* item) { item->setText(in_one_line(item->text())); });
}

QStringList HighlightWordList::words() const {
  QStringList words;
  for (int row = 0; row < count(); ++row) words += item(row)->text();
  return words;
}

void HighlightWordList::set_words(const QStringList& words) {
  clear();
  for (const QString& word : words) append(word);
}

void HighlightWordList::add_word() {
  const QInputDialog* prompt =
      ask_for_text(texts_.add_title, texts_.label, {}, language_, window());
  connect(prompt, &QInputDialog::textValueSelected, this, [this](const QString& word) {
    if (word.isEmpty()) return;
    append(word);
    setCurrentRow(count() - 1);
  });
}

void HighlightWordList::edit_word(int row) {
  const QPersistentModelIndex word = model()->index(row, 0);  // the list may be filled anew
  const QInputDialog* prompt =
      ask_for_text(texts_.edit_title, texts_.label, word.data().toString(), language_, window());
  connect(prompt, &QInputDialog::textValueSelected, this,
          [this, word](const QString& text) { model()->setData(word, text); });
}

void HighlightWordList::append(const QString& word) {
  auto* item = new QListWidgetItem(swatch_, in_one_line(word), this);
  item->setFlags(item->flags() | Qt::ItemIsEditable);
}
