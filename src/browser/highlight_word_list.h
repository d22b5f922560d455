#pragma once

#include <QListWidget>

#include "base/ui_text.h"

// Words that all have the same mark. They can be edited in place.
class HighlightWordList : public QListWidget {
  Q_OBJECT
 public:
  struct Texts {
    UiText add_title;
    UiText edit_title;
    UiText label;
  };
  HighlightWordList(const Texts& texts, const QColor& mark_color, Language language);

  QStringList words() const;
  void set_words(const QStringList& words);

  // Both ask the user for the word.
  void add_word();
  void edit_word(int row);

 private:
  void append(const QString& word);

  const Texts texts_;
  const QIcon swatch_;
  const Language language_;
};
