#pragma once

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTextEdit>

#include "base/ui_text.h"

class QFormLayout;
class QHBoxLayout;
class QVBoxLayout;

// All that the user sets for a film. The first two columns are the configuration panel, which is
// closed at first; picture and dialogue stand in the third one.
class GeneratorColumns : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QColor font_color READ font_color WRITE set_font_color)
  Q_PROPERTY(QColor bg_color READ bg_color WRITE set_bg_color)
 public:
  explicit GeneratorColumns(Language language);

  QHBoxLayout* const columns_layout;
  QWidget* const left_widget = new QWidget;
  QWidget* const middle_widget = new QWidget;

  QLineEdit* const image_file_edit = new QLineEdit;
  QLineEdit* const output_video_edit = new QLineEdit;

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

  QSpinBox* const font_size_spin = new QSpinBox;
  QLineEdit* const font_path_edit = new QLineEdit;
  QLabel* const font_color_preview = new QLabel;
  QLabel* const bg_color_preview = new QLabel;
  QSpinBox* const max_line_chars_spin = new QSpinBox;
  QComboBox* const subtitle_animation_combo = new QComboBox;
  QComboBox* const first_speaker_voice_combo = new QComboBox;
  QComboBox* const second_speaker_voice_combo = new QComboBox;
  QDoubleSpinBox* const first_speaker_hpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const first_speaker_vpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_hpos_spin = new QDoubleSpinBox;
  QDoubleSpinBox* const second_speaker_vpos_spin = new QDoubleSpinBox;

  QLabel* const image_preview = new QLabel;
  QTextEdit* const dialogue_text_edit = new QTextEdit;

  const QColor& font_color() const { return font_color_; }
  const QColor& bg_color() const { return bg_color_; }
  void set_font_color(const QColor& color);
  void set_bg_color(const QColor& color);
  // Shows the picture that is named now; none when there is no such file.
  void load_preview();

 private:
  Language language_;
  QColor font_color_ = Qt::white;
  QColor bg_color_ = QColor(0, 0, 0, 153);
};
