/*
 * Moves the values of the film's input columns between the widgets, a QSettings store and JSON
 * configuration files. A table of fields ties a group and key to a Qt property, and loading,
 * saving and collecting all loop over that table. Configuration files are read and written through
 * in_background, while the widgets are changed in the function that takes the result. A successful
 * load of a file ends by saving the settings, so the store follows what is shown. Outcomes reach
 * the user through the told signal.
 */
#include "video/generator_settings.h"

#include <QDir>
#include <QFileDialog>
#include <QProcess>
#include <QSettings>

#include "base/background.h"
#include "base/files.h"
#include "video/generator_columns.h"
#include "video/render_job.h"

namespace {

// Both names also go to the macOS "defaults" program when the settings are deleted. With other
// names, settings that were stored before are no longer found.
constexpr char store_name[] = "dromble_video";
constexpr char store_part[] = "DialogueVideoGenerator";

// Opens the same store anew for each call. QSettings can't be copied, so the object is built
// directly in the caller's variable.
QSettings settings_store() { return QSettings(store_name, store_part); }

QString sample_dialogue(Language language) {
  const UiText speakers[] = {ui_text("Xiao Ming", "小明"), ui_text("Xiao Li", "小李")};
  const UiText lines[] = {
      ui_text("Xiao Li, is Python easy to install? I want to try programming.",
              "小李，Python 好不好装啊？我想试试编程。"),
      ui_text("It's pretty easy, not hard. It's a computer language many people use.",
              "挺好装的，不难。就是一种电脑语言，很多人用。"),
      ui_text("How do I install it? Where to start?", "怎么装呢？从哪开始？"),
      ui_text("Search for Python's web address, open the official website and click the download "
              "button.",
              "搜一下 Python 的网址，打开官方网站，点下载按钮就行。"),
      ui_text("Then what? Anything to note during installation?", "然后呢？装的时候要注意什么？"),
      ui_text("Run the downloaded file, follow the prompts and click next. Remember to select add "
              "to PATH for easier use later.",
              "运行下载的文件，按提示点下一步。记得选加到路径，这样以后容易用。"),
      ui_text("What does add to PATH mean?", "加到路径是什么意思？"),
      ui_text("It lets the computer find Python anytime. If not selected, you might need to set it "
              "manually later.",
              "就是让电脑随时找得到 Python。不选的话，以后可能要手动设置。"),
      ui_text("Oh, got it. How to know if installation succeeded?",
              "哦，懂了。装完怎么知道成功了？"),
      ui_text("Open the command prompt, type python --version, and see if it shows the version "
              "number.",
              "打开命令窗，输入 python --version，看显示版本号就行。"),
      ui_text("Thanks! Sounds simple, I'll try.", "谢谢！听起来简单，我去试试。"),
      ui_text("Good luck! Ask me if you have questions.", "加油！有问题再问我。")};
  QStringList dialogue;
  // The number of lines so far picks the speaker: at 0 it is Xiao Ming, at 1 Xiao Li, at 2 Xiao
  // Ming again. A single line added in the middle therefore swaps the speakers of all that follow.
  for (const UiText& line : lines)
    dialogue << speakers[dialogue.size() % 2].in(language) + ": " + line.in(language);
  return dialogue.join('\n');
}

// A value of the columns, which is a property of one of their widgets.
struct Field {
  QString group;
  QString key;
  // Not owned. The widget has to outlive the field, which is why the table is built anew for each
  // use and not kept.
  QObject* widget;
  const char* property;
  // Taken when the store has no value for the path or one that the widget can't have.
  QVariant store_default;
  // Taken when a configuration file lacks the key. It equals the store's default unless the table
  // gives a sixth value.
  QVariant file_default = store_default;

  QString path() const { return group + "/" + key; }

  // An int, a double or a text.
  QVariant value() const {
    const QVariant value = widget->property(property);
    // A colour becomes a text such as #99000000, with the opacity in the first two digits. The
    // shorter #rrggbb form would lose it.
    const bool is_color = value.typeId() == QMetaType::QColor;
    return is_color ? value.value<QColor>().name(QColor::HexArgb) : value;
  }

