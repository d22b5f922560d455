#include "test_registry.h"

#if defined(DROMBLE_APP_TEST)
#include "app/application.h"
using TestApplication = Application;
#elif defined(QT_WIDGETS_LIB)
#include <QApplication>
using TestApplication = QApplication;
#else
#include <QCoreApplication>
using TestApplication = QCoreApplication;
#endif

namespace {

using Tests = std::map<QString, std::function<std::unique_ptr<QObject>()>>;

Tests& tests() {
  static Tests all;
  return all;
}

}  // namespace

void add_test(const QString& name, std::function<std::unique_ptr<QObject>()> make) {
  tests().emplace(name, std::move(make));
}

// Runs the test that the first argument names, or all of them; further arguments are Qt Test's.
int main(int argc, char** argv) {
  // Whatever a test writes into its user's folders goes away with this one.
  const QTemporaryDir home;
  if (!home.isValid()) qFatal("There is no room for temporary files.");
  qputenv("HOME", home.path().toUtf8());
  qputenv("XDG_RUNTIME_DIR", home.path().toUtf8());
  for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
    qunsetenv(name);
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");

  const TestApplication application(argc, argv);
  QStringList arguments = application.arguments();
  const QString chosen = arguments.value(1);
  const bool one = tests().contains(chosen);
  if (one) arguments.removeAt(1);
  if (!one && !chosen.isEmpty() && !chosen.startsWith('-')) {
    qCritical("There is no test %s.", qPrintable(chosen));
    return 1;
  }
  int failures = 0;
  for (const auto& [name, make] : tests())
    if (!one || name == chosen) failures += QTest::qExec(make().get(), arguments);
  return failures ? 1 : 0;
}
