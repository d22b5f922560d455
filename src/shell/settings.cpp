#include "shell/settings.h"

#include <QDir>

#include "base/error_log.h"

namespace {

constexpr char language_file[] = "language.txt";
constexpr char small_keyboard_file[] = "small_keyboard.txt";
constexpr char speech_model_file[] = "speech_model_live_improvement.txt";
constexpr char display_modes_file[] = "display_modes.txt";

// In the order of the file.
constexpr DisplayMode kept_display_modes[] = {
    &UserSettings::single_code_column, &UserSettings::auto_hide_notes,
    &UserSettings::always_show_function_name_background, &UserSettings::always_show_function_border,
    &UserSettings::always_show_lineno};

QByteArray digit(bool value) { return value ? "1" : "0"; }

}  // namespace

Settings::Settings(const QString& res_path, UserSettings& values)
    : res_path_(res_path), values_(values) {
  QDir().mkpath(res_path);
  values_.language = read_flag(language_file) ? Language::Chinese : Language::English;
  values_.use_small_keyboard_flag = read_flag(small_keyboard_file);
  values_.speech_model_live_improvement_flag = read_flag(speech_model_file);
  read_display_modes();
}

void Settings::set_language(Language language) {
  values_.language = language;
  write(language_file, digit(language == Language::Chinese));
}

void Settings::set_display_mode(DisplayMode mode, bool value) {
  values_.*mode = value;
  record_display_modes_selection();
  emit display_modes_changed();
}

void Settings::switch_use_small_keyboard_selection() {
  bool& flag = values_.use_small_keyboard_flag;
  flag = !flag;
  if (flag) emit mode_switched_on(ui_text("Keypad mode enabled.", "小键盘模式已启用。"));
  write(small_keyboard_file, digit(flag));
}

void Settings::switch_speech_model_live_improvement() {
  bool& flag = values_.speech_model_live_improvement_flag;
  flag = !flag;
  if (flag)
    emit mode_switched_on(ui_text("Automatic optimization of speech model has been enabled.",
                                  "语音模型自动优化已启用。"));
  write(speech_model_file, digit(flag));
}

void Settings::read_display_modes() {
  QByteArray digits = read(display_modes_file, std::size(kept_display_modes));
  if (digits.size() == 4) digits.insert(2, '1');  // from before functions had a background
  const bool is_usable = digits.size() == std::ssize(kept_display_modes) &&
                         std::all_of(digits.begin(), digits.end(),
                                     [](char each) { return each == '0' || each == '1'; });
  if (!is_usable) digits = "01100";
  for (size_t index = 0; index < std::size(kept_display_modes); ++index)
    values_.*kept_display_modes[index] = digits[index] == '1';
}

void Settings::record_display_modes_selection() {
  QByteArray digits;
  for (const DisplayMode mode : kept_display_modes) digits += digit(values_.*mode);
  digits[0] = '0';  // one column for everything is a choice for one run only
  write(display_modes_file, digits);
}

bool Settings::read_flag(const QString& name) { return read(name, 1) == "1"; }

// A missing file is created, so that the user finds it.
QByteArray Settings::read(const QString& name, qint64 size) {
  QFile file(res_path_ + '/' + name);
  if (file.open(QIODevice::ReadOnly)) return file.read(size);
  file.open(QIODevice::WriteOnly | QIODevice::NewOnly);
  return {};
}

void Settings::write(const QString& name, const QByteArray& content) {
  FileWriter*& writer = writers_[name];
  if (!writer) {
    writer = new FileWriter(res_path_ + '/' + name);
    writer->setParent(this);
    connect(writer, &FileWriter::write_failed, this, &Settings::write_failed);
  }
  writer->write(content);
}

void Settings::finish_writing(QDeadlineTimer patience) {
  for (FileWriter* writer : std::as_const(writers_))
    if (const Result<> written = writer->finish_writing(patience); !written)
      log_error(written.error().english);
}
