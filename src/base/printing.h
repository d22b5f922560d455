#pragma once

#include <QString>
#include <QStringList>
#include <cstdio>
#include <optional>
#include <source_location>

#include "base/python_text.h"

// How a value looks when it is printed.
inline QString printed_form(const QString& text) { return text; }
inline QString printed_form(const char* text) { return QString::fromUtf8(text); }
inline QString printed_form(bool value) { return value ? "True" : "False"; }
template <typename Number>
requires std::is_arithmetic_v<Number> QString printed_form(Number value) {
  if constexpr (std::is_floating_point_v<Number>)
    return float_text(value);
  else
    return QString::number(value);
}

struct PrintSettings {
  QString separator = " ";
  QString end = "\n";
  FILE* stream = stdout;
  bool flush = false;
};

void print_line(const QStringList& values, const PrintSettings& settings = {});

// Writes the values to the standard output, separated by blanks and followed by a line feed.
template <typename... Values>
void emit_message(const Values&... values) {
  print_line({printed_form(values)...});
}

template <typename... Values>
void emit_message(const PrintSettings& settings, const Values&... values) {
  print_line({printed_form(values)...}, settings);
}

template <typename... Values>
void emit_message_2(const Values&... values) {
  emit_message(values...);
}

template <typename... Values>
void emit_message_3(const Values&... values) {
  emit_message(values...);
}

// Takes the details of a trace that nobody reads at present.
template <typename... Values>
void silent_print(const Values&...) {}

void print_time_stamp(const QString& text = {});
// The current time in seconds since 1970; the arguments only mark the place in the code.
double time_checkpoint(double start_time1, const QString& text, int index);

// Puts the enclosing function on the call stack that the functions below print. C++ keeps no names
// of the callers, so a function that wants to be seen there says so:
//   const CallFrame frame;
class CallFrame {
 public:
  explicit CallFrame(std::source_location place = std::source_location::current());
  ~CallFrame();
  CallFrame(const CallFrame&) = delete;
  CallFrame& operator=(const CallFrame&) = delete;
};

// One text for each active call, innermost first, beginning with `caller`.
QStringList call_stack(const std::source_location& caller);

// These print the call stack, the first `limit` entries of it or all. Quiet mode silences them,
// but not log_error_with_stack() with `always`. `to_log` writes to the error log instead.
void log_error_with_stack(std::optional<int> limit = {}, bool to_log = false, bool always = false,
                          std::source_location caller = std::source_location::current());
void print_caller_frames(std::optional<int> limit = {}, bool to_log = false, bool always = false,
                         std::source_location caller = std::source_location::current());
void print_stack_locals(std::optional<int> limit = {},
                        std::source_location caller = std::source_location::current());
