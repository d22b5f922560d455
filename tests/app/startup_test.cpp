#include "app/startup.h"

#include "app/macos_launcher.h"
#include "app/resource_folder.h"
#include "base/app_state.h"
#include "base/files.h"
#include "test_registry.h"

class StartupTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    search_path_ = qgetenv("PATH");
  }

  void cleanup() {
    qputenv("PATH", search_path_);
    app_state().error_log_file.clear();
  }

  void the_resource_folder_keeps_what_the_user_changed() {
    const Result<QString> folder = ensure_resource_folder({folder_->path()});
    QCOMPARE(*folder, path("dromble_resource"));
    QVERIFY(read_text(*folder + "/main.py")->contains(QCoreApplication::applicationFilePath()));
    QVERIFY(write_file(*folder + "/main.py", "changed"));
    QVERIFY(QFile::remove(*folder + "/1.icns"));
    QVERIFY(ensure_resource_folder({folder_->path()}));
    QCOMPARE(*read_text(*folder + "/main.py"), "changed");
    QVERIFY(read_file(*folder + "/1.icns")->startsWith("icns"));
    QVERIFY(QFile::exists(*folder + "/simple_video_config/student_teacher_cn.json"));
  }

  void an_unwritable_place_is_passed_over() {
    QVERIFY(write_file(path("file"), ""));  // below a file nobody can write, not even root
    QCOMPARE(*ensure_resource_folder({path("file"), path("data")}), path("data/dromble_resource"));
    const Result<QString> nowhere = ensure_resource_folder({path("file")});
    QVERIFY(!nowhere && nowhere.error().english.contains(path("file")));
  }

  void notes_the_interpreter_behind_a_wrapper_script() {
    make_command("python3", "exec /usr/bin/python3 \"$@\"\n");
    QDir().mkpath(path("Plenwick_res"));
    const Result<QString> python = write_python_path_file(folder_->path());
    QCOMPARE(*python, QFileInfo("/usr/bin/python3").canonicalFilePath());
    QCOMPARE(*read_text(path("Plenwick_res/python_path.txt")), *python);

    make_command("python3", "echo broken >&2; exit 1\n");
    const Result<QString> broken = write_python_path_file(folder_->path());
    QVERIFY(!broken && broken.error().english.contains("broken"));
    QCOMPARE(*read_text(path("Plenwick_res/python_path.txt")), *python);
  }

  void an_unexpected_error_is_logged_and_the_program_goes_on() {
    app_state().error_log_file = path("error_log.txt");
    bool went_on = false;
    QTimer::singleShot(0, this, [] { throw std::runtime_error("low water"); });
    QTimer::singleShot(1, this, [&went_on] { went_on = true; });
    QTRY_VERIFY(went_on);
    const QString log = *read_text(path("error_log.txt"));
    QVERIFY2(
        log.contains(" - ERROR - An unhandled error occurred: std::runtime_error: low water\n"),
        qPrintable(log));
  }

  void a_traced_timer_runs() {
    struct Receiver : QObject {
      int timer = 0;
      void timerEvent(QTimerEvent* event) override { timer = event->timerId(); }
    } receiver;
    const int timer = traced_start_timer(receiver, 1);
    QTRY_COMPARE(receiver.timer, timer);
  }

  void the_launcher_starts_the_program_data() {
    QTest::addColumn<QString>("folder");
    QTest::addColumn<bool>("verbatim");
    QTest::newRow("ordinary") << "tides" << true;
    QTest::newRow("blanks and Chinese") << "my 潮汐" << false;
    QTest::newRow("other commands") << "a;touch oops;$(touch oops)`touch oops`" << false;
    QTest::newRow("quotes") << "it's \"here\" \\" << false;
  }

  void the_launcher_starts_the_program() {
    QFETCH(QString, folder);
    QFETCH(bool, verbatim);
    make_command("osacompile",
                 "mkdir -p \"$2/Contents\"\n"
                 "printf '<key>CFBundleIconFile</key>\\n\\t<string></string>' > "
                 "\"$2/Contents/Info.plist\"\n");
    make_command("python", "echo \"started $1\"\n");
    const QString program = path(folder);
    QDir().mkpath(program);
    QVERIFY(QFile::rename(path("bin/python"), program + "/python"));
    QVERIFY(write_file(program + "/1.icns", "icon"));
    const Result<> built =
        build_macos_app_bundle(program + "/python", program + "/main.py", "DROMBLE", program,
                               program + "/1.icns", program + "/log.txt");
    QVERIFY2(built, built ? "" : qPrintable(built.error().english));

    const QString script = *read_text(program + "/DROMBLE.scpt");
    static const QRegularExpression command_line("do shell script \"(.*)\"\n");
    QString command = command_line.match(script).captured(1);
    if (verbatim) QCOMPARE(command, program + "/python " + program + "/main.py");
    command.replace("\\\"", "\"").replace("\\\\", "\\");  // as AppleScript reads it
    QProcess shell;
    shell.setWorkingDirectory(program);
    shell.start("/bin/sh", {"-c", command});
    QVERIFY(shell.waitForFinished());
    QCOMPARE(QString::fromUtf8(shell.readAllStandardOutput()), "started " + program + "/main.py\n");
    QVERIFY(!QFileInfo::exists(program + "/oops"));

    const QString contents = program + "/DROMBLE.app/Contents";
    QCOMPARE(*read_file(contents + "/Resources/applet.icns"), "icon");
    QVERIFY(read_text(contents + "/Info.plist")->contains("<string>applet.icns</string>"));
  }

  void half_a_launcher_does_not_stay() {
    make_command("osacompile", "mkdir -p \"$2/Contents\"; echo no such script >&2; exit 1\n");
    const Result<> built = build_macos_app_bundle("python", "main.py", "DROMBLE", folder_->path(),
                                                  path("1.icns"), path("log.txt"));
    QVERIFY(!built && built.error().english.contains("no such script"));
    QVERIFY(!QFileInfo::exists(path("DROMBLE.app")));
  }

 private:
  // Puts a shell script before everything else on the search path.
  void make_command(const QString& name, const QByteArray& script) {
    QDir().mkpath(path("bin"));
    const QString file = path("bin/" + name);
    QVERIFY(write_file(file, "#!/bin/sh\n" + script));
    QFile::setPermissions(file, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    qputenv("PATH", QFile::encodeName(path("bin")) + ":" + search_path_);
  }
  QString path(const QString& name) const { return folder_->filePath(name); }

  std::unique_ptr<QTemporaryDir> folder_;
  QByteArray search_path_;
};

const AddTest<StartupTest> add("startup_test");
#include "startup_test.moc"
