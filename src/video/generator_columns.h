#pragma once

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTextEdit>

#include "base/ui_text.h"

class QDialog;
class QFileDialog;
class QHBoxLayout;

// Widgets beside each other, as everywhere in this window.
QHBoxLayout* new_row(const QList<QWidget*>& widgets);

// All that the user sets for a film. The first two columns are the configuration panel, which is
// closed at first; picture and dialogue stand in the third one.
class GeneratorColumns : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QColor font_color READ font_color WRITE set_font_color)
  Q_PROPERTY(QColor bg_color READ bg_color WRITE set_bg_color)
  Q_PROPERTY(QString dialogue READ dialogue WRITE set_dialogue)
 public:
  explicit GeneratorColumns(Language language);

  QHBoxLayout* const columns_layout;
  QWidget* const left_widget = new QWidget;
  QWidget* const middle_widget = new QWidget;

  QGroupBox* const file_group = new QGroupBox;
  QLineEdit* const image_file_edit = new QLineEdit;
  QPushButton* const browse_image_btn = new QPushButton;
  QLineEdit* const output_video_edit = new QLineEdit;
  QPushButton* const browse_output_btn = new QPushButton;

  QGroupBox* const anim_group = new QGroupBox;
  QDoubleSpinBox* const scale_factor_spin = new QDoubleSpinBox;
  QSpinBox* const shake_amplitude_spin = new QSpinBox;
  QSpinBox* const shake_frequency_spin = new QSpinBox;
  QDoubleSpinBox* const pause_duration_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const transition_duration_spin = new QDoubleSpinBox;
  QSpinBox* const transition_frames_spin = new QSpinBox;
  QDoubleSpinBox* const first_speaker_focus_x_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const first_speaker_focus_y_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_focus_x_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_focus_y_spin = new QDoubleSpinBox;

  QGroupBox* const font_group = new QGroupBox;
  QSpinBox* const font_size_spin = new QSpinBox;
  QLineEdit* const font_path_edit = new QLineEdit;
  QPushButton* const browse_font_btn = new QPushButton;
  QLabel* const font_color_preview = new QLabel;
  QPushButton* const font_color_btn = new QPushButton;
  QLabel* const bg_color_preview = new QLabel;
  QPushButton* const bg_color_btn = new QPushButton;
  QSpinBox* const max_line_chars_spin = new QSpinBox;
  QComboBox* const subtitle_animation_combo = new QComboBox;

  QGroupBox* const voice_group = new QGroupBox;
  QComboBox* const first_speaker_voice_combo = new QComboBox;
  QComboBox* const second_speaker_voice_combo = new QComboBox;

  QGroupBox* const pos_group = new QGroupBox;
  QDoubleSpinBox* const first_speaker_hpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const first_speaker_vpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_hpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_vpos_spin = new QDoubleSpinBox;

  QLabel* const image_preview = new QLabel;
  QTextEdit* const dialogue_text_edit = new QTextEdit;

  const QColor& font_color() const { return font_color_; }
  const QColor& bg_color() const { return bg_color_; }
  // What is no colour changes nothing.
  void set_font_color(const QColor& color);
  void set_bg_color(const QColor& color);
  QString dialogue() const { return dialogue_text_edit->toPlainText(); }
  // The user can undo it.
  void set_dialogue(const QString& text);
  // Deletes the dialog once it is closed.
  void open_dialog(QDialog* dialog);
  // Shows the picture that is named now; none when there is no such file.
  void load_preview();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void connect_inputs();
  QFileDialog* new_path_dialog(QLineEdit* path, const UiText& title, const QString& filter);
  void browse_image();
  void browse_output();
  void browse_font();
  void choose_color(const UiText& title, const QColor& color, bool has_alpha,
                    void (GeneratorColumns::*take)(const QColor&));

  const Language language_;
  QColor font_color_;
  QColor bg_color_;
  int preview_number_ = 0;  // of the newest wish
};
