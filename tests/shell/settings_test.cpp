#include "shell/settings.h"

#include "base/files.h"
#include "test_registry.h"

class SettingsTest : public QObject {
  Q_OBJECT
 private slots:
  void reads_what_the_files_say_data() {
    QTest::addColumn<QByteArray>("modes");
    QTest::addColumn<QString>("read");
    QTest::newRow("as written") << QByteArray("10011") << "10011";
    QTest::newRow("from an older program") << QByteArray("0110") << "01110";
    QTest::newRow("with a line end") << QByteArray("01101\n") << "01101";
    QTest::newRow("too short") << QByteArray("011") << "01100";
    QTest::newRow("a line end for a digit") << QByteArray("0111\n") << "01100";
    QTest::newRow("no digits") << QByteArray("01a11") << "01100";
    QTest::newRow("empty") << QByteArray() << "01100";
  }
  void reads_what_the_files_say() {
    QFETCH(QByteArray, modes);
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("display_modes.txt"), modes));
    UserSettings values;
    const Settings settings(folder.path(), values);
    QString read;
    for (const bool value : {values.single_code_column, values.auto_hide_notes,
                             values.always_show_function_name_background,
                             values.always_show_function_border, values.always_show_lineno})
      read += value ? '1' : '0';
    QTEST(read, "read");
  }

  void the_language_is_the_first_character_of_its_file() {
    const QTemporaryDir folder;
    const std::pair<const char*, Language> cases[] = {
        {"1", Language::Chinese},  {"1\n", Language::Chinese}, {"10", Language::Chinese},
        {" 1", Language::English}, {"2", Language::English},   {"", Language::English},
    };
    for (const auto& [content, language] : cases) {
      QVERIFY(write_file(folder.filePath("language.txt"), content));
      UserSettings values;
      const Settings settings(folder.path(), values);
      QVERIFY2(values.language == language, content);
    }
  }

  void choices_last() {
    const QTemporaryDir folder;
    const QString res_path = folder.filePath("new/Plenwick_res");
    UserSettings first;
    {
      Settings settings(res_path, first);
      QCOMPARE(*read_file(res_path + "/language.txt"), QByteArray());  // there for the user to find
      QVERIFY(first.vibe_coding && first.auto_hide_notes && !first.always_show_lineno);
      QSignalSpy messages(&settings, &Settings::mode_switched_on);
      settings.set_chinese();
      settings.set_display_mode(&UserSettings::always_show_lineno, true);
      settings.set_display_mode(&UserSettings::auto_hide_notes, false);
      settings.set_display_mode(&UserSettings::vibe_coding, false);
      for (int time = 0; time < 3; ++time) settings.switch_use_small_keyboard_selection();
      QCOMPARE(messages.size(), 2);
    }
    QCOMPARE(*read_file(res_path + "/language.txt"), "1");
    QCOMPARE(*read_file(res_path + "/display_modes.txt"), "00101");
    UserSettings second;
    const Settings settings(res_path, second);
    QVERIFY(second.language == Language::Chinese && second.use_small_keyboard_flag);
    QVERIFY(second.always_show_lineno && !second.auto_hide_notes);
    QVERIFY(second.vibe_coding);  // on again at each start
  }
};

const AddTest<SettingsTest> add("settings_test");
#include "settings_test.moc"
