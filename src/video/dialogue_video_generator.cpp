/*
 * Lets the user make a film from a picture and a typed dialogue, follow or cancel the work, and
 * play the result. The generate button first settles the font in the background; then the dialogue
 * is read, the settings are saved and a DialogueVideoThread gets its own copy of the inputs.
 * `worker_` is the state that these steps share: while it is set, no second run begins. Progress
 * and outcome come back as the thread's signals and end in the log and the progress bar.
 */
#include "video/dialogue_video_generator.h"

#include <QDir>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/printing.h"
#include "base/system_opener.h"
#include "video/dialogue_text.h"
#include "video/picture_tools.h"

namespace {

// The window's width while the two settings columns are hidden; open_width is for when they are
// shown.
constexpr int closed_width = 500;
constexpr int open_width = 1200;

const UiText no_font = ui_text("Warning: No available font found, subtitles may not display!",
                               "警告：未找到可用字体，字幕可能无法显示！");

// Puts a window where all of it can be seen, smaller if need be. Its frame is the desktop's, which
// tells its size only once the window is shown.
void place_on_screen(QWidget& window, QRect place, const QScreen& screen) {
  // Until the window is shown, geometry().y() - window.y() is 0 and the style's height has to do.
  // setGeometry() below doesn't count the frame, so the title bar needs this room above the
  // window.
  const int title_height = std::max(window.style()->pixelMetric(QStyle::PM_TitleBarHeight),
                                    window.geometry().y() - window.y());
  const QRect room = screen.availableGeometry().adjusted(4, title_height, -4, -4);
  place.setSize(place.size().boundedTo(room.size()));
  // The size already fits the room, so a move in from the right can't push the left edge out. In a
  // room from 4 to 1915, a window at x = 800 that grows to a width of 1200 would end at 1999; it
  // is moved to end at 1915 and begins at 716.
  place.moveRight(std::min(place.right(), room.right()));
  place.moveBottom(std::min(place.bottom(), room.bottom()));
  place.moveTopLeft({std::max(place.x(), room.x()), std::max(place.y(), room.y())});
  window.setGeometry(place);
}

// The entry without what it says about the voice.
QString chosen_voice(const QComboBox& voices) { return voices.currentText().section(" (", 0, 0); }

// Reads the widgets, so it has to run in the window's thread. The fields must stay in the order in
// which RenderJobParams declares them, as C++ demands of designated initialisers. The animation is
// the combo box's index cast to SubtitleAnimation, so the entries there must keep the order of the
// enum.
RenderJobParams make_job(const GeneratorColumns& columns, const QString& font_path,
                         const QList<DialogueEntry>& dialogue) {
  return {
      .image_file = columns.image_file_edit->text(),
      .output_video_file = columns.output_video_edit->text(),
      .scale_factor = columns.scale_factor_spin->value(),
      .shake_amplitude = columns.shake_amplitude_spin->value(),
      .shake_frequency = columns.shake_frequency_spin->value(),
      .pause_duration = columns.pause_duration_spin->value(),
      .transition_duration = columns.transition_duration_spin->value(),
      .transition_frames = columns.transition_frames_spin->value(),
      .subtitle_animation = SubtitleAnimation(columns.subtitle_animation_combo->currentIndex()),
      .font_path = font_path,
      .font_size = columns.font_size_spin->value(),
      .text_color = QColor(columns.font_color().rgb()),  // never transparent
      .bg_color = columns.bg_color(),
      .subtitle_positions = {{columns.first_speaker_hpos_spin->value(),
                              columns.first_speaker_vpos_spin->value()},
                             {columns.second_speaker_hpos_spin->value(),
                              columns.second_speaker_vpos_spin->value()}},
      .max_line_chars = columns.max_line_chars_spin->value(),
      .first_speaker_voice = chosen_voice(*columns.first_speaker_voice_combo),
      .second_speaker_voice = chosen_voice(*columns.second_speaker_voice_combo),
      .first_speaker_focus_x = columns.first_speaker_focus_x_spin->value(),
      .first_speaker_focus_y = columns.first_speaker_focus_y_spin->value(),
      .second_speaker_focus_x = columns.second_speaker_focus_x_spin->value(),
      .second_speaker_focus_y = columns.second_speaker_focus_y_spin->value(),
      .dialogue_data = dialogue,
  };
}

}  // namespace

