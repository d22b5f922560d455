#include "base/error_log.h"

#include <cxxabi.h>

#include <QDateTime>
#include <QFile>
#include <cstdio>
#include <memory>

#include "base/app_state.h"

namespace {

struct ExceptionText {
  QString type;
  QString text;
};

QString readable_type(const char* name) {
  int status = 0;
  const std::unique_ptr<char, decltype(&std::free)> readable(
      abi::__cxa_demangle(name, nullptr, nullptr, &status), &std::free);
  return QString::fromUtf8(status == 0 ? readable.get() : name);
}

ExceptionText describe(const std::exception_ptr& error) {
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& exception) {
    return {readable_type(typeid(exception).name()), QString::fromUtf8(exception.what())};
  } catch (...) {
    return {readable_type(abi::__cxa_current_exception_type()->name()), {}};
  }
}

}  // namespace

void log_error(const QString& message) {
  const QString time = QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss,zzz");
  const QByteArray record = QString("%1 - ERROR - %2\n").arg(time, message).toUtf8();
  QFile file(app_state().error_log_file);
  // One unbuffered write in append mode: records of several threads don't mix.
  if (!file.fileName().isEmpty() && file.open(QIODevice::Append | QIODevice::Unbuffered) &&
      file.write(record) == record.size())
    return;
  std::fwrite(record.constData(), 1, record.size(), stderr);
}

void log_unhandled_exception(const std::exception_ptr& error, const QString& place) {
  const auto [type, text] = describe(error);
  log_error(QString("An unhandled error occurred: %1: %2\n  %3").arg(type, text, place));
}

Error unexpected_error() {
  return {ui_text("An unexpected error occurred; the error log has it.",
                  "发生意外错误，详见错误日志。")};
}
