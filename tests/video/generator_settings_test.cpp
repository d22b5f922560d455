/*
 * Checks how the contents of the columns travel to and from two places: JSON files that the user
 * chooses, and the QSettings store that brings them back at the next start. A TestWindow joins
 * real columns with the settings object and collects each message it tells, and the tests wait for
 * these messages to know that a step is done. Loading a file and opening the dialog for saving
 * both write the store too, so the store is shared state, and init() has to empty it before each
 * test. What a window holds is read by saving it to a file and comparing the text.
 */
#include "video/generator_settings.h"

#include <QFileDialog>
#include <QSettings>

#include "base/files.h"
#include "changed_variable.h"
#include "full_disk.h"
#include "test_registry.h"
#include "video/generator_columns.h"

namespace {

// As it is saved. Each value differs from the one that a window begins with.
const QByteArray own_config = QByteArray(R"({
    'paths': {
        'image_file': '/nowhere/two, \'friends\'.png',
        'output_video_file': ''
    },
    'animation': {
        'scale_factor': 1.0,
        'shake_amplitude': 0,
        'shake_frequency': 50,
        'pause_duration': 0.05,
        'transition_duration': 3.0,
        'transition_frames': 120
    },
    'focus': {
        'first_speaker_x': 0.1,
        'first_speaker_y': 0.2,
        'second_speaker_x': 0.3,
        'second_speaker_y': 0.0
    },
    'subtitle': {
        'font_path': '字体.ttf',
        'font_size': 11,
        'max_line_chars': 7,
        'font_color': '#80ff0000',
        'bg_color': '#ff00ff00',
        'animation': 'Fade In Out'
    },
    'position': {
        'first_speaker_hpos': 0.11,
        'first_speaker_vpos': 0.12,
        'second_speaker_hpos': 0.13,
        'second_speaker_vpos': 1.0
    },
    'dialogue': {
        'content': '小明: 你好，100% \\n 😀\n\nB: @Bye; \'now\''
    },
    'voice': {
        'first_speaker': 'zh-CN-YunxiNeural (Chinese Female - Standard/Adult)',
        'second_speaker': 'en-US-AndrewNeural (English Male - Young/Friendly)'
    }
})")
                                  .replace('\'', '"');

// Uses the same two names as the settings object, so Qt itself says where the store lies. Asking
// for the name creates no file, which lets the tests check whether one exists.
QString store_file() { return QSettings("dromble_video", "DialogueVideoGenerator").fileName(); }

// With the default sample folder no sample can be found, so load_settings() on an empty store ends
// in a told failure unless a test passes a folder of its own.
struct TestWindow {
  explicit TestWindow(Language language = Language::English,
                      const QString& sample_folder = "/nowhere")
      : columns(language), settings(columns, language, sample_folder) {
    QObject::connect(&settings, &GeneratorSettings::told,
                     [this](const QString& text) { log += text; });
  }

  // Runs the event loop for up to five seconds, Qt's default. Earlier messages count as well,
  // because the log is not emptied: waiting a second time for the same words succeeds at once.
  bool has_told(const QString& text) {
    return QTest::qWaitFor([&] { return log.join('\n').contains(text); });
  }

  // Null when no dialog is there. A closed one stays findable until it is deleted, so tests wait
  // for null before they open the next.
  QFileDialog* dialog() { return columns.findChild<QFileDialog*>(); }

  void save_config(const QString& path) {
    settings.save_config();
    // Replacing a file would otherwise raise a question and block the test.
    dialog()->setOption(QFileDialog::DontConfirmOverwrite);
    dialog()->selectFile(path);
    static_cast<QDialog*>(dialog())->accept();
  }

  // What the columns hold, as a file has it.
  QString config() {
    const QTemporaryDir folder;
    save_config(folder.filePath("saved"));  // the ending comes by itself
    // An empty text stands for a failed save, so that a comparison fails instead of the
    // dereference of a missing file. The settings are also written to the store on the way.
    return has_told("saved.json") ? *read_text(folder.filePath("saved.json")) : QString();
  }

  // Members are constructed in this order and destroyed in reverse: settings is built from
  // columns, so columns must stand first and lives longer.
  GeneratorColumns columns;
  GeneratorSettings settings;
  QStringList log;
};

}  // namespace

class GeneratorSettingsTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    // Runs before each test and each data row. Settings left by an earlier one would otherwise be
    // loaded instead of the sample and spoil the checks that no store exists.
    QVERIFY(remove_stored_settings("linux"));
    folder_ = std::make_unique<QTemporaryDir>();
  }

  void everything_comes_back_from_a_file_and_at_the_next_start() {
    QVERIFY(write_file(path("own.json"), own_config));
    TestWindow window;
    window.settings.load_config(path("own.json"));
    QVERIFY(window.has_told("Config loaded."));
    // Compares the whole text, and with it the order of the members, the indentation, the way
    // numbers are written (1.0, not 1) and the escapes.
    QCOMPARE(window.config(), own_config);

    // A second window stands for the next start. It finds what the first one put into the store.
    // The log is compared without waiting, so loading from the store must be finished when
    // load_settings() returns.
    TestWindow next;
    next.settings.load_settings();
    QCOMPARE(next.log, QStringList({"Loading last saved settings...", "Settings loaded."}));
    QCOMPARE(next.config(), own_config);
  }

  // The two sources differ in what a gap means. A file without paths, dialogue and voices empties
  // the first two and chooses XiaoxiaoNeural for the first speaker, while the store leaves the
  // paths, the sample dialogue and the voices with which a window begins.
  void what_is_missing_has_its_default_data() {
    QTest::addColumn<bool>("is_stored");
    QTest::addColumn<QString>("paths");
    QTest::addColumn<QString>("voices");
    QTest::newRow("file") << false << R"({"image_file": "", "output_video_file": ""})"
                          << "XiaoxiaoNeural YunyangNeural";
    QTest::newRow("store")
        << true << R"({"image_file": "dialog_image.png", "output_video_file": "dialog_video.mp4"})"
        << "YunxiaNeural YunyangNeural";
  }

  void what_is_missing_has_its_default() {
    QFETCH(bool, is_stored);
    QFETCH(QString, paths);
    QFETCH(QString, voices);
    TestWindow window;
    QVERIFY(write_file(path("empty.json"), "{}"));
    if (is_stored) {
      // One value is enough to make the store count as present, so the sample file is not looked
      // for. As the value is no number, the scale factor has to fall back to 1.2 like a missing
      // one.
      QSettings("dromble_video", "DialogueVideoGenerator").setValue("animation/scale_factor", "?");
      window.settings.load_settings();
    } else {
      window.settings.load_config(path("empty.json"));
    }
    // Fits both "Config loaded." and "Settings loaded.".
    QVERIFY(window.has_told("loaded."));
    const Json config = *parse_json(window.config());
    QCOMPARE(json_text(config["paths"]), paths);
    QCOMPARE(json_text(config["animation"]),
             R"({"scale_factor": 1.2, "shake_amplitude": 15, "shake_frequency": 8, )"
             R"("pause_duration": 0.3, "transition_duration": 0.5, "transition_frames": 12})");
    QCOMPARE(json_text(config["focus"]), R"({"first_speaker_x": 0.25, "first_speaker_y": 0.5, )"
                                         R"("second_speaker_x": 0.75, "second_speaker_y": 0.5})");
    QCOMPARE(
        json_text(config["subtitle"]),
        R"({"font_path": "", "font_size": 40, "max_line_chars": 0, )"
        "\"font_color\": \"#ffffffff\", \"bg_color\": \"#99000000\", \"animation\": \"Zoom\"}");
    QCOMPARE(json_text(config["position"]),
             R"({"first_speaker_hpos": 0.5, "first_speaker_vpos": 0.85, )"
             R"("second_speaker_hpos": 0.5, "second_speaker_vpos": 0.85})");
    const QString dialogue = config["dialogue"]["content"].to_string();
    QCOMPARE(dialogue.count("\nXiao Li: "), is_stored ? 6 : 0);
    QCOMPARE(dialogue.isEmpty(), !is_stored);
    const QStringList names = voices.split(' ');
    // The bracket belongs to the comparison, so a longer voice name with the same beginning would
    // not pass.
    QVERIFY(config["voice"]["first_speaker"].to_string().startsWith("zh-CN-" + names[0] + " ("));
    QVERIFY(config["voice"]["second_speaker"].to_string().startsWith("zh-CN-" + names[1] + " ("));
  }

  void a_wrong_file_is_told_and_not_kept_data() {
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<QString>("reason");
    // Lines and columns count from 1: behind the line break come two spaces, and the single quote
    // is in column 3.
    QTest::newRow("no JSON") << QByteArray("{\n  'a'") << "line 2, column 3";
    QTest::newRow("a list") << QByteArray("[]") << "no JSON object";
    QTest::newRow("Latin-1") << QByteArray("{\"a\": \"\xfc\"}") << "no UTF-8";
    QTest::newRow("byte-order mark") << QByteArray("\xef\xbb\xbf{}") << "byte-order mark";
    // Blanks alone are no JSON either, so this reason shows that the size is judged before the
    // content.
    QTest::newRow("enormous") << QByteArray(2'000'000, ' ') << "too large";
    // The kind of a value is judged strictly: 15.0 is no whole number, true is not 1, a number in
    // quotes is a text, and null is not the same as a missing member.
    const std::pair<const char*, const char*> values[] = {
        {R"("paths": [])", "paths must be an object"},
        {R"("paths": {"image_file": 5})", "paths/image_file must be a text"},
        {R"("animation": null)", "animation must be an object"},
        {R"("animation": {"scale_factor": "1.2"})", "animation/scale_factor must be a number"},
        {R"("animation": {"shake_amplitude": 15.0})", "shake_amplitude must be a whole number"},
        {R"("animation": {"shake_amplitude": true})", "shake_amplitude must be a whole number"},
        {R"("subtitle": {"bg_color": "dark"})", "subtitle/bg_color must be a color"},
        {R"("subtitle": {"font_color": 0})", "subtitle/font_color must be a color"},
        {R"("dialogue": {"content": null})", "dialogue/content must be a text"},
        {R"("voice": {"second_speaker": 9})", "voice/second_speaker must be a text"}};
    for (const auto& [member, reason] : values)
      QTest::newRow(member) << "{" + QByteArray(member) + "}" << reason;
  }

  void a_wrong_file_is_told_and_not_kept() {
    QFETCH(QByteArray, file);
    QFETCH(QString, reason);
    QVERIFY(write_file(path("wrong.json"), file));
    TestWindow window;
    window.settings.load_config(path("wrong.json"));
    QVERIFY(window.has_told("Failed to load config: "));
    QVERIFY2(window.log.last().contains(reason), qPrintable(window.log.last()));
    // A failure is told once, with no message of success before or after it.
    QCOMPARE(window.log.size(), 1);
    QVERIFY(!QFile::exists(store_file()));
    // The colour a window begins with, #99000000, since hexadecimal 99 is 153. The row with the
    // colour "dark" must not change it.
    QCOMPARE(window.columns.bg_color(), QColor(0, 0, 0, 153));
  }

  // Values are applied one by one in the order in which a file is saved, not in the order of this
  // file. The paths and the scale factor are taken over, 15.5 stops the loading, and the frequency
  // and the dialogue stay as they were, although the dialogue stands first here.
  void what_stands_before_a_wrong_value_is_taken_over() {
    QVERIFY(write_file(path("half.json"), R"({"dialogue": {"content": "A: new"},
        "animation": {"scale_factor": 5, "shake_amplitude": 15.5, "shake_frequency": 9},
        "paths": {"image_file": "picture.png"}})"));
    TestWindow window;
    window.columns.dialogue_text_edit->setPlainText("A: old");
    window.settings.load_config(path("half.json"));
    QVERIFY(window.has_told("animation/shake_amplitude"));
    QCOMPARE(window.columns.image_file_edit->text(), path("picture.png"));  // beside the file
    // 5 is not refused but limited to the largest value of the field.
    QCOMPARE(window.columns.scale_factor_spin->value(), 3.0);
    QCOMPARE(window.columns.shake_frequency_spin->value(), 1);
    QCOMPARE(window.columns.dialogue_text_edit->toPlainText(), "A: old");
  }

  void a_dialogue_that_a_file_has_replaced_comes_back() {
    QVERIFY(write_file(path("own.json"), own_config));
    TestWindow window;
    window.settings.load_settings();
    window.columns.dialogue_text_edit->setPlainText("A: typed");
    window.settings.load_config(path("own.json"));
    QVERIFY(window.has_told("Config loaded."));
    // setPlainText() would clear the undo history, so loading must replace the text by an edit
    // that a single undo takes back.
    window.columns.dialogue_text_edit->undo();
    QCOMPARE(window.columns.dialogue(), "A: typed");
  }

  // Animations and voices are saved with the label of their language. The English labels match
  // nothing in the Chinese lists, so the choices of the beginning remain, while numbers are taken
  // over as usual.
  void a_file_of_the_other_language_leaves_the_choices() {
    QVERIFY(write_file(path("own.json"), own_config));
    TestWindow window(Language::Chinese);
    window.settings.load_config(path("own.json"));
    QVERIFY(window.has_told("配置加载完成。"));
    QCOMPARE(window.columns.font_size_spin->value(), 11);
    QCOMPARE(window.columns.subtitle_animation_combo->currentText(), "缩放");
    QCOMPARE(window.columns.second_speaker_voice_combo->currentIndex(), 8);
  }

  void a_missing_sample_is_told_and_looked_for_again() {
    TestWindow window;
    window.settings.load_settings();
    QVERIFY(window.has_told("Failed to load config: "));
    QVERIFY(window.log.last().contains("/nowhere/student_teacher_en.json"));
    // As long as nothing is stored, the next start tries the sample again.
    QVERIFY(!QFile::exists(store_file()));
  }

  void the_sample_is_not_offered_to_be_replaced() {
    QVERIFY(write_file(path("student_teacher_en.json"), own_config));
    TestWindow window(Language::English, folder_->path());
    window.settings.load_settings();
    QVERIFY(window.has_told("Config loaded."));
    window.settings.save_config();
    // The sample is loaded like any other file but not remembered as the user's own, so the
    // suggestion is still config.json in the current folder.
    QCOMPARE(window.dialog()->selectedFiles(),
             QStringList(QDir::current().filePath("config.json")));
  }

  void a_file_is_saved_where_the_last_one_was_loaded() {
    TestWindow window;
    window.settings.save_config();
    QCOMPARE(window.dialog()->selectedFiles(),
             QStringList(QDir::current().filePath("config.json")));
    window.dialog()->close();
    // The settings are stored before a file is chosen. Closing the dialog therefore leaves these
    // two messages and none about a config file.
    QCOMPARE(window.log, QStringList({"Saving current settings...", "Settings saved."}));
    QTRY_VERIFY(!window.dialog());

    QVERIFY(write_file(path("own.JSON"), "{}"));
    window.settings.load_config(path("own.JSON"));
    QVERIFY(window.has_told("Config loaded."));
    window.settings.save_config();
    // The ending is compared with its case: .JSON does not count as .json, so a second ending is
    // added.
    QCOMPARE(window.dialog()->selectedFiles(), QStringList(path("own.JSON.json")));
    window.dialog()->close();
    QTRY_VERIFY(!window.dialog());

    window.log.clear();
    window.settings.load_config();
    QCOMPARE(window.dialog()->directory().path(), folder_->path());
    window.dialog()->close();
    QCOMPARE(window.log, QStringList());
  }

  void a_full_disk_costs_no_earlier_settings() {
    QVERIFY(write_file(path("own.json"), own_config));
    TestWindow window;
    window.settings.load_config(path("own.json"));
    QVERIFY(window.has_told("Config loaded."));
    const QString store = store_file();
    const QByteArray stored = *read_file(store);
    // Makes the new content differ from both files, so that a write which got through would be
    // noticed.
    window.columns.font_size_spin->setValue(99);
    {
      const FullDisk full;
      window.save_config(path("own.json"));
      QVERIFY(window.has_told("Failed to save settings: "));
      QCOMPARE(*read_file(store), stored);
    }
    QVERIFY(window.has_told("Failed to save config: "));
    QCOMPARE(*read_file(path("own.json")), own_config);
  }

  // The fake plutil decides by its exit code whether the file counts as readable. Only on macOS
  // with a damaged file is the work handed to defaults. The fake one merely notes its arguments,
  // so there the file remains.
  void stored_settings_can_be_deleted_data() {
    QTest::addColumn<QString>("platform");
    QTest::addColumn<QByteArray>("plutil");
    QTest::addColumn<bool>("is_removed");
    QTest::addColumn<QByteArray>("defaults");
    QTest::newRow("Linux") << "linux" << QByteArray("exit 1") << true << QByteArray();
    QTest::newRow("macOS") << "darwin" << QByteArray("exit 0") << true << QByteArray();
    QTest::newRow("macOS, damaged file")
        << "darwin" << QByteArray("exit 1") << false
        << QByteArray("delete dromble_video DialogueVideoGenerator\n");
  }

  void stored_settings_can_be_deleted() {
    QFETCH(QString, platform);
    QFETCH(QByteArray, plutil);
    QFETCH(bool, is_removed);
    QFETCH(QByteArray, defaults);
    // The search path holds nothing but the test folder, so the fakes are found and never the real
    // programs. The scripts still run, as their shell has an absolute path and exit and echo are
    // built into it.
    const ChangedVariable programs("PATH", folder_->path().toUtf8());
    // "$0.txt" is the path of the script with an ending, so the arguments of defaults land in
    // defaults.txt beside it.
    for (const auto& [name, script] :
         {std::pair("plutil", plutil), {"defaults", "echo \"$@\" >> \"$0.txt\""}}) {
      QVERIFY(write_file(path(name), "#!/bin/sh\n" + script + "\n"));
      QFile::setPermissions(path(name), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    TestWindow().settings.save_settings();
    QVERIFY(QFile::exists(store_file()));
    QCOMPARE(remove_stored_settings(platform), is_removed);
    QCOMPARE(QFile::exists(store_file()), !is_removed);
    // A missing file means that defaults was not called and counts as empty.
    QCOMPARE(read_file(path("defaults.txt")).value_or({}), defaults);

    TestWindow window;
    window.settings.delete_settings();
    // In the first two rows the store is already gone, and that is a success too.
    QVERIFY(window.has_told("设置已成功删除"));
  }

 private:
  QString path(const QString& name) const { return folder_->filePath(name); }

  // Held by pointer so that init() can replace it, which deletes the former folder with its
  // contents.
  std::unique_ptr<QTemporaryDir> folder_;
};

const AddTest<GeneratorSettingsTest> add("generator_settings_test");

#include "generator_settings_test.moc"