  // False when the widget can't have this value.
  bool set_value(QVariant value) const {
    // The value is a copy because convert() changes it. When the conversion fails, as for "abc" in
    // a spin box, setProperty isn't reached and the widget keeps what it had.
    return value.convert(widget->property(property).metaType()) &&
           widget->setProperty(property, value);
  }
};

// In the order of the configuration files.
QList<Field> fields_of(GeneratorColumns& columns, Language language) {
  const auto& c = columns;
  // The combo boxes must have their items before this runs, since an index without an item gives
  // an empty text.
  const QString zoom = c.subtitle_animation_combo->itemText(int(SubtitleAnimation::Zoom));
  const QString woman = c.first_speaker_voice_combo->itemText(0);
  const QString man = c.second_speaker_voice_combo->itemText(8);
  // Properties are found by name at run time, so the compiler doesn't notice a misspelt one. Where
  // the last two values differ, a file that lacks the key empties the input: without "image_file"
  // the path becomes "", whereas an empty store gives "dialog_image.png".
  return {{"paths", "image_file", c.image_file_edit, "text", "dialog_image.png", ""},
          {"paths", "output_video_file", c.output_video_edit, "text", "dialog_video.mp4", ""},
          {"animation", "scale_factor", c.scale_factor_spin, "value", 1.2},
          {"animation", "shake_amplitude", c.shake_amplitude_spin, "value", 15},
          {"animation", "shake_frequency", c.shake_frequency_spin, "value", 8},
          {"animation", "pause_duration", c.pause_duration_spin, "value", 0.3},
          {"animation", "transition_duration", c.transition_duration_spin, "value", 0.5},
          {"animation", "transition_frames", c.transition_frames_spin, "value", 12},
          {"focus", "first_speaker_x", c.first_speaker_focus_x_spin, "value", 0.25},
          {"focus", "first_speaker_y", c.first_speaker_focus_y_spin, "value", 0.5},
          {"focus", "second_speaker_x", c.second_speaker_focus_x_spin, "value", 0.75},
          {"focus", "second_speaker_y", c.second_speaker_focus_y_spin, "value", 0.5},
          {"subtitle", "font_path", c.font_path_edit, "text", ""},
          {"subtitle", "font_size", c.font_size_spin, "value", 40},
          {"subtitle", "max_line_chars", c.max_line_chars_spin, "value", 0},
          {"subtitle", "font_color", &columns, "font_color", "#ffffffff"},
          {"subtitle", "bg_color", &columns, "bg_color", "#99000000"},
          {"subtitle", "animation", c.subtitle_animation_combo, "currentText", zoom},
          {"position", "first_speaker_hpos", c.first_speaker_hpos_spin, "value", 0.5},
          {"position", "first_speaker_vpos", c.first_speaker_vpos_spin, "value", 0.85},
          {"position", "second_speaker_hpos", c.second_speaker_hpos_spin, "value", 0.5},
          {"position", "second_speaker_vpos", c.second_speaker_vpos_spin, "value", 0.85},
          {"dialogue", "content", &columns, "dialogue", sample_dialogue(language), ""},
          // An empty text chooses no other voice.
          {"voice", "first_speaker", c.first_speaker_voice_combo, "currentText", "", woman},
          {"voice", "second_speaker", c.second_speaker_voice_combo, "currentText", "", man}};
}

// Whole numbers stay apart from other numbers here because apply_value takes no 15.0 for an int
// when the file is read again.
Json to_json(const QVariant& value) {
  if (value.typeId() == QMetaType::Int) return value.toInt();
  if (value.typeId() == QMetaType::Double) return value.toDouble();
  return value.toString();
}

JsonObject collect_config(const QList<Field>& fields) {
  JsonObject config;
  for (const Field& field : fields) {
    // This is a copy, so it is put back into the configuration after the key is added. The first
    // key of a group starts from an empty object.
    JsonObject group = config[field.group].to_object();
    group.set(field.key, to_json(field.value()));
    config.set(field.group, group);
  }
  return config;
}

// Files of users are not repaired: a text is no number, and 15.0 no whole one.
Result<> apply_value(const Field& field, const Json& value) {
  // The kind is tested first, so a value of the wrong kind never reaches the widget. Both failures
  // give the same message with the field's path, such as "animation/scale_factor must be a
  // number."
  const auto set_if = [&](bool is_right_kind, const QVariant& content, const UiText& wanted) {
    if (is_right_kind && field.set_value(content)) return Result<>();
    return Result<>(Error{wanted.arg(field.path())});
  };
  const bool is_integer = value.type() == Json::Type::Integer;
  const bool is_text = value.type() == Json::Type::String;
  // The type that the property has now decides which kind of JSON value is accepted.
  switch (field.widget->property(field.property).typeId()) {
    case QMetaType::Int: {
      // Limited before the cast, which would otherwise cut off high bits: 3000000000 becomes
      // 2147483647. For a value of another kind the result doesn't matter, as set_if rejects it.
      const qint64 number = std::clamp<qint64>(value.to_integer(), INT_MIN, INT_MAX);
      return set_if(is_integer, int(number),
                    ui_text("%1 must be a whole number.", "%1 必须是整数。"));
    }
    case QMetaType::Double:
      // A whole number is welcome too, so a user may write 1 for 1.0.
      return set_if(is_integer || value.type() == Json::Type::Double, value.to_double(),
                    ui_text("%1 must be a number.", "%1 必须是数字。"));
    case QMetaType::QColor:
      return set_if(
          is_text, value.to_string(),
          ui_text("%1 must be a color such as #ffffffff.", "%1 必须是颜色，例如 #ffffffff。"));
    default:
      return set_if(is_text, value.to_string(), ui_text("%1 must be a text.", "%1 必须是文本。"));
  }
}

Result<> apply_field(const Field& field, const JsonObject& config) {
  // There are three outcomes: a group that is no object is an error, a key that is present must
  // have a right value, and a missing key or group falls back to the field's default for files.
  // Thus {"animation": 5} fails, while {} resets the field.
  const Json group = config[field.group];
  if (config.contains(field.group) && group.type() != Json::Type::Object)
    return Error{ui_text("%1 must be an object.", "%1 必须是对象。").arg(field.group)};
  if (group.to_object().contains(field.key)) return apply_value(field, group[field.key]);
  field.set_value(field.file_default);
  return {};
}

Result<JsonObject> read_config(const QString& path) {
  constexpr int largest = 1'000'000;  // a film of many hours
  // Looked at before reading, so that a huge file chosen by mistake isn't taken into memory. A
  // file that doesn't exist has size 0 and goes on to read_text.
  if (QFileInfo(path).size() > largest)
    return Error{
        ui_text("%1 is too large for a configuration.", "%1 太大，不是配置文件。").arg(path)};
  const Result<QString> text = read_text(path);
  if (!text) return Error{text.error()};
  // Tested ahead of the parser, so that the user learns how to save the file and gets no mere
  // syntax error.
  if (text->startsWith(QChar::ByteOrderMark))
    return Error{ui_text("%1 begins with a byte-order mark. Save it as UTF-8 without one.",
                         "%1 以字节顺序标记（BOM）开头，请另存为无 BOM 的 UTF-8。")
                     .arg(path)};
  const Result<Json> config = parse_json(*text);
  if (!config) return Error{config.error()};
  if (config->type() != Json::Type::Object)
    return Error{ui_text("%1 holds no JSON object.", "%1 的内容不是 JSON 对象。").arg(path)};
  return config->to_object();
}

// A picture that isn't where its name says is looked for beside the configuration.
JsonObject with_found_picture(JsonObject config, const QString& config_path) {
  JsonObject paths = config["paths"].to_object();
  const QString picture = paths["image_file"].to_string();
  // A relative name is first tried from the working directory, and stays as it is when found
  // there.
  if (picture.isEmpty() || QFileInfo::exists(picture)) return config;
  // With /films/a.json and "cat.png" this gives /films/cat.png. An absolute name comes out
  // unchanged. Whether the new path exists isn't checked here.
  paths.set("image_file", QFileInfo(config_path).dir().filePath(picture));
  config.set("paths", paths);
  return config;
}

bool remove_app_settings_file(bool is_macos) {
  QSettings store = settings_store();
  // Cleared and written out before the file is removed. Otherwise the store could still hold
  // changes and write the file again when it is destroyed.
  store.clear();
  store.sync();
  const QString path = store.fileName();
  // No file means that nothing is left, which counts as success.
  if (!QFile::exists(path)) return true;
  // On macOS the file is removed only after plutil has ended with 0; elsewhere no program is run.
  return (!is_macos || QProcess::execute("plutil", {"-convert", "xml1", path}) == 0) &&
         QFile::remove(path);
}

// On macOS the system keeps a copy of its own.
void reset_app_settings() {
  if (!remove_app_settings_file(true))
    QProcess::execute("defaults", {"delete", store_name, store_part});
}

}  // namespace

