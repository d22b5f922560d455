#include "voice/voice_widgets.h"

#include "base/files.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/words/word_counts.h"

class VoiceWidgetsTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_heard_for_a_read_word_is_recorded() {
    const struct {
      const char* heard;
      const char* word;
      bool is_recorded;
    } cases[] = {
        {"bout", "boat", true},    {"boat", "boat", false}, {"bow at", "boat", false},
        {"", "boat", false},       {"删除", "boat", false}, {"八", "boat", false},
        {"山除", "删除", true},    {"剪切", "删除", false}, {"三", "删除", false},
        {"delete", "删除", false}, {"散", "三", true},      {"three", "三", false},
    };
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir("Plenwick_res");
    TestCanvas canvas;
    canvas.host().state.up_res_path = folder.path();
    const ProjectWords words;
    VoiceWidgets widgets(canvas.host(), words);
    for (const auto& [heard, word, is_recorded] : cases) {
      widgets.vocabularies.similar_dict.clear();
      for (int i = 0; i < 2; ++i) widgets.add_similar_word_for_word(heard, word);
      const QStringList once = is_recorded ? QStringList(word) : QStringList();
      QCOMPARE(widgets.vocabularies.similar_dict.value(heard), once);
    }
    const auto written = [&folder] {
      return read_file(folder.filePath("Plenwick_res/similar_words.txt")).value_or({}).split('\n');
    };
    QTRY_COMPARE(written().size(), 7);
    QVERIFY(written().contains("bout boat") && written().contains("boat bout"));
  }
};

const AddTest<VoiceWidgetsTest> add("voice_widgets_test");
#include "voice_widgets_test.moc"
