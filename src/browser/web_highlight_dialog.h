#pragma once

#include <QDialog>
#include <functional>

#include "base/ui_text.h"
#include "browser/highlight_words.h"

// In which the user edits the words that are marked in web pages, and keeps them under names.
class WebHighlightDialog : public QDialog {
  Q_OBJECT
 public:
  // `score_place` tells where the page's score stands on the screen. Configurations are kept in
  // `config_dir`.
  WebHighlightDialog(Language language, const QString& config_dir,
                     const std::function<QPoint()>& score_place, QWidget* parent);

 signals:
  // Marks are wanted with these words, or none at all: also when the window was closed.
  void highlight_wanted(const HighlightWords& words);
  void highlight_unwanted();
  void score_moved(const QPoint& place);

 private:
  const Language language_;
  const QString config_dir_;
  const std::function<QPoint()> score_place_;
};
