#include "shell/voice/word_list_builder.h"

#include <QMessageBox>
#include <QPushButton>

#include "base/files.h"
#include "shell/look/messenger.h"
#include "test_registry.h"
#include "voice/words/word_counts.h"
#include "voice/words/word_lists.h"

namespace {

struct Builder {
  explicit Builder(const QByteArray& dictionary_script = {}) {
    if (dictionary_script.isEmpty()) return;
    [&] { QVERIFY(write_file(dictionary, "#!/bin/sh\n" + dictionary_script)); }();
    QFile::setPermissions(dictionary, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }
  void open(const QString& text) {
    words.count_words_in_file(nullptr, text);
    QTRY_VERIFY(!words.counts().isEmpty());
  }
  QString box() const {
    const auto* shown = window.findChild<QMessageBox*>();
    return shown ? shown->text() : QString();
  }
  QByteArray file(const QString& name) const {
    return read_file(folder.filePath(name + "_words.txt")).value_or({}).replace('\n', ' ');
  }

  const QTemporaryDir folder;
  const QString dictionary = folder.filePath("dictionary");
  QWidget window;
  UserSettings settings;
  Messenger messenger{window, settings};
  ProjectWords words;
  WordLists vocabularies;
  WordListBuilder builder{words, vocabularies, messenger, folder.path(), dictionary};
};

const QString sailing = "tide tide boatYard boatYard BOAT ebb xyz xyz xyz at at at ebb_flow\n";

}  // namespace

class WordListBuilderTest : public QObject {
  Q_OBJECT
 private slots:
  void frequent_english_words_and_rare_words_are_listened_for() {
    const struct {
      const char* dictionary;
      QStringList english;
      const char* short_words;
    } cases[] = {
        {"[ $1 = known ] && grep -x -e copy -e boat -e tide", {}, "copy boat "},
        {"", {}, "x copy percent plus minus equal boat xyz "},
        {"echo copy; exit 1", {}, "x copy percent plus minus equal boat xyz "},
        {"echo copy", {"xyz"}, "xyz "},
    };
    for (const auto& [dictionary, english, short_words] : cases) {
      Builder user(dictionary);
      user.vocabularies.all_words_to_complete = english;
      user.open(sailing);
      QSignalSpy created(&user.builder, &WordListBuilder::lists_created);
      user.builder.create_short_words_and_check_words();
      QVERIFY(created.wait());
      QCOMPARE(user.file("short"), short_words);
      QCOMPARE(user.file("check"), "check ebb tide yard flow ");
      QCOMPARE(user.vocabularies.short_word_list.join(' ') + ' ', short_words);
      QCOMPARE(user.vocabularies.check_word_list.size(), 5);
    }
  }

  void the_user_is_told_how_many_there_are() {
    Builder user;
    user.open(sailing);
    user.builder.create_short_words_and_check_words();
    QTRY_COMPARE(user.box(),
                 "There are 8 high-frequency words in total\n"
                 "There are 5 low-frequency words in total");
  }

  void lists_stay_when_there_is_nothing_to_count_or_no_room() {
    Builder user;
    user.vocabularies.short_word_list = {"mine"};
    user.builder.create_short_words_and_check_words();
    QVERIFY(user.box().startsWith("Open a Python file first"));
    delete user.window.findChild<QMessageBox*>();
    user.open(sailing);
    QVERIFY(QDir(user.folder.path()).mkdir("short_words.txt"));
    user.builder.create_short_words_and_check_words();
    QTRY_VERIFY(user.box().contains("short_words.txt"));
    QCOMPARE(user.vocabularies.short_word_list, QStringList("mine"));
  }
};

const AddTest<WordListBuilderTest> add("word_list_builder_test");
#include "word_list_builder_test.moc"
