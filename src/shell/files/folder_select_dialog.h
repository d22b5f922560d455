#pragma once

#include <QDialog>

#include "base/ui_text.h"

class QLineEdit;
class QListWidget;

// Offers the folders opened before. Any other one can be typed, or looked for when the dialog ends
// with THIRD_BUTTON_CODE.
class FolderSelectDialog : public QDialog {
  Q_OBJECT
 public:
  static constexpr int THIRD_BUTTON_CODE = 100;

  FolderSelectDialog(const QStringList& history_paths, Language language,
                     QWidget* parent = nullptr);

  // The typed path, else the chosen one; empty when there is neither.
  QString selected_folder_path() const;

 protected:
  void paintEvent(QPaintEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void strike_out(const QList<int>& missing);

  QListWidget* const list_widget_;
  QLineEdit* const path_input_;
};
