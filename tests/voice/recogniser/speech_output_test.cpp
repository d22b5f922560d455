#include "voice/recogniser/speech_output.h"

#include "base/files.h"
#include "test_registry.h"

class SpeechOutputTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_.emplace();
    qputenv("PATH", folder_->path().toUtf8());
  }
  void cleanup() { qputenv("PATH", path_); }

  void says_one_word_after_the_other() {
    make_speaker("say");
    make_speaker("espeak-ng");
    SpeechOutput output;
    const QSignalSpy changed(&output, &SpeechOutput::changed);
    output.say_word("-f /etc/passwd");
    QVERIFY(output.speaks());
    output.say_word("删除");
    QTRY_VERIFY(!output.speaks());
    QCOMPARE(changed.size(), 2);
    const QFileInfo said(folder_->filePath("said"));
    QVERIFY(said.lastModified().msecsTo(QDateTime::currentDateTime()) >= 200);
    QCOMPARE(read_text(said.filePath()).value_or({}),
             "say <--> <-f /etc/passwd> end\nsay <--> <删除> end\n");
  }

  void another_speaker_needs_a_chinese_voice() {
    make_speaker("espeak-ng");
    SpeechOutput output;
    for (const char* text : {"self", "请读 self"}) output.say_word(text);
    QTRY_VERIFY(!output.speaks());
    QCOMPARE(read_text(folder_->filePath("said")).value_or({}),
             "espeak-ng <--> <self> end\n"
             "espeak-ng <-v> <cmn-latn-pinyin> <--> <请读 self> end\n");
  }

  void goes_on_without_a_speaker_and_after_one_that_hangs() {
    SpeechOutput output(std::chrono::milliseconds(100));
    output.say_word("self");
    QTRY_VERIFY(!output.speaks());
    make_speaker("say", "exec /bin/sleep 1000");
    output.say_word("self");
    QTRY_VERIFY(!output.speaks());
  }

 private:
  void make_speaker(const QString& name, const QByteArray& rest = "/bin/sleep 0.1") {
    const QString path = folder_->filePath(name);
    const QByteArray script =
        "#!/bin/sh\ncd ${0%/*}\n{ printf ${0##*/}; printf ' <%s>' \"$@\"; } >> said\n" + rest +
        "\necho ' end' >> said\n";
    QVERIFY(write_file(path, script));
    QVERIFY(QFile::setPermissions(path, QFile::ReadOwner | QFile::ExeOwner));
  }

  std::optional<QTemporaryDir> folder_;
  const QByteArray path_ = qgetenv("PATH");
};

const AddTest<SpeechOutputTest> add("speech_output_test");
#include "speech_output_test.moc"