DialogueVideoGenerator::DialogueVideoGenerator(Language language, const QString& sample_folder,
                                               QWidget* parent)
    : QWidget(parent, Qt::Tool),
      columns(new GeneratorColumns(language)),
      language_(language),
      settings_(*columns, language, sample_folder) {
  setWindowTitle(ui_text("Dialogue Video Generator", "对话视频生成器").in(language));
  set_widgets();
  set_layout();
  connect_signals();
  // With a parent, the window opens in the middle of the parent's screen, which may not be the
  // primary one.
  const QScreen& screen = *(parent ? parent : this)->screen();
  QRect place(0, 0, closed_width, 680);
  place.moveCenter(screen.availableGeometry().center());
  place_on_screen(*this, place, screen);
  // This comes after connect_signals, so that anything the settings have to tell while they load
  // already reaches the log.
  settings_.load_settings();
}

void DialogueVideoGenerator::set_widgets() {
  for (const auto& [button, text] :
       {std::pair(toggle_config_btn, ui_text("Show Config", "显示配置")),
        {save_config_btn, ui_text("Save Config", "保存配置")},
        {load_config_btn, ui_text("Load Config", "加载配置")},
        {generate_btn, ui_text("Start Generating Video", "开始生成视频")},
        {play_btn, ui_text("Play Generated Video", "播放生成的视频")},
        {open_folder_btn, ui_text("Open Folder", "打开文件夹")},
        {cancel_btn, ui_text("Cancel", "取消")}})
    button->setText(text.in(language_));
  generate_btn->setObjectName("generate_btn");
  cancel_btn->setObjectName("cancel_btn");
  log_view->setReadOnly(true);
  log_view->setMinimumHeight(78);  // three lines
  progress_bar->setFixedHeight(18);
  progress_bar->hide();
  cancel_btn->hide();
  // set_running(false) enables it when the first run is over, however that ended. find_video
  // checks then whether there is a film.
  play_btn->setEnabled(false);
}

void DialogueVideoGenerator::set_layout() {
  auto* config_buttons = new_row({toggle_config_btn, save_config_btn, load_config_btn});
  config_buttons->addStretch();
  auto* action_buttons = new_row({generate_btn, play_btn, open_folder_btn});
  action_buttons->addStretch();
  auto* log_label = new QLabel(ui_text("Log:", "日志:").in(language_));
  log_label->setFixedHeight(18);
  auto* log_row = new_row({log_label, progress_bar, cancel_btn});
  // Item 1 is the progress bar. It takes the width that the label and the Cancel button leave.
  log_row->setStretch(1, 1);

  auto* scroll_area = new QScrollArea;
  scroll_area->setFrameShape(QFrame::NoFrame);
  scroll_area->setFocusPolicy(Qt::NoFocus);
  // The columns follow the width of the window; otherwise they would keep a size of their own
  // inside the scroll area.
  scroll_area->setWidgetResizable(true);
  scroll_area->setWidget(columns);

  auto* main_layout = new QVBoxLayout(this);
  main_layout->setContentsMargins(10, 8, 10, 10);
  main_layout->setSpacing(6);
  main_layout->addLayout(config_buttons);
  main_layout->addWidget(scroll_area, 8);
  main_layout->addLayout(action_buttons);
  main_layout->addLayout(log_row);
  main_layout->addWidget(log_view, 1);
}