bool remove_stored_settings(const QString& platform) {
  // On macOS the removal runs twice: reset_app_settings() turns to "defaults" if its own attempt
  // fails, and the pass after it gives the result that is returned.
  const bool is_macos = platform == "darwin";
  if (is_macos) reset_app_settings();
  return remove_app_settings_file(is_macos);
}

// Keeps a reference to the columns, which must outlive this object.
GeneratorSettings::GeneratorSettings(GeneratorColumns& columns, Language language,
                                     const QString& sample_folder)
    : columns_(columns),
      language_(language),
      sample_path_(sample_folder +
                   ui_text("/student_teacher_en.json", "/student_teacher_cn.json").in(language)) {}

void GeneratorSettings::load_settings() {
  tell(ui_text("Loading last saved settings...", "正在加载上次保存的设置..."));
  const QSettings store = settings_store();
  // Without a stored file the sample is loaded like a configuration of the user. That ends later,
  // in load_config, which also shows the picture and writes the store for the next start.
  if (!QFile::exists(store.fileName())) return load_config(sample_path_);
  // Unlike in a configuration file, a wrong value here stops nothing: that one field takes its
  // default and the others are still read.
  for (const Field& field : fields_of(columns_, language_))
    if (!field.set_value(store.value(field.path(), field.store_default)))
      field.set_value(field.store_default);
  tell(ui_text("Settings loaded.", "设置加载完毕。"));
  columns_.load_preview();
}

