#include "shell/usage_counters.h"

#include "test_registry.h"

class UsageCountersTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_only_of_a_program_that_was_used_data() {
    QTest::addColumn<qint64>("seconds");
    QTest::addColumn<UserSettings>("settings");
    QTest::addColumn<QString>("report");
    const UserSettings chinese{.language = Language::Chinese,
                               .auto_hide_notes = false,
                               .speech_model_live_improvement_flag = true};
    QTest::newRow("a minute") << qint64(60) << UserSettings() << "";
    QTest::newRow("longer") << qint64(61) << UserSettings() << "use 61 1 2 3 4 5 6 7 0 0 1";
    QTest::newRow("settings") << qint64(86'400) << chinese << "use 86400 1 2 3 4 5 6 7 1 1 0";
    QTest::newRow("a clock that was put back") << qint64(-100) << UserSettings() << "";
  }

  void tells_only_of_a_program_that_was_used() {
    QFETCH(qint64, seconds);
    QFETCH(UserSettings, settings);
    const UsageCounters counters{.kaldi_use_times = 1,
                                 .vosk_use_times = 2,
                                 .create_similar_words_times = 3,
                                 .trace_para_use_times = 4,
                                 .trace_path_use_times = 5,
                                 .movie_create_press_times = 6,
                                 .highlight_use_times = 7};
    const QDateTime now = counters.software_start_time.addSecs(seconds);
    QTEST(counters.report(settings, now), "report");
  }
};

const AddTest<UsageCountersTest> add("usage_counters_test");
#include "usage_counters_test.moc"
