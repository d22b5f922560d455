/*
 * Captures what the printing functions write and compares it with the expected text. The stack
 * tests go through a chain of functions that register CallFrame objects, and the toolkit tests
 * call the Qt message handlers directly. Where a process ends, a forked child takes that part.
 * Quiet mode and the error log path are shared state, which cleanup resets between tests.
 */
#include "base/printing.h"

#include <sys/wait.h>
#include <unistd.h>

#include "base/app_state.h"
#include "base/files.h"
#include "base/toolkit_messages.h"
#include "printed.h"
#include "test_registry.h"

namespace {

// Makes no CallFrame, yet appears in the stack: the place that calls log_error_with_stack is an
// entry of its own.
void inner(std::optional<int> limit) { log_error_with_stack(limit); }

void middle(std::optional<int> limit) {
  // Must be a named local, so that it lives until the call below has returned.
  const CallFrame frame;
  inner(limit);
}

void outer(std::optional<int> limit) {
  const CallFrame frame;
  middle(limit);
}

}  // namespace

class PrintingTest : public QObject {
  Q_OBJECT
 private slots:
  // Qt Test calls this after each test function, also after a failed check has left it early, so
  // quiet mode cannot leak into the next test.
  void cleanup() {
    app_state().quiet_mode = false;
    app_state().error_log_file.clear();
  }

  void a_message_is_one_line_of_its_values() {
    // Booleans are written as in Python, and %1 inside a value is not taken for a placeholder.
    QCOMPARE(printed([] { emit_message("tide", 3, true, QString("中 %1")); }),
             "tide 3 True 中 %1\n");
    QCOMPARE(printed([] { emit_message(); }), "\n");
    QCOMPARE(printed([] { emit_message(PrintSettings{.separator = "-", .end = ""}, 1, 2.5); }),
             "1-2.5");
  }

  void the_call_stack_is_cut_as_a_slice() {
    // The full stack is outer, middle, inner. No limit or 10 shows all three, 2 the last two, 0
    // none, and -1 leaves out the first, so inner stays wherever entries remain. The spelling
    // {anonymous} is GCC's.
    const std::pair<std::optional<int>, int> cases[] = {{{}, 3}, {10, 3}, {2, 2}, {0, 0}, {-1, 2}};
    for (const auto& [limit, entries] : cases) {
      const QString text = printed([limit] { outer(limit); });
      QCOMPARE(text.count("  File \"tests/base/printing_test.cpp\", line "), entries);
      QCOMPARE(text.contains("in void {anonymous}::inner("), entries > 0);
    }
  }

  void quiet_mode_silences_the_stack_unless_it_is_wanted_always() {
    app_state().quiet_mode = true;
    QCOMPARE(printed([] { log_error_with_stack(); }), "");
    // The third argument overrides quiet mode.
    QVERIFY(!printed([] { log_error_with_stack({}, false, true); }).isEmpty());
  }

  void the_stack_goes_to_the_error_log_when_told_so() {
    const QTemporaryDir folder;
    app_state().error_log_file = folder.filePath("error_log.txt");
    QCOMPARE(printed([] { log_error_with_stack({}, true); }), "");
    QVERIFY(read_text(app_state().error_log_file)->contains(" - ERROR -   File \""));
  }

  void toolkit_messages_are_filtered() {
    const QString cursor = "QTextCursor::setPosition: Position '9' out of range";
    const QString cocoa = "Mismatch between Cocoa and it";
    const QString layout = "QWidget which already has a layout";
    // The same message goes to both handlers. The Cocoa text silences a warning but not a debug
    // message, and only the quiet handler drops the layout warning.
    const struct {
      QtMsgType type;
      QString message, loud, quiet;
    } cases[] = {
        {QtWarningMsg, cursor, "捕获到警告: " + cursor + "\n", "QtWarningMsg: " + cursor + "\n"},
        {QtWarningMsg, cursor + cocoa, "", ""},
        {QtDebugMsg, cocoa, "QtDebugMsg: " + cocoa + "\n", "QtDebugMsg: " + cocoa + "\n"},
        {QtWarningMsg, layout, "QtWarningMsg: " + layout + "\n", ""},
    };
    for (const auto& [type, message, loud, quiet] : cases) {
      QCOMPARE(printed([&] { toolkit_message_handler(type, {}, message); }), loud);
      QCOMPARE(printed([&] { quiet_toolkit_message_handler(type, {}, message); }), quiet);
    }
    // For the cursor warning the handler also writes to stderr, where its own name must appear.
    QVERIFY(printed(stderr, [&] {
              toolkit_message_handler(QtWarningMsg, {}, cursor);
            }).contains("toolkit_message_handler"));
  }

  void the_last_message_before_an_abort_is_not_lost() {
    const QString text = printed([] {
      const pid_t child = fork();
      if (child == 0) {
        toolkit_message_handler(QtFatalMsg, {}, "no display");
        _exit(1);  // like abort(), it leaves buffers unwritten
      }
      // Waiting here makes sure that the child has written before the capture ends.
      waitpid(child, nullptr, 0);
    });
    QCOMPARE(text, "QtFatalMsg: no display\n");
  }

  void quitting_ends_the_process_with_success() {
    const pid_t child = fork();
    // The call must not return, or the child would run on through the tests as a second copy.
    if (child == 0) quit_application();
    int status = -1;
    QCOMPARE(waitpid(child, &status, 0), child);
    QVERIFY(WIFEXITED(status) && WEXITSTATUS(status) == 0);
  }
};

const AddTest<PrintingTest> add("printing_test");
#include "printing_test.moc"
