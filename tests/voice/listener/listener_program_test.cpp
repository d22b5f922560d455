#include <sys/stat.h>

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include "speech.h"
#include "test_registry.h"

namespace {

// Starts the listener with recorders of the test's own.
class ListenerProgramTest : public QObject {
  Q_OBJECT
 private slots:
  void init();
  void turns_sound_into_lines();
  void tells_why_it_hears_nothing_data();
  void tells_why_it_hears_nothing();
  void leaves_no_recorder_behind_data();
  void leaves_no_recorder_behind();
  void knows_english_words();

 private:
  void write(const QString& name, const QByteArray& content);
  void write_sound(const QStringList& words);
  void start(QProcess& listener, const QStringList& arguments = {});

  std::unique_ptr<QTemporaryDir> folder_;
};

void ListenerProgramTest::init() { folder_ = std::make_unique<QTemporaryDir>(); }

void ListenerProgramTest::write(const QString& name, const QByteArray& content) {
  QFile file(folder_->filePath(name));
  QVERIFY(file.open(QIODevice::WriteOnly));
  file.write(content);
  file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void ListenerProgramTest::write_sound(const QStringList& words) {
  std::vector<int16_t> sound = silence(0.5);
  for (const QString& word : words)
    for (const std::vector<int16_t>& part : {speak(word), silence(0.5)})
      sound.insert(sound.end(), part.begin(), part.end());
  write("sound",
        QByteArray(reinterpret_cast<const char*>(sound.data()), qsizetype(sound.size() * 2)));
}

void ListenerProgramTest::start(QProcess& listener, const QStringList& arguments) {
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("PATH", folder_->path());
  listener.setProcessEnvironment(environment);
  listener.setWorkingDirectory(folder_->path());
  listener.start(QCoreApplication::applicationDirPath() + "/dromble_listener", arguments);
}

void ListenerProgramTest::turns_sound_into_lines() {
  const QString samples = folder_->filePath("samples");
  // Waits until the orders have been given.
  write("parec", "#!/bin/sh\nexec /bin/cat go sound\n");
  QCOMPARE(mkfifo(folder_->filePath("go").toUtf8(), 0600), 0);
  const auto heard = [&](const QStringList& sound, const QByteArray& orders,
                         const QByteArray& last) {
    write_sound(sound);
    QProcess listener;
    start(listener, {samples});
    listener.write(orders);
    QByteArray output;
    while (!output.endsWith(last) && listener.waitForReadyRead()) output += listener.readAll();
    write("go", "");
    listener.waitForFinished();
    return QString(output + listener.readAll()).split('\n', Qt::SkipEmptyParts);
  };
  QCOMPARE(
      heard({"finish", "finish"}, "listen commands\nlearn 完成\n", "taught 完成 0\n").mid(0, 3),
      QStringList({"ready@@**", "@*taught 完成 0", "@*taught 完成 1"}));
  const QFileDevice::Permissions others =
      QFile::ReadGroup | QFile::ReadOther | QFile::ExeGroup | QFile::ExeOther;
  QVERIFY(!(QFileInfo(samples).permissions() & others));
  QVERIFY(!(QFileInfo(samples + "/完成.100").permissions() & others));
  QCOMPARE(heard({"headers", "finish", "status"},
                 "words message headers status\nlisten commands words\nforget 完成\n", "1\n"),
           QStringList({"ready@@**", "@*taught 完成 1", "headers", "完成", "status"}));
}

void ListenerProgramTest::tells_why_it_hears_nothing_data() {
  QTest::addColumn<QStringList>("recorders");  // name, command, ...
  QTest::addColumn<QString>("sentence");
  QTest::newRow("none") << QStringList() << "No program to record sound found";
  QTest::newRow("no sound server")
      << QStringList{"parec", "exit 1", "arecord", "exit 1"} << "No microphone found";
  QTest::newRow("sound server fails slowly")
      << QStringList{"parec", "/bin/sleep 0.5"} << "No microphone found";
  QTest::newRow("unplugged") << QStringList{"parec", "exec /bin/cat sound"}
                             << "The microphone has stopped";
  QTest::newRow("another works") << QStringList{"parec", "exit 1", "arecord", "exec /bin/cat sound"}
                                 << "The microphone has stopped";
  QTest::newRow("muted") << QStringList{"parec", "exec /usr/bin/head -c 200000 /dev/zero"}
                         << "The microphone delivers no sound";
  QTest::newRow("muted later") << QStringList{"parec",
                                              "echo sound; exec /usr/bin/head -c 200000 /dev/zero"}
                               << "The microphone delivers no sound";
}

void ListenerProgramTest::tells_why_it_hears_nothing() {
  QFETCH(QStringList, recorders);
  QFETCH(QString, sentence);
  write_sound({});
  for (qsizetype i = 0; i < recorders.size(); i += 2)
    write(recorders[i], "#!/bin/sh\n" + recorders[i + 1].toUtf8() + "\n");
  QProcess listener;
  start(listener);
  QVERIFY(listener.waitForFinished());
  const QString first = QString(listener.readAllStandardError()).section('\n', 0, 0);
  QVERIFY2(first.startsWith(sentence) && first.count('\t') == 1, qPrintable(first));
  QCOMPARE(listener.exitCode(), 1);
}

void ListenerProgramTest::leaves_no_recorder_behind_data() {
  QTest::addColumn<bool>("killed");
  QTest::newRow("killed") << true;
  QTest::newRow("its program has ended") << false;
}

void ListenerProgramTest::leaves_no_recorder_behind() {
  QFETCH(bool, killed);
  write("parec", "#!/bin/sh\necho $$ > process\nexec /bin/sleep 60\n");
  QProcess listener;
  start(listener);
  QVERIFY(listener.waitForReadyRead());
  QFile file(folder_->filePath("process"));
  QVERIFY(file.open(QIODevice::ReadOnly));
  const QString process = QString("/proc/%1/cmdline").arg(file.readAll().trimmed().toInt());
  const auto running = [&] {  // what has ended may stay for a while, but without a command
    QFile command(process);
    return command.open(QIODevice::ReadOnly) && !command.readAll().isEmpty();
  };
  QVERIFY(running());
  if (killed)
    listener.kill();
  else
    listener.closeWriteChannel();
  QVERIFY(listener.waitForFinished());
  QTRY_VERIFY(!running());
}

void ListenerProgramTest::knows_english_words() {
  QProcess listener;
  start(listener, {"known"});
  listener.write("header\nqxzt\nself message(2) ");
  listener.closeWriteChannel();
  QVERIFY(listener.waitForFinished());
  QCOMPARE(listener.readAll(), "header\nself\n");
}

const AddTest<ListenerProgramTest> add("listener_program_test");

}  // namespace

#include "listener_program_test.moc"
