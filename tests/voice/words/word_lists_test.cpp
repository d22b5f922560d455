#include "voice/words/word_lists.h"

#include "base/files.h"
#include "test_registry.h"

class WordListsTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { folder_.emplace(); }

  void entries_are_the_lines_that_hold_something() {
    write("common", "connect\r\n\u3000print it \n\n \t\nconnect\rco");
    QCOMPARE(*load_word_lists(path(), "common"),
             QStringList({"connect", "print it", "connect", "co"}));
    QCOMPARE(*load_word_lists(path()), QStringList());
    QCOMPARE(read("english"), "");
    QVERIFY(!load_word_lists(path("no folder")));
  }

  void what_sounds_like_the_vocabulary_itself_is_not_listened_for() {
    QCOMPARE(words_to_hear("common", {"connect", "print", "co", "print"}), QStringList("print"));
    QCOMPARE(words_to_hear("by", {"die", "my"}), QStringList("by"));
    QCOMPARE(words_to_hear("check", {"die", "connect"}), QStringList({"die", "connect"}));
  }

  void words_are_added_or_replaced() {
    struct Case {
      QStringList words;
      bool only_not_simily;
      bool append_flag;
      QByteArray expected;
    };
    const Case cases[] = {
        {{"tide", "wave"}, false, false, "tide\nwave\n"},
        {{"tide", "wave", "waves", "tides"}, true, true, "wave\ntide\n"},
        {{"wave"}, false, true, "wave\nwave\n"},
        {{}, true, true, "wave\n"},
    };
    for (const auto& [words, only_not_simily, append_flag, expected] : cases) {
      write("by", "\nwave");
      const auto now = write_word_list_and_recreate_recognizer(path(), "by", words, only_not_simily,
                                                               append_flag);
      QCOMPARE(read("by"), expected);
      QCOMPARE(*now, *load_word_lists(path(), "by"));
    }
  }

  void tells_which_words_are_similar() {
    QStringList words = {"print", "form"};
    const QList<SimilarWords> similar = merge_words(words, {"prints", "from", "form"});
    QCOMPARE(words, QStringList({"print", "form", "from"}));
    QCOMPARE(similar.size(), 2);
    QCOMPARE(similar[0], (SimilarWords{"print", "prints", 10 / 11.0}));
    QCOMPARE(similar[1], (SimilarWords{"form", "form", 1}));
  }

  void a_word_is_deleted_from_its_own_vocabulary() {
    write("check", "a\nx\nb\nx\n");
    write("short", "x\n");
    QVERIFY(update_words_file(path(), "check", "x"));
    QVERIFY(update_words_file(path(), "check", "not there"));
    QVERIFY(update_words_file(path(), "check", "b"));
    QCOMPARE(read("check"), "a\n");
    QCOMPARE(read("deleted_check"), "x\nb\n");
    QCOMPARE(read("short"), "x\n");
  }

  void knows_what_the_user_has_set() {
    write("english", "alpha\nbeta\n");
    write("short", "b\na\nb\n");
    write("similar", "print prin pint\nfoo\nprint sprint\n");
    write("kaldi_model", "/opt/recogniser\n/opt/model one\nmore\n");
    const WordLists lists = load_all_word_lists(path());
    QCOMPARE(lists.all_words_to_complete, QStringList({"alpha", "beta"}));
    QCOMPARE(lists.short_word_list, QStringList({"b", "a"}));
    QCOMPARE(lists.similar_dict.size(), 1);
    QCOMPARE(lists.similar_dict["print"], QStringList({"prin", "pint", "sprint"}));
    QCOMPARE(lists.recognizer_install_path, "/opt/recogniser");
    QCOMPARE(lists.recognizer_model_path, "/opt/model one");
  }

  void without_files_nothing_is_set() {
    const WordLists lists = load_all_word_lists(path());
    QCOMPARE(lists.short_word_list, QStringList("short"));
    QVERIFY(lists.similar_dict.isEmpty() && lists.recognizer_install_path.isEmpty());
  }

 private:
  QString path(const QString& name = {}) const { return folder_->filePath(name); }
  void write(const QString& name, const QByteArray& content) const {
    QVERIFY(write_file(path(name + "_words.txt"), content));
  }
  QByteArray read(const QString& name) const { return *read_file(path(name + "_words.txt")); }

  std::optional<QTemporaryDir> folder_;
};

const AddTest<WordListsTest> add("word_lists_test");
#include "word_lists_test.moc"
