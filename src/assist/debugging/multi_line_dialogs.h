#pragma once

#include <QDialog>
#include <functional>

#include "base/ui_text.h"

class QDialogButtonBox;
class QListWidget;
class QPlainTextEdit;
class QVBoxLayout;

// Lets the user write lines such as code: Tab writes a tab, and no line is wrapped.
class MultiLineInputDialog : public QDialog {
  Q_OBJECT
 public:
  MultiLineInputDialog(const UiText& title, Language language, QWidget* parent = nullptr);

  // Returns at once, and the dialog deletes itself. The answer has the text also when the user does
  // not accept it.
  using GivenLines = std::function<void(const QString& text, bool is_accepted)>;
  void getMultiLineText(const GivenLines& answer);
  QString getText() const;

 protected:
  QPlainTextEdit* const editor_;
  QDialogButtonBox* const buttons_;
  QVBoxLayout* const layout_;
};

// Below the text it offers what could stand at the text cursor; a click puts it in.
class MultiLineInputWithSuggestions : public MultiLineInputDialog {
  Q_OBJECT
 public:
  // For a line, counted from 1, and a place in it, counted from 0.
  using Suggestions = std::function<QStringList(int line_number, int column_number)>;
  MultiLineInputWithSuggestions(const UiText& title, Language language, QWidget* parent = nullptr,
                                const Suggestions& get_autocomplete_suggestions = {});

 private:
  void on_text_changed();

  const Suggestions get_autocomplete_suggestions_;
  QListWidget* const suggestion_list_;
};