void GeneratorSettings::save_settings() {
  tell(ui_text("Saving current settings...", "正在保存当前设置..."));
  QSettings store = settings_store();
  for (const Field& field : fields_of(columns_, language_))
    store.setValue(field.path(), field.value());
  // Writes now instead of at some later time, so that the status below tells whether the writing
  // worked.
  store.sync();
  if (store.status() == QSettings::NoError)
    tell(ui_text("Settings saved.", "设置已保存。"));
  else
    tell(ui_text("Failed to save settings: %1 cannot be written.", "保存设置失败: 无法写入 %1。")
             .arg(store.fileName()));
}

void GeneratorSettings::delete_settings() {
  // The removal waits for other programs, so it must not hold up the window. The widgets keep
  // their values, and the next save_settings() stores them again.
  in_background(
      this, [] { return remove_stored_settings(); },
      [this](bool is_removed) {
        emit told(is_removed ? "设置已成功删除" : "警告: 部分设置可能未被完全删除");
      });
}

void GeneratorSettings::save_config() {
  // The values are taken before the dialog opens. What changes while it is open doesn't get into
  // the file.
  const JsonObject config = collect_config(fields_of(columns_, language_));
  const QString text = json_text(config, {.indent = 4, .ascii_only = false});
  // The file that was loaded last is proposed again, but not the sample, which the user would then
  // easily overwrite.
  const bool has_own = !current_config_name_.isEmpty() && current_config_name_ != sample_path_;
  QString name = has_own ? current_config_name_ : "config.json";
  // A loaded "film.txt" is proposed as "film.txt.json".
  if (!name.endsWith(".json")) name += ".json";
  QFileDialog* dialog = new_dialog(ui_text("Save Config", "保存配置"), QDir::currentPath());
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setDefaultSuffix("json");  // or the dialog for loading would not show the file
  dialog->selectFile(name);
  // Cancelling still stores the settings, as do a successful and a failed writing of the file
  // below.
  connect(dialog, &QFileDialog::rejected, this, &GeneratorSettings::save_settings);
  // Saving leaves current_config_name_ alone, so the next proposal is still the file that was
  // loaded last.
  connect(dialog, &QFileDialog::fileSelected, this, [this, text](const QString& path) {
    in_background(
        this, [path, text] { return write_file(path, text.toUtf8()); },
        [this, path](const Result<>& written) {
          tell(written ? ui_text("Config saved to: %1", "配置已保存到: %1").arg(path)
                       : ui_text("Failed to save config: %1", "保存配置失败: %1")
                             .arg(written.error().in(language_)));
          save_settings();
        });
  });
  columns_.open_dialog(dialog);
}

