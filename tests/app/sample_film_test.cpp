#include <QSettings>

#include "app/resource_folder.h"
#include "base/files.h"
#include "test_registry.h"
#include "video/generator_columns.h"
#include "video/generator_settings.h"

class SampleFilmTest : public QObject {
  Q_OBJECT
 private slots:
  void the_first_start_shows_it_data() {
    QTest::addColumn<Language>("language");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QStringList>("expected_log");
    QTest::newRow("English") << Language::English << "student_teacher_en.json"
                             << QStringList{"Loading last saved settings...",
                                            "Saving current settings...", "Settings saved.",
                                            "Config loaded."};
    QTest::newRow("Chinese") << Language::Chinese << "student_teacher_cn.json"
                             << QStringList{"正在加载上次保存的设置...", "正在保存当前设置...",
                                            "设置已保存。", "配置加载完成。"};
  }

  void the_first_start_shows_it() {
    QFETCH(Language, language);
    QFETCH(QString, name);
    QFETCH(QStringList, expected_log);
    const QTemporaryDir place;
    const QString folder = *ensure_resource_folder({place.path()}) + "/simple_video_config/";
    QVERIFY(remove_stored_settings());
    GeneratorColumns columns(language);
    GeneratorSettings settings(columns, language, folder);
    QStringList log;
    connect(&settings, &GeneratorSettings::told, this,
            [&log](const QString& text) { log += text; });
    settings.load_settings();
    QTRY_COMPARE(log, expected_log);
    QTRY_COMPARE(columns.image_preview->pixmap().size(), QSize(320, 180));

    // What a widget doesn't know or can't hold would be another value now.
    const QSettings store("dromble_video", "DialogueVideoGenerator");
    const Json sample = *parse_json(*read_file(folder + name));
    for (const auto& [group, values] : sample.to_object())
      for (const auto& [key, value] : values.to_object()) {
        const QString kept = store.value(group + "/" + key).toString();
        if (key == "image_file")
          QCOMPARE(kept, folder + value.to_string());
        else if (value.type() == Json::Type::String)
          QCOMPARE(kept, value.to_string());
        else
          QCOMPARE(kept.toDouble(), value.to_double());
      }
  }
};

const AddTest<SampleFilmTest> add("sample_film_test");
#include "sample_film_test.moc"
