/*
 * Checks how a spoken line becomes scenes: its text is cut into clauses, the recorded time is
 * shared out among them, and the camera gets a position on the picture. Everything is plain
 * calculation without files or windows. Each clause gives one scene, in order, and even an empty
 * text gives one.
 */
#include "video/scene_plan.h"

#include "test_registry.h"

class ScenePlanTest : public QObject {
  Q_OBJECT
 private slots:
  void a_line_is_cut_behind_its_marks_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QStringList>("clauses");
    // The quotes in the row names keep blank and empty texts visible in the output.
    const auto add_row = [](const QString& text, const QStringList& clauses) {
      QTest::newRow(qPrintable("'" + text + "'")) << text << clauses;
    };
    add_row("你好，世界！今天天气很好。", {"你好", "世界！", "今天天气很好"});
    add_row("Hello, world. How are you?", {"Hello", "world", "How are you?"});
    add_row("  hi  ", {"hi"});
    // Blanks around a clause are cut off, but a text of nothing else comes back as it is.
    add_row("   ", {"   "});
    add_row("", {""});
    add_row("。", {""});
    // A mark cuts wherever it stands, even inside a number. Commas, full stops and the narrow
    // semicolon vanish, while the wide exclamation mark and semicolon stay with the clause they
    // close.
    add_row("3.14", {"3", "14"});
    add_row("A...B", {"A", "", "", "B"});
    // Each of the three dots closes a clause, so two empty ones follow. Nothing is added for the
    // end of the text.
    add_row("Wait...", {"Wait", "", ""});
    add_row("好！！", {"好！", "！"});
    add_row("好；", {"好；"});
    add_row("好;", {"好"});
    add_row("是的 ， 好", {"是的", "好"});
    add_row("好，😀!\u3000", {"好", "😀!"});
  }

  void a_line_is_cut_behind_its_marks() {
    QFETCH(QString, text);
    QFETCH(QStringList, clauses);
    QCOMPARE(split_into_clauses(text), clauses);
  }

  void clauses_share_the_time_of_their_line_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QList<double>>("durations");  // of a line of 6 seconds
    // The clauses have 2, 3 and 6 characters, a kept mark included, so the first gets 6 * 2 / 11
    // seconds.
    QTest::newRow("by characters")
        << "你好，世界！今天天气很好。" << QList<double>{12 / 11.0, 18 / 11.0, 36 / 11.0};
    // The emoji takes two units in a QString. Counted that way, it would get 3 seconds instead of
    // 2.
    QTest::newRow("an emoji is one") << "😀, a, b." << QList<double>{2, 2, 2};
    QTest::newRow("empty ones get none") << "Wait..." << QList<double>{6, 0, 0};
    // No characters at all: the share must be 0 and not the result of a division by zero.
    QTest::newRow("only a mark") << "。" << QList<double>{0};
  }

  void clauses_share_the_time_of_their_line() {
    QFETCH(QString, text);
    QFETCH(QList<double>, durations);
    const RecordedLine line{{"A", text}, "line_0.wav", 6};
    RenderJobParams params;
    params.pause_duration = 0.5;
    const QList<DialogueScene> scenes = plan_line_scenes(line, params, {});
    QCOMPARE(scenes.size(), durations.size());
    double start = 0;
    for (int i = 0; i < scenes.size(); ++i) {
      const DialogueScene& scene = scenes[i];
      const bool is_last = i == scenes.size() - 1;
      QCOMPARE(scene.speaker, "A");
      QCOMPARE(scene.line_audio_path, "line_0.wav");
      QCOMPARE(scene.is_last_clause, is_last);
      QCOMPARE(scene.clause_start_time, start);
      QCOMPARE(scene.clause_duration, durations[i]);
      // The pause lengthens only the last scene and is not part of the clause's own time.
      // "Wait..." gives scenes of 6, 0 and 0.5 seconds.
      QCOMPARE(scene.duration, durations[i] + (is_last ? 0.5 : 0));
      start += durations[i];
    }
  }

  // The focus is put in the middle of the film, then the position is kept within the picture. With
  // a focus at a quarter of 8001 pixels, 2000.25 - 960 gives 1040. At 2400 pixels the same sum is
  // negative and becomes 0, while three quarters give 840, limited to 2400 - 1920 = 480. A picture
  // narrower than the film starts at 0.
  void the_camera_looks_at_the_speaker_and_stays_on_the_picture_data() {
    QTest::addColumn<QSize>("picture");
    QTest::addColumn<QString>("speaker");
    QTest::addColumn<QPoint>("start_pos");
    QTest::newRow("first speaker") << QSize(2400, 1350) << "A" << QPoint(0, 135);
    QTest::newRow("second speaker") << QSize(2400, 1350) << "B" << QPoint(480, 135);
    // Names are compared with their case, and whoever is not the first speaker is treated as the
    // second.
    QTest::newRow("any other") << QSize(2400, 1350) << "a" << QPoint(480, 135);
    QTest::newRow("not at the edge") << QSize(8001, 1351) << "A" << QPoint(1040, 135);
    QTest::newRow("no room") << QSize(1920, 1080) << "B" << QPoint(0, 0);
    QTest::newRow("smaller than the film") << QSize(100, 1350) << "B" << QPoint(0, 135);
  }

  void the_camera_looks_at_the_speaker_and_stays_on_the_picture() {
    QFETCH(QSize, picture);
    QFETCH(QString, speaker);
    QFETCH(QPoint, start_pos);
    RenderJobParams params;
    params.dialogue_data = {{"A", "Hi"}, {"B", "Hi"}};
    const QList<DialogueScene> scenes =
        plan_line_scenes({{speaker, "One, two"}, "", 1}, params, {picture, {1920, 1080}});
    QCOMPARE(scenes.size(), 2);
    // Both clauses have the same position, so the camera does not jump within a line.
    for (const DialogueScene& scene : scenes) QCOMPARE(scene.start_pos, start_pos);
  }
};

const AddTest<ScenePlanTest> add("scene_plan_test");
#include "scene_plan_test.moc"
