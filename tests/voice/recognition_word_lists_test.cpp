#include "voice/recognition_word_lists.h"

#include "base/python_text.h"
#include "test_registry.h"

class RecognitionWordListsTest : public QObject {
  Q_OBJECT
 private slots:
  void each_vocabulary_leaves_out_what_it_cannot_use() {
    const auto words = [](QStringView text) { return split_words(text); };
    const CommonWords common =
        create_common_words(words(u"tide tides copy Cat harbour"), words(u"tide"));
    const struct {
      QStringList list;
      const char* expected;
    } cases[] = {
        {create_short_words({}, words(u"equal minus copy tide plus")), "copy plus minus equal"},
        {create_short_words(words(u"tide seven copy xyz"), words(u"tide seven copy")), "copy tide"},
        {create_check_words({}, {}), "check"},
        {create_check_words(words(u"ebb tide flow"), words(u"tide")), "check ebb flow"},
        {create_by_words(words(u"bye my tide type"), words(u"tide")), "by type"},
        {create_die_words(words(u"bye my tide type"), {}), "die tide"},
        {common.words, "tide tides Cat harbour"},
        {common.hot_word_list.sliced(hot_words().size()), "Cat harbour"},
    };
    for (const auto& [list, expected] : cases) QCOMPARE(list.join(' '), expected);
    for (const char* word : {"plus", "import", "seven", "删除"})
      QVERIFY(common.hot_word_list.contains(word));
  }
};

const AddTest<RecognitionWordListsTest> add("recognition_word_lists_test");
#include "recognition_word_lists_test.moc"
