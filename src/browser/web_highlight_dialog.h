#pragma once

#include <QDialog>
#include <functional>

#include "base/ui_text.h"
#include "browser/highlight_parameters.h"

class HighlightKeywordTable;
class HighlightWordList;
class QCheckBox;
class QLineEdit;
class QVBoxLayout;

// In which the user edits the words that are marked in web pages, and keeps them under names.
class WebHighlightDialog : public QDialog {
  Q_OBJECT
 public:
  // `score_place` tells where the page's score stands on the screen. Configurations are kept in
  // `config_dir`.
  WebHighlightDialog(Language language, const QString& config_dir,
                     const std::function<QPoint()>& score_place, QWidget* parent);

 signals:
  // With one word at least.
  void highlight_wanted(const HighlightWords& words);
  // Also when the window was closed.
  void highlight_unwanted();
  void score_moved(const QPoint& place);
  // Why there are no marks, which the user may have expected. The window is gone.
  void noted(const UiText& note);

 protected:
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  struct SectionTexts {
    UiText heading;
    UiText add_button;
    UiText edit_warning;  // when nothing is selected
    UiText delete_warning;
  };
  template <typename Words>
  void add_section(Words* words, int height, const SectionTexts& texts);
  void add_configuration_buttons();
  void add_position_row();
  void add_ok_button();

  // Without the position. An error when a score is no integer.
  Result<HighlightParameters> get_updated_values() const;
  void show_values(const HighlightParameters& parameters);
  void apply_changes();
  void save_parameters();
  void save_as(const QString& name, HighlightParameters parameters);
  void load_parameters();
  void show_load_error(const UiText& reason);
  void show_error(const UiText& text, const UiText& reason);
  void move_dialog_to_coords();

  const Language language_;
  const QString config_dir_;
  const std::function<QPoint()> score_place_;
  QString current_config_name_;  // saved last
  bool is_on_ = false;           // the last time that the window was left

  QCheckBox* const checkbox_;
  HighlightKeywordTable* const keywords_table_;
  HighlightWordList* const banned_list_;
  HighlightWordList* const confidential_list_;
  QLineEdit* const coords_input_;
  QVBoxLayout* const layout_;
};