void DialogueVideoGenerator::connect_signals() {
  using Window = DialogueVideoGenerator;
  connect(toggle_config_btn, &QPushButton::clicked, this, &Window::toggle_config);
  connect(save_config_btn, &QPushButton::clicked, &settings_, &GeneratorSettings::save_config);
  connect(load_config_btn, &QPushButton::clicked, &settings_, [this] { settings_.load_config(); });
  connect(generate_btn, &QPushButton::clicked, this, &Window::start_generation);
  connect(play_btn, &QPushButton::clicked, this, &Window::play_video);
  connect(open_folder_btn, &QPushButton::clicked, this, &Window::open_folder);
  // This only raises the thread's flag. The buttons, the bar and the log change later, when
  // finished() arrives.
  connect(cancel_btn, &QPushButton::clicked, this, [this] {
    if (worker_) worker_->cancel();
  });
  connect(&settings_, &GeneratorSettings::told, this,
          qOverload<const QString&>(&Window::update_log));
  keep_log_at_end();
}

// Also while the window is hidden or changes its size. Whoever scrolls up can read there in peace.
void DialogueVideoGenerator::keep_log_at_end() {
  QScrollBar* bar = log_view->verticalScrollBar();
  // When text is added, the maximum grows but the value stays, so this isn't called and the flag
  // still tells where the reader was before. At 40 of 40, three more lines make it 40 of 43 with
  // the flag still true, and the handler below moves on to 43. Somebody who reads at 10 has set
  // the flag to false and stays there.
  connect(bar, &QScrollBar::valueChanged, this,
          [this, bar](int value) { is_log_at_end_ = value == bar->maximum(); });
  connect(bar, &QScrollBar::rangeChanged, this, [this, bar](int, int end) {
    if (is_log_at_end_) bar->setValue(end);
  });
}

void DialogueVideoGenerator::toggle_config() {
  // isHidden() tells whether the column itself was hidden. isVisible() would also be false
  // whenever the window isn't shown.
  const bool is_open = columns->left_widget->isHidden();
  columns->left_widget->setVisible(is_open);
  columns->middle_widget->setVisible(is_open);
  toggle_config_btn->setText(
      (is_open ? ui_text("Hide Config", "隐藏配置") : ui_text("Show Config", "显示配置"))
          .in(language_));
  if (isMaximized()) return;  // there is room already
  QRect place = geometry();
  // The left edge stays where it is; place_on_screen moves the window to the left only if the new
  // width sticks out.
  place.setWidth(is_open ? open_width : closed_width);
  place_on_screen(*this, place, *screen());
}

void DialogueVideoGenerator::start_generation() {
  emit generation_wanted();
  // The path is read here because the function in the background must not touch widgets.
  const QString chosen_path = columns->font_path_edit->text();
  in_background(
      this,
      [chosen_path] { return QFileInfo::exists(chosen_path) ? chosen_path : find_cjk_font(); },
      [this, chosen_path](const QString& font_path) {
        // The button stays enabled until start_run calls set_running(true), so two searches for a
        // font can be under way. The second one to come back finds the run of the first.
        if (worker_) return;  // the button was pressed twice
        // Both tests are needed: if no path was given and no font is found either, the two paths
        // are equal, and only isEmpty() notices it.
        if (font_path.isEmpty() || font_path != chosen_path) complete_font(font_path);
        start_run(font_path);
      });
}

void DialogueVideoGenerator::complete_font(const QString& font_path) {
  update_log(ui_text("No valid font specified, trying system default...",
                     "未指定有效字体，尝试使用系统默认..."));
  if (font_path.isEmpty()) return update_log(no_font);
  // The path that was found goes into the input, so the next run finds it there and needs no
  // search.
  columns->font_path_edit->setText(font_path);
  update_log(ui_text("Automatically selected: %1", "已自动选择: %1").arg(font_path));
}

