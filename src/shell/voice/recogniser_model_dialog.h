#pragma once

#include <QDialog>

#include "base/ui_text.h"

class QAbstractButton;
class QLabel;
class QLineEdit;
struct WordLists;

// Asks for the recogniser that takes the place of the program's own, and remembers it in the
// vocabulary "kaldi_model". The dialog deletes itself.
class RecogniserModelDialog : public QDialog {
  Q_OBJECT
 public:
  // The vocabularies are in the folder `res_path`.
  RecogniserModelDialog(const WordLists& word_lists, const QString& res_path, Language language,
                        QWidget* parent = nullptr);

 signals:
  // Both are empty when the program shall use its own.
  void model_chosen(const QString& library, const QString& model_folder);

 private:
  void accept() override;
  void show_problem(const UiText& problem);

  const QString res_path_;
  const Language language_;
  QLineEdit* const library_;
  QLineEdit* const model_folder_;
  QLabel* const problem_;
  QAbstractButton* ok_button_;
};
