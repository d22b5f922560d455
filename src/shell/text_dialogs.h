#pragma once

#include <QDialog>

class QDialogButtonBox;
class QTextEdit;

// Lets the user write a text of several lines.
class TextDialog : public QDialog {
  Q_OBJECT
 public:
  QString get_text() const;

 protected:
  TextDialog(const QString& title, const QString& accept_word, QWidget* parent);

  QTextEdit* const text_edit_;
  QDialogButtonBox* const buttons_;
};

// Shows a text to be changed or copied. A text that looks like HTML is shown formatted and loses
// its markup, so code doesn't belong here.
class EditTextDialog : public TextDialog {
  Q_OBJECT
 public:
  explicit EditTextDialog(const QString& initial_text = {}, QWidget* parent = nullptr);

  void copy_text() const;
};

// Asks for a question to the AI that is worth keeping.
class NewPromptDialog : public TextDialog {
  Q_OBJECT
 public:
  explicit NewPromptDialog(QWidget* parent = nullptr);
};