void DialogueVideoGenerator::start_run(const QString& font_path) {
  const TypedDialogue dialogue = read_dialogue(columns->dialogue_text_edit->toPlainText());
  if (dialogue.entries.isEmpty()) {
    update_log(
        ui_text("Error: Dialogue content is empty or invalid format. Use 'Speaker: Text' "
                "format.",
                "错误：对话内容为空或格式无效。请使用 '说话人: 对话文本' 格式。"));
    // Nothing has been cleared, saved or started yet, so the reasons can be told at once. If each
    // line has a wide colon, for instance, there are no entries, and the hint about the colon
    // follows the error.
    return tell_lines_left_out(dialogue);
  }
  // This also wipes what complete_font has written, which is why a missing font is told once more
  // below.
  log_view->clear();
  settings_.save_settings();
  if (font_path.isEmpty()) update_log(no_font);
  worker_ = std::make_unique<DialogueVideoThread>(make_job(*columns, font_path, dialogue.entries));
  // The signals are connected before start(), or the first messages of the run could be lost.
  follow_run(dialogue);
  set_running(true);
  show_progress(0, 1, ui_text("Preparing...", "正在准备..."));
  worker_->start();
}

// Without a dialogue, the sample may not have been read yet.
void DialogueVideoGenerator::keep_dialogue() {
  if (!columns->dialogue_text_edit->document()->isEmpty()) settings_.save_settings();
}

void DialogueVideoGenerator::tell_lines_left_out(const TypedDialogue& dialogue) {
  const QStringList& lines = dialogue.lines_without_speaker;
  if (!lines.isEmpty())
    log_view->appendPlainText(
        ui_text("Lines left out because they name no speaker: %1, first \"%2\"",
                "因没有说话人而略过的行数：%1，第一行是“%2”")
            .arg(QString::number(lines.size()), lines.first().left(30))
            .in(language_));
  if (dialogue.has_wide_colons)
    log_view->appendPlainText(ui_text("Write the colon behind the speaker as \":\", not as \"：\".",
                                      "说话人后面请用英文冒号 \":\"，不要用中文冒号 \"：\"。")
                                  .in(language_));
}

// All that is told of a run comes by way of its thread object, and nothing once that is gone.
void DialogueVideoGenerator::follow_run(const TypedDialogue& dialogue) {
  // The worker is the receiver as well as the sender. The object belongs to the thread that
  // created it, so the lambdas run in the window's thread although run() emits from another, and
  // they are disconnected when the worker is deleted.
  DialogueVideoThread* worker = worker_.get();
  connect(worker, &DialogueVideoThread::progress_updated, worker,
          [this](const QString& text) { log_view->appendPlainText(text); });
  connect(worker, &DialogueVideoThread::scenes_rendered, worker, [this](int done, int count) {
    // QProgressBar fills in %v and %m itself: after 3 of 12 scenes it shows "3 of 12 scenes".
    show_progress(done, count, ui_text("%v of %m scenes", "已完成 %v / %m 个场景"));
  });
  // The dialogue is captured as a copy, since the one in start_run is gone long before the run is
  // over.
  connect(worker, &DialogueVideoThread::finished, worker, [this, dialogue] {
    tell_lines_left_out(dialogue);  // before the run, it would be out of sight at once
    on_generation_finished();
  });
}

void DialogueVideoGenerator::on_generation_finished() {
  // The outcome is copied because it lives in the worker, which is given up in the next step.
  const Result<> outcome = worker_->outcome();
  // This runs inside a signal of the worker, so the worker can't be deleted on the spot. release()
  // empties `worker_` at once, which allows the next run, and the event loop deletes the object
  // later.
  worker_.release()->deleteLater();
  // A cancelled run ends with an empty error text, and a failed one is told apart by having words.
  const bool is_cancelled = !outcome && outcome.error() == UiText();
  const QString text = (outcome        ? ui_text("\nTask completed! 🎉", "\n任务完成！🎉")
                        : is_cancelled ? ui_text("\nTask cancelled.", "\n任务已取消。")
                                       : ui_text("\nTask failed.", "\n任务失败。"))
                           .in(language_);
  emit_message(text);
  log_view->appendPlainText(text);
  if (is_cancelled) show_progress(0, 1, ui_text("Cancelled", "已取消"));
  if (!outcome && !is_cancelled) {
    show_progress(0, 1, ui_text("Failed", "失败"));
    // The run has told it in Chinese, but that is out of sight by now.
    log_view->appendPlainText(outcome.error().in(language_));
  }
  set_running(false);
}

