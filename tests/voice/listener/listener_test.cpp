#include "voice/listener/listener.h"

#include <QDir>
#include <QLibraryInfo>
#include <QTemporaryDir>

#include "speech.h"
#include "test_registry.h"

namespace {

class ListenerTest : public QObject {
  Q_OBJECT
 private slots:
  void hears_the_words_that_count_now();
  void taught_words_count_when_their_kind_does();
  void the_first_words_after_a_start_are_heard_like_later_ones();
  void samples_are_kept_until_they_are_taken_back();
  void sherpa_hears_text_data();
  void sherpa_hears_text();
  void names_what_sherpa_lacks();
};

QStringList lines(const std::vector<std::string>& output) {
  QStringList lines;
  for (const std::string& line : output) lines += QString::fromStdString(line).section('\t', 0, 0);
  return lines;
}

QStringList heard_by(Listener& listener, const std::vector<int16_t>& speech) {
  Samples utterance = silence(0.2);
  utterance.insert(utterance.end(), speech.begin(), speech.end());
  const Samples rest = silence(0.25);
  utterance.insert(utterance.end(), rest.begin(), rest.end());
  return lines(listener.hear(utterance, double(speech.size()) / sample_rate));
}

void ListenerTest::hears_the_words_that_count_now() {
  Listener listener({});
  listener.obey("words message headers status default");
  listener.obey("listen commands numbers words");
  QCOMPARE(heard_by(listener, speak("headers")), QStringList("headers"));
  QCOMPARE(heard_by(listener, speak("shan1 chu2", "cmn-latn-pinyin+m3", 130)), QStringList("删除"));
  listener.obey("listen commands numbers english");
  for (const char* command : {"copy", "delete", "zoom in"})
    QCOMPARE(heard_by(listener, speak(command)), QStringList(command));
  listener.obey("listen numbers signs dialog");
  QCOMPARE(heard_by(listener, speak("kuo4 hao4", "cmn-latn-pinyin+m3", 130)), QStringList("括号"));
  QCOMPARE(heard_by(listener, speak("tui4 chu1", "cmn-latn-pinyin+m3", 130)), QStringList("退出"));
  listener.obey("listen dialog");
  QCOMPARE(heard_by(listener, speak("so I told him that we would come tomorrow")),
           QStringList("@*unclear"));
  QCOMPARE(heard_by(listener, silence(0.5)), QStringList());
  listener.obey("listen");
  QCOMPARE(heard_by(listener, speak("headers")), QStringList());
}

void ListenerTest::taught_words_count_when_their_kind_does() {
  Listener listener({});
  listener.obey("listen commands");
  const std::map<QString, QString> taught = {
      {"finish", "完成"}, {"okay", "确认"}, {"one", "一"}, {"five", "五"}, {"banana", "obst"}};
  for (const auto& [sound, word] : taught) {
    listener.obey(("learn " + word).toStdString());
    QCOMPARE(heard_by(listener, speak(sound)).value(0), "@*taught " + word + " 1");
  }
  listener.obey("learn");

  const struct {
    const char* kinds;
    const char* said;
    QStringList heard;
  } cases[] = {
      {"commands", "finish", {"完成"}},  {"commands numbers", "one five", {"一", "五", "@*e*nd"}},
      {"commands digit", "five", {"5"}}, {"dialog", "okay", {"确认"}},
      {"words", "banana", {"obst"}},
  };
  listener.obey("words obst");
  for (const auto& [kinds, said, heard] : cases) {
    listener.obey(std::string("listen ") + kinds);
    QCOMPARE(heard_by(listener, speak(said, "en-us+m3", 150)), heard);
    listener.obey("listen letters");
    QVERIFY(heard_by(listener, speak(said, "en-us+m3", 150)) != heard);
  }
  listener.obey("words");
  listener.obey("listen commands words");
  QVERIFY(heard_by(listener, speak("banana")) != QStringList("obst"));
}

void ListenerTest::the_first_words_after_a_start_are_heard_like_later_ones() {
  const QTemporaryDir folder;
  const Listener::Options options{folder.path().toStdString(), {}, {}};
  const QString voice = "cmn-latn-pinyin+f2";
  {
    Listener listener(options);
    listener.obey("listen digit");
    heard_by(listener, speak("yi1", voice, 130));
    for (const auto& [word, pinyin] : {std::pair{"二", "er4"}, {"五", "wu3"}, {"七", "qi1"}}) {
      listener.obey(std::string("learn ") + word);
      heard_by(listener, speak(pinyin, voice, 130));
    }
  }
  for (const auto& [pinyin, word] : {std::pair{"er4 wu3", "五"}, {"er4 qi1", "七"}}) {
    Listener listener(options);
    listener.obey("words self header path");
    listener.obey("listen commands writing numbers words");
    QCOMPARE(heard_by(listener, speak(pinyin, voice, 130)), QStringList({"二", word, "@*e*nd"}));
  }
}

void ListenerTest::samples_are_kept_until_they_are_taken_back() {
  const QTemporaryDir folder;
  const std::string samples = folder.filePath("taught words").toStdString();
  {
    Listener listener({samples, {}, {}});
    listener.obey("listen commands");
    QCOMPARE(lines(listener.obey("learn 完成")), QStringList("@*taught 完成 0"));
    heard_by(listener, speak("finish"));
    // What was heard follows, as ever.
    QCOMPARE(heard_by(listener, speak("finish")), QStringList({"@*taught 完成 2", "完成"}));
    QCOMPARE(heard_by(listener, speak("so I told him that we would come tomorrow")),
             QStringList("@*unclear"));
    listener.obey("learn ../删除");
    heard_by(listener, speak("remove"));
    QCOMPARE(lines(listener.obey("learn 删除")), QStringList("@*taught 删除 0"));
    heard_by(listener, speak("remove"));
  }
  const QDir files(QString::fromStdString(samples));
  QCOMPARE(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(), 1);
  QCOMPARE(files.entryList(QDir::Files).size(), 3);
  const auto write = [&](const char* name, const QByteArray& content) {
    QFile file(files.filePath(name));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
  };
  write("取消.100", QByteArray(5200, '\0'));
  write("取消.101", QByteArray(5200, 'a'));
  QVERIFY(QFile::copy(files.filePath("完成.100"), files.filePath("取消.102")));
  QVERIFY(QFile::resize(files.filePath("取消.102"), 1000));

  Listener listener({samples, {}, {}});
  listener.obey("listen commands");
  QCOMPARE(heard_by(listener, speak("finish")), QStringList("完成"));
  QCOMPARE(lines(listener.obey("forget 完成")), QStringList("@*taught 完成 1"));
  QCOMPARE(lines(listener.obey("forget 完成")), QStringList("@*taught 完成 0"));
  QCOMPARE(lines(listener.obey("forget 取消")), QStringList("@*taught 取消 0"));
  QVERIFY(heard_by(listener, speak("finish")) != QStringList("完成"));
  QCOMPARE(files.entryList({"完成*", "删除*"}, QDir::Files), QStringList("删除.100"));

  listener.obey("learn 取消");
  for (int i = 0; i < 20; ++i) heard_by(listener, speak("cancel"));
  QCOMPARE(lines(listener.obey("learn 取消")), QStringList("@*taught 取消 5"));

  Listener without_folder({samples + "/删除.100", {}, {}});
  without_folder.obey("listen commands");
  without_folder.obey("learn 完成");
  heard_by(without_folder, speak("finish"));
  QCOMPARE(lines(without_folder.obey("learn 完成")), QStringList("@*taught 完成 0"));
}

// Makes a model that is heard as this text.
void write_model(const QDir& folder, const QString& text) {
  QStringList files{"tokens.txt"};
  for (const char* part : {"encoder", "decoder", "joiner"})
    for (const char* kind : {"param", "bin"})
      files += QString("%1_jit_trace-pnnx.ncnn.%2").arg(part, kind);
  for (const QString& name : files) {
    QFile file(folder.filePath(name));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(text.toUtf8());
  }
}

const QString stand_in = "/libsherpa_stand_in.so";

void ListenerTest::sherpa_hears_text_data() {
  QTest::addColumn<QString>("kinds");
  QTest::addColumn<QString>("text");
  QTest::addColumn<QStringList>("heard");
  QTest::newRow("free") << "text"
                        << "我们 Write 三八" << QStringList("我们 Write 三八");
  QTest::newRow("words") << "commands words"
                         << " SELF删除" << QStringList{"self", "删除"};
  QTest::newRow("Chinese number") << "commands numbers"
                                  << "三八" << QStringList{"三", "八", "@*e*nd"};
  QTest::newRow("English number") << "numbers"
                                  << "THREE EIGHT" << QStringList{"三", "八", "@*e*nd"};
  QTest::newRow("digit") << "commands digit"
                         << "三" << QStringList("3");
  QTest::newRow("nothing") << "text"
                           << "" << QStringList("@*unclear");
}

void ListenerTest::sherpa_hears_text() {
  QFETCH(QString, kinds);
  QFETCH(QString, text);
  const QTemporaryDir model;
  write_model(model.path(), text);
  const QString library = QCoreApplication::applicationDirPath() + stand_in;
  Listener listener({{}, library.toStdString(), model.path().toStdString()});
  listener.obey(("listen " + kinds).toStdString());
  QTEST(heard_by(listener, speak("anything")), "heard");
}

void ListenerTest::names_what_sherpa_lacks() {
  const QTemporaryDir model;
  write_model(model.path(), "");
  QVERIFY(QFile::remove(model.filePath("joiner_jit_trace-pnnx.ncnn.bin")));
  const QString library = QCoreApplication::applicationDirPath() + stand_in;
  const QString other = QLibraryInfo::path(QLibraryInfo::LibrariesPath) + "/libQt6Core.so.6";
  const QStringList cases[] = {{"/nowhere/sherpa.so", "/nowhere/sherpa.so"},
                               {stand_in.sliced(1), stand_in.sliced(1)},
                               {other, other + ": CreateRecognizer"},
                               {library, model.filePath("joiner_jit_trace-pnnx.ncnn.bin")}};
  for (const QStringList& each : cases) {
    QString missing;
    try {
      SherpaEngine(each[0].toStdString(), model.path().toStdString());
    } catch (const std::runtime_error& error) {
      missing = error.what();
    }
    QCOMPARE(missing, each[1]);
  }
}

const AddTest<ListenerTest> add("listener_test");

}  // namespace

#include "listener_test.moc"
