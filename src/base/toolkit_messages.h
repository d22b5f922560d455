#pragma once

#include <QString>
#include <QtGlobal>

// Receives the toolkit's own messages: prints them, with the call stack for a text cursor that was
// put outside its text.
void toolkit_message_handler(QtMsgType mode, const QMessageLogContext& context,
                             const QString& message);
// The same for quiet mode: drops three harmless warnings, prints the rest.
void quiet_toolkit_message_handler(QtMsgType mode, const QMessageLogContext& context,
                                   const QString& message);

// Hands the toolkit's messages to one of the two, as quiet mode says.
void install_toolkit_message_handler();

[[noreturn]] void quit_application();
