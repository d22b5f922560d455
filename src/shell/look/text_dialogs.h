#pragma once

#include <QDialog>
#include <functional>
#include <optional>

#include "base/ui_text.h"

class QDialogButtonBox;
class QTextEdit;

// Lets the user write a text of several lines.
class TextDialog : public QDialog {
  Q_OBJECT
 public:
  QString get_text() const;

 protected:
  TextDialog(const UiText& title, const UiText& accept_word, Language language, QWidget* parent);

  QTextEdit* const text_edit_;
  QDialogButtonBox* const buttons_;
};

// Shows a text to be changed or copied. A text that looks like HTML is shown formatted and loses
// its markup, so code doesn't belong here.
class EditTextDialog : public TextDialog {
  Q_OBJECT
 public:
  EditTextDialog(const QString& initial_text, Language language, QWidget* parent = nullptr);

  void copy_text() const;
};
// Returns at once. The answer is none when the user does not confirm.
void ask_for_edited_text(const QString& initial_text, Language language,
                         const std::function<void(const std::optional<QString>&)>& answer,
                         QWidget* parent = nullptr);

// Asks for a question to the AI that is worth keeping.
class NewPromptDialog : public TextDialog {
  Q_OBJECT
 public:
  explicit NewPromptDialog(Language language, QWidget* parent = nullptr);
};
