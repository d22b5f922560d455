#include "run/processes/child_program.h"

#include <QElapsedTimer>
#include <csignal>

#include "base/files.h"
#include "test_registry.h"

namespace {

// A program in a shell, with all that it has told.
struct Program : QTemporaryDir {
  explicit Program(const QString& script, bool takes_input = false) {
    QObject::connect(child, &ChildProgram::printed, child, [this](const ProgramOutput& output) {
      QVERIFY(!is_finished || output.reports.isEmpty());
      text.append(output.text);
      reports += output.reports;
      marked_lines += output.marked_lines;
      most_reports = std::max(most_reports, output.reports.size());
    });
    QObject::connect(child, &ChildProgram::finished, child, [this](int code, int killed_by) {
      QVERIFY(!std::exchange(is_finished, true));
      exit_code = code;
      signal = killed_by;
      text_at_end = text.text();
    });
    if (!write_file(filePath("reports"), {})) qFatal("no folder for the test");
    child->start({.program = "/bin/sh",
                  .arguments = {"-c", script},
                  .folder = path(),
                  .report_file = filePath("reports"),
                  .takes_input = takes_input});
  }
  ~Program() { delete child; }

  // The number of a process that the script has written into the file.
  pid_t number(const QString& file = "number") const {
    return read_file(filePath(file)).value_or({}).trimmed().toInt();
  }

  const QPointer<ChildProgram> child = new ChildProgram(nullptr);
  PrintedText text;
  QStringList reports;
  QStringList marked_lines;
  qsizetype most_reports = 0;
  bool is_finished = false;
  int exit_code = -1;
  int signal = -1;
  QString text_at_end;
};

constexpr char outlives_and_does_not_listen[] =
    "(trap '' TERM; exec sleep 100) > log 2>&1 & sleep .2; echo $! > number";

bool runs(pid_t number) { return number > 0 && ::kill(number, 0) == 0; }

}  // namespace

class ChildProgramTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_how_a_program_ended() {
    const struct {
      const char* script;
      QString text;
      int exit_code;
      int signal;
    } cases[] = {
        {"echo 1; echo 2 >&2; cat; exit 3", "1\n2\n", 3, 0},
        {"printf '\\344'; sleep .05; printf '\\270\\255\\377'; kill -9 $$", "中\ufffd", 0, 9},
        {"exec >&- 2>&-; sleep .1", "", 0, 0},
    };
    for (const auto& [script, text, exit_code, signal] : cases) {
      const Program program(script);
      QTRY_VERIFY(program.is_finished);
      QCOMPARE(program.text_at_end, text);
      QCOMPARE(program.exit_code, exit_code);
      QCOMPARE(program.signal, signal);
      QTRY_VERIFY(!program.child);
    }
  }

  void a_program_that_does_not_exist_is_told_once() {
    QPointer<ChildProgram> child = new ChildProgram(nullptr);
    QStringList events;
    connect(child, &ChildProgram::failed, this, [&](const QString& reason) { events += reason; });
    connect(child, &ChildProgram::finished, this, [&] { events += "finished"; });
    child->start({.program = "/no/such/program"});
    QTRY_VERIFY(!child);
    QCOMPARE(events.size(), 1);
    QVERIFY(events[0].contains("No such file"));
  }

  void answers_go_to_the_program_line_by_line() {
    const Program program("while read line; do echo got $line; done; echo end", true);
    QVERIFY(program.child->write("one\n"));
    QTRY_COMPARE(program.text.text(), "got one\n");
    program.child->write("two\n");
    QTRY_COMPARE(program.text.text(), "got one\ngot two\n");
    program.child->close_input();
    QVERIFY(!program.child->write("three\n"));  // has no effect, nor has the next one
    connect(program.child, &ChildProgram::finished, [&] { program.child->write("four\n"); });
    QTRY_VERIFY(program.is_finished);
    QCOMPARE(program.text_at_end, "got one\ngot two\nend\n");
  }

  void reports_come_in_small_batches_and_all_before_the_end() {
    const Program program(
        "echo early > reports; sleep .3; printf 'begun ' >> reports; sleep .2;"
        "(echo 'and done'; seq 70000; printf unfinished) >> reports");
    QTRY_COMPARE(program.reports, QStringList("early"));
    QVERIFY(!program.is_finished);
    QTRY_VERIFY_WITH_TIMEOUT(program.is_finished, 20'000);
    QCOMPARE(program.reports.size(), 70'002);
    QCOMPARE(program.reports[1], "begun and done");
    QCOMPARE(program.reports.last(), "70000");
    QVERIFY(program.most_reports <= 10'000);
  }

  void picks_out_the_lines_that_mean_something() {
    const Program program(
        "echo 'settrace_call : 1 2'; echo ' settrace_call'; printf 'ide query'; sleep .05;"
        "printf ' show: x\n10%%\r'; echo 'After line local value: é'; printf 'eval expresstion: '");
    QTRY_VERIFY(program.is_finished);
    QCOMPARE(program.marked_lines, QStringList({"settrace_call : 1 2", "ide query show: x",
                                                "After line local value: é"}));
  }

  void a_line_without_an_end_is_read_to_its_end_while_the_window_sleeps() {
    const Program program("head -c 100000000 /dev/zero | tr '\\0' x; touch done; echo end");
    QElapsedTimer timer;
    for (timer.start(); !QFile::exists(program.filePath("done")) && timer.elapsed() < 60'000;)
      QThread::msleep(10);  // nor does the program wait for the window
    QVERIFY(QFile::exists(program.filePath("done")));
    QTRY_VERIFY(program.is_finished);
    const QString missing = QString::number(100'000'004 - 200'000);
    QCOMPARE(program.text_at_end, QString(50'000, 'x') + "\n... " + missing +
                                      " characters left out ...\n" + QString(149'996, 'x') +
                                      "end\n");
  }

  void a_question_that_is_too_long_is_cut_and_not_lost() {
    QList<FunctionQuestion> questions;
    const QPointer child = new ChildProgram(this);
    connect(child, &ChildProgram::printed, this,
            [&questions](const ProgramOutput& output) { questions += output.function_questions; });
    const QString letters = "head -c 5000000 /dev/zero | tr '\\0' x; echo";
    const QString script =
        "printf 'IDE ask for find_skulo '; %1; echo IDE ask for find_skulo; %1; seq 1000000;"
        "echo ---END_OF_MESSAGE---";
    child->start(
        {.program = "/bin/sh", .arguments = {"-c", script.arg(letters)}, .asks_questions = true});
    QTRY_VERIFY_WITH_TIMEOUT(!child, 60'000);
    QCOMPARE(questions.size(), 2);
    for (const FunctionQuestion& question : questions) {
      QVERIFY(question.addtion_info.size() > 4'000'000);
      QVERIFY(question.addtion_info.size() < 5'000'000);
    }
  }

  void who_goes_on_in_the_background_is_heard_after_the_end() {
    const Program program("(while [ ! -e go ]; do sleep .01; done; echo late) & echo early");
    QTRY_VERIFY(program.is_finished);
    QCOMPARE(program.text_at_end, "early\n");
    QVERIFY(!program.child->is_running());
    QVERIFY(write_file(program.filePath("go"), {}));
    QTRY_COMPARE(program.text.text(), "early\nlate\n");
    QTRY_VERIFY(!program.child);
  }

  void everybody_can_be_ended() {
    const Program willing[] = {
        Program("echo $$ > number; exec sleep 100"),
        Program("sleep 100 & echo $! > number; wait"),
        Program("sleep 100 > log 2>&1 & echo $! > number"),  // which outlives the program
        Program("setsid sleep 100 > log 2>&1 & echo $! > number; wait"),
        Program("set -m; sleep 100 > log 2>&1 & echo $! > number; wait"),  // has its own group
    };
    const Program stubborn[] = {
        Program("trap '' TERM; echo $$ > number; while true; do echo x; done"),
        Program(outlives_and_does_not_listen),
        Program("(trap '' TERM; exec setsid sleep 100) > log 2>&1 & sleep .2; echo $! > number"
                "; wait"),
    };
    const auto runs_program = [](const Program& program) { return runs(program.number()); };
    QTRY_VERIFY(std::ranges::all_of(willing, runs_program));
    QTRY_VERIFY(std::ranges::all_of(stubborn, runs_program));
    QTRY_VERIFY(willing[2].is_finished && stubborn[1].is_finished);
    for (const Program& program : willing) program.child->end();
    for (const Program& program : stubborn) program.child->end();
    QTRY_VERIFY_WITH_TIMEOUT(std::ranges::none_of(willing, runs_program), 2000);
    QVERIFY(std::ranges::all_of(stubborn, runs_program));
    QTRY_VERIFY(std::ranges::none_of(stubborn, runs_program));
    for (const Program& program : willing) QTRY_VERIFY(!program.child);
    for (const Program& program : stubborn) QTRY_VERIFY(!program.child);
  }

  void who_is_started_at_the_last_moment_ends_too() {
    const Program program(
        "while true; do setsid sh -c 'echo $$ >> numbers; exec sleep 100' > log 2>&1 & done");
    const auto numbers = [&program] {
      return read_file(program.filePath("numbers")).value_or({}).trimmed().split('\n');
    };
    QTRY_VERIFY(numbers().size() > 20);
    program.child->end();
    QTRY_VERIFY(!program.child);
    for (const QByteArray& number : numbers()) QTRY_VERIFY(!runs(number.toInt()));
  }

  void nobody_outlives_the_object() {
    const Program program(outlives_and_does_not_listen);
    QTRY_VERIFY(program.is_finished);
    const pid_t number = program.number();
    QVERIFY(runs(number));
    delete program.child;
    QTRY_VERIFY(!runs(number));
  }

  void a_program_can_be_ended_before_it_has_begun() {
    const auto old_handler = std::signal(SIGTERM, [](int) {});  // ours, which no other may run
    for (int i = 0; i < 20; ++i) {
      const Program program("sleep 100");
      program.child->end();
      QTRY_VERIFY_WITH_TIMEOUT(program.is_finished, 2000);
      QCOMPARE(program.signal, SIGTERM);
    }
    std::signal(SIGTERM, old_handler);
  }

  void several_end_side_by_side() {
    QElapsedTimer timer;
    {
      const char* script = "trap '' TERM; echo $$ > number; while true; do echo x; done";
      const Program first(script);
      const Program second(script);
      const Program third(script);
      QTRY_VERIFY(runs(first.number()) && runs(second.number()) && runs(third.number()));
      timer.start();
      for (const Program* program : {&first, &second, &third}) program->child->end();
    }
    QVERIFY(timer.elapsed() < 8000);  // each takes 3 s
  }
};

const AddTest<ChildProgramTest> add("child_program_test");
#include "child_program_test.moc"
