#include "app/application.h"

#ifdef Q_OS_LINUX
#include <malloc.h>
#endif

#include <QMessageBox>
#include <QMetaEnum>

#include "app/cursor_rest.h"
#include "app/end_signals.h"
#include "app/resource_folder.h"
#include "app/startup.h"
#include "base/error_log.h"
#include "base/toolkit_messages.h"
#include "shell/look/theme.h"
#include "shell/main_window.h"

bool Application::notify(QObject* receiver, QEvent* event) {
  const char* class_name = receiver->metaObject()->className();  // the handler may delete it
  try {
    return QApplication::notify(receiver, event);
  } catch (...) {
    const char* event_name = QMetaEnum::fromType<QEvent::Type>().valueToKey(event->type());
    log_unhandled_exception(std::current_exception(),
                            QString("in %1, event %2").arg(class_name, event_name));
    return false;
  }
}

int run_application(int argc, char** argv, QString up_res_path) {
#ifdef M_ARENA_MAX
  mallopt(M_ARENA_MAX, 1);  // else each thread that reads or writes files keeps memory of its own
#endif
  install_toolkit_message_handler();
  QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);  // GTK's replaces files unasked
  // Under Wayland no text could stand over other programs, and no floating pane could come back.
  const bool prefers_x =
      qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY");
  if (prefers_x) qputenv("QT_QPA_PLATFORM", "xcb;wayland");
  Application application(argc, argv);
  if (prefers_x) qunsetenv("QT_QPA_PLATFORM");  // the user's programs decide for themselves
  apply_theme(application);
  const CursorRest cursor_rest;

  const Result<QString> resource_folder = ensure_resource_folder();
  if (!resource_folder) {
    const auto& [english, chinese] = resource_folder.error();  // no setting tells the language yet
    QMessageBox::critical(nullptr, "AI Assistant", english + "\n\n" + chinese);
    return 1;
  }
  startup_prepare(*resource_folder);
  if (up_res_path.isEmpty()) up_res_path = *resource_folder;

  // The toolkit has taken its own options out of the arguments.
  MainWindow window(up_res_path, application.arguments().value(1));
  // Not quit(), which gives up when another window refuses to close.
  QObject::connect(&window, &MainWindow::closed, &application, [] { QCoreApplication::exit(); });
  follow_end_signals(&window, [&window] { window.close_unasked(); });
  window.set_size_800();
  return application.exec();
}