// At the start, whichever button has the focus gives it to the log; at the end, only the Cancel
// button does, as it is about to vanish. Somebody who is typing in an input is left alone. The
// focus has to move before the buttons are disabled or hidden.
void DialogueVideoGenerator::set_running(bool is_running) {
  // A button that goes or is disabled would hand the keyboard to the next widget, perhaps a text.
  if ((is_running || cancel_btn->hasFocus()) && qobject_cast<QPushButton*>(focusWidget()))
    log_view->setFocus();
  generate_btn->setEnabled(!is_running);
  play_btn->setEnabled(!is_running);
  cancel_btn->setVisible(is_running);
  generate_btn->setText((is_running ? ui_text("Generating...", "正在生成中...")
                                    : ui_text("Start Generating Video", "开始生成视频"))
                            .in(language_));
}

void DialogueVideoGenerator::show_progress(int done, int count, const UiText& text) {
  progress_bar->setFormat(text.in(language_));
  // The range comes before the value, because QProgressBar ignores a value outside its range: with
  // 0 to 1 still set from "Preparing...", a 3 would have no effect.
  progress_bar->setRange(0, count);
  progress_bar->setValue(done);
  progress_bar->show();
}

void DialogueVideoGenerator::play_video() {
  find_video([this](const QString& path) {
    open_path_in_system(path, this, [this, path](const UiText& error) {
      update_log(ui_text("Unable to play video automatically: %1\nPlease open manually: %2",
                         "无法自动播放视频: %1\n请手动打开: %2")
                     .arg(error.in(language_), path));
    });
  });
}

void DialogueVideoGenerator::open_folder() {
  find_video([this](const QString& path) {
    const QString folder = QFileInfo(path).path();
    const auto failed = [this, folder](const UiText& error) {
      update_log(ui_text("Unable to open folder or select file: %1\nPlease open manually: %2",
                         "无法打开文件夹或选中文件: %1\n请手动打开: %2")
                     .arg(error.in(language_), folder));
    };
    show_file_in_folder(path, this, failed, [this, folder] {
      update_log(ui_text("Note: File selection on Linux lacks a universal standard, only opened "
                         "folder: %1",
                         "提示: Linux 上文件选中功能缺乏通用标准，仅打开了文件夹: %1")
                     .arg(folder));
    });
  });
}

// The path is the one in the input now, which need not be that of the last run. `found` is copied
// into the callback, as this method returns before the answer is there.
void DialogueVideoGenerator::find_video(const std::function<void(const QString&)>& found) {
  const QString path = columns->output_video_edit->text();
  in_background(
      this, [path] { return QFileInfo::exists(path); },
      [this, path, found](bool exists) {
        // The path is made absolute and tidy for other programs: in the working directory /work,
        // "out/../film.mp4" becomes "/work/film.mp4".
        if (exists) return found(QDir::cleanPath(QFileInfo(path).absoluteFilePath()));
        update_log(ui_text("Error: Video file '%1' does not exist.", "错误：视频文件 '%1' 不存在。")
                       .arg(path));
      });
}

// Jumps to the end even if the user has scrolled up, unlike the lines of a run, which are appended
// directly and leave a reader where he is.
void DialogueVideoGenerator::update_log(const QString& text) {
  log_view->appendPlainText(text);
  log_view->verticalScrollBar()->setValue(log_view->verticalScrollBar()->maximum());
}
