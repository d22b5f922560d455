#include "base/toolkit_messages.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdlib>

#include "base/app_state.h"
#include "base/printing.h"

namespace {

QString type_name(QtMsgType type) {
  switch (type) {
    case QtDebugMsg:
      return "QtDebugMsg";
    case QtInfoMsg:
      return "QtInfoMsg";
    case QtWarningMsg:
      return "QtWarningMsg";
    case QtCriticalMsg:
      return "QtCriticalMsg";
    case QtFatalMsg:
      return "QtFatalMsg";
  }
  return QString::number(type);
}

void print_message(QtMsgType type, const QString& message) {
  // After a fatal message the toolkit aborts, and what is still in the buffer is lost.
  emit_message(PrintSettings{.flush = true}, type_name(type) + ": " + message);
}

}  // namespace

void toolkit_message_handler(QtMsgType mode, const QMessageLogContext&, const QString& message) {
  if (mode == QtWarningMsg && message.contains("Mismatch between Cocoa")) return;
  if (mode != QtWarningMsg || !message.contains("QTextCursor::setPosition"))
    return print_message(mode, message);
  emit_message("捕获到警告: " + message);
  QStringList stack = call_stack(std::source_location::current());
  std::reverse(stack.begin(), stack.end());
  print_line(stack, {.separator = "", .end = "", .stream = stderr});
}

void quiet_toolkit_message_handler(QtMsgType mode, const QMessageLogContext&,
                                   const QString& message) {
  const auto holds = [&message](const char* text) { return message.contains(text); };
  if (mode == QtWarningMsg &&
      (holds("Mismatch between Cocoa") || holds("which already has a layout") ||
       holds("TSMSendMessageToUIServer: CFMessagePortSendRequest FAILED(-1)")))
    return;
  print_message(mode, message);
}

void install_toolkit_message_handler() {
  qInstallMessageHandler(app_state().quiet_mode ? quiet_toolkit_message_handler
                                                : toolkit_message_handler);
}

void quit_application() {
  QCoreApplication::quit();
  std::exit(0);
}
