/*
 * Writes lines to a stream and reports the chain of active functions from a list kept per thread.
 * A CallFrame adds its function to the list while it lives, and call_stack() puts the place of the
 * call ahead of that list. The reporting functions cut the result to a limit and hand each entry
 * to the error log, to the standard output or to silent_print(), which writes nothing.
 */
#include "base/printing.h"

#include <QDateTime>
#include <chrono>
#include <vector>

#include "base/app_state.h"
#include "base/error_log.h"
#include "base/list_tools.h"

namespace {

// Each thread has its own list, so no lock is needed and a stack shows the frames of the asking
// thread alone.
thread_local std::vector<std::source_location> frames;

QString entry_text(const std::source_location& place) {
  return QString("  File \"%1\", line %2, in %3\n")
      .arg(QString::fromUtf8(place.file_name()), QString::number(place.line()),
           QString::fromUtf8(place.function_name()));
}

bool in_same_function(const std::source_location& a, const std::source_location& b) {
  return qstrcmp(a.function_name(), b.function_name()) == 0 &&
         qstrcmp(a.file_name(), b.file_name()) == 0;
}

QStringList limited_call_stack(const std::source_location& caller, std::optional<int> limit) {
  const QStringList stack = call_stack(caller);
  return limit ? slice(stack, 0, *limit) : stack;
}

// Local date and time with milliseconds, cut and not rounded: 2024-05-01 13:45:07.123
QString time_stamp() { return QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss.zzz"); }

}  // namespace

void print_line(const QStringList& values, const PrintSettings& settings) {
  const QByteArray line = (values.join(settings.separator) + settings.end).toUtf8();
  // A single call, so that the lines of several threads stay whole.
  std::fwrite(line.constData(), 1, line.size(), settings.stream);
  if (settings.flush) std::fflush(settings.stream);
}

void print_time_stamp(const QString& text) {
  if (!app_state().quiet_mode) silent_print(text, " Current time:", time_stamp());
}

double time_checkpoint(double, const QString&, int) {
  // This is the wall clock, which can jump when the system time is set; fractions of a second are
  // kept.
  const auto since_1970 = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration<double>(since_1970).count();
}

CallFrame::CallFrame(std::source_location place) { frames.push_back(place); }

// Removes the last entry, whichever it is, so a CallFrame must be a local variable: those end in
// the reverse order of their creation.
CallFrame::~CallFrame() { frames.pop_back(); }

QStringList call_stack(const std::source_location& caller) {
  QStringList entries{entry_text(caller)};
  // The innermost frame is left out when it is the caller's own function, which would otherwise
  // appear twice, with the line of the call and with that of its CallFrame. Outer frames stay, so
  // recursion remains visible.
  for (auto frame = frames.rbegin(); frame != frames.rend(); ++frame)
    if (frame != frames.rbegin() || !in_same_function(*frame, caller))
      entries += entry_text(*frame);
  return entries;
}

void log_error_with_stack(std::optional<int> limit, bool to_log, bool always,
                          std::source_location caller) {
  if (app_state().quiet_mode && !always) return;
  print_time_stamp("print_stack_locals");
  for (const QString& entry : limited_call_stack(caller, limit)) {
    if (to_log)
      log_error(entry);
    else
      emit_message(entry);
  }
}

void print_caller_frames(std::optional<int> limit, bool, bool, std::source_location caller) {
  if (app_state().quiet_mode) return;
  for (const QString& entry : limited_call_stack(caller, limit)) emit_message(entry);
}

void print_stack_locals(std::optional<int> limit, std::source_location caller) {
  if (app_state().quiet_mode) return;
  for (const QString& entry : limited_call_stack(caller, limit)) silent_print(entry);
}
