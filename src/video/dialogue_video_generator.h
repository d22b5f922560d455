#pragma once

#include <QPlainTextEdit>
#include <QProgressBar>

#include "video/dialogue_video_thread.h"
#include "video/generator_columns.h"
#include "video/generator_settings.h"

struct TypedDialogue;

// The window in which a picture and a dialogue become a film. When it is closed, the run goes on.
class DialogueVideoGenerator : public QWidget {
  Q_OBJECT
 public:
  // What the first start shows stands in `sample_folder`.
  DialogueVideoGenerator(Language language, const QString& sample_folder, QWidget* parent);

  GeneratorColumns* const columns;
  QPushButton* const toggle_config_btn = new QPushButton;
  QPushButton* const save_config_btn = new QPushButton;
  QPushButton* const load_config_btn = new QPushButton;
  QPushButton* const generate_btn = new QPushButton;
  QPushButton* const play_btn = new QPushButton;
  QPushButton* const open_folder_btn = new QPushButton;
  QProgressBar* const progress_bar = new QProgressBar;  // hidden until the first run
  QPushButton* const cancel_btn = new QPushButton;      // shown while a film is made
  QPlainTextEdit* const log_view = new QPlainTextEdit;

  // Gives the film up; nothing is left of the run.
  void end_run() { worker_.reset(); }
  // For the next time that the program runs.
  void keep_dialogue();

 signals:
  void generation_wanted();  // whether or not there is enough for a film

 private:
  void set_widgets();
  void set_layout();
  void connect_signals();
  void keep_log_at_end();
  void toggle_config();

  void start_generation();
  void complete_font(const QString& font_path);
  void start_run(const QString& font_path);
  void tell_lines_left_out(const TypedDialogue& dialogue);
  void follow_run(const TypedDialogue& dialogue);
  void on_generation_finished();
  void set_running(bool is_running);
  void show_progress(int done, int count, const UiText& text);

  void play_video();
  void open_folder();
  // Calls `found` with the film's full path, or tells that there is no such file.
  void find_video(const std::function<void(const QString& path)>& found);

  void update_log(const QString& text);
  void update_log(const UiText& text) { update_log(text.in(language_)); }

  const Language language_;
  GeneratorSettings settings_;
  bool is_log_at_end_ = true;
  std::unique_ptr<DialogueVideoThread> worker_;  // while a film is made
};