void GeneratorSettings::load_config(const QString& file_path) {
  // The dialog calls this method again with the path that the user chose.
  if (file_path.isEmpty()) return choose_config();
  in_background(
      this,
      [file_path]() -> Result<JsonObject> {
        // This part touches files and no widgets; its result goes to the function below.
        const Result<JsonObject> config = read_config(file_path);
        return config ? with_found_picture(*config, file_path) : config;
      },
      [this, file_path](const Result<JsonObject>& config) {
        // After an error neither the preview nor the store is renewed, though fields before the
        // wrong one already show their new values.
        const Result<> applied = config ? apply_config(*config, file_path) : Error{config.error()};
        if (!applied)
          return tell(ui_text("Failed to load config: %1", "加载配置失败: %1")
                          .arg(applied.error().in(language_)));
        columns_.load_preview();
        save_settings();
        // Told last, because save_settings() has messages of its own that would otherwise replace
        // this one.
        tell(ui_text("Config loaded.", "配置加载完成。"));
      });
}

void GeneratorSettings::choose_config() {
  const QString folder = QFileInfo(current_config_name_).path();
  // The folder may have gone since the file was loaded; then the dialog starts in the working
  // directory.
  const bool is_there = !current_config_name_.isEmpty() && QFileInfo::exists(folder);
  QFileDialog* dialog =
      new_dialog(ui_text("Load Config", "加载配置"), is_there ? folder : QDir::currentPath());
  dialog->setFileMode(QFileDialog::ExistingFile);
  connect(dialog, &QFileDialog::fileSelected, this, &GeneratorSettings::load_config);
  columns_.open_dialog(dialog);
}

// What stands before a wrong value is taken over.
Result<> GeneratorSettings::apply_config(const JsonObject& config, const QString& path) {
  // Goes through the whole table, so keys that the file lacks are reset too and nothing of the
  // former film remains. When subtitle/font_size is wrong, the animation values are already taken
  // over and the voices are untouched.
  for (const Field& field : fields_of(columns_, language_)) {
    if (const Result<> applied = apply_field(field, config); !applied) return applied;
    current_config_name_ = path;  // as soon as anything of it is shown
  }
  return {};
}

QFileDialog* GeneratorSettings::new_dialog(const UiText& title, const QString& folder) {
  // The caller hands the dialog to open_dialog(), which deletes it after closing.
  return new QFileDialog(columns_.window(), title.in(language_), folder, "JSON Files (*.json)");
}

void GeneratorSettings::tell(const UiText& text) { emit told(text.in(language_)); }
