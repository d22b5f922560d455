#pragma once

#include <QTemporaryDir>

// While it lives, the program's environment has another value.
class ChangedVariable {
 public:
  ChangedVariable(const char* name, const QByteArray& value) : name_(name), old_(qgetenv(name)) {
    qputenv(name, value);
  }
  ~ChangedVariable() { old_.isNull() ? qunsetenv(name_) : qputenv(name_, old_); }

 private:
  const char* name_;
  const QByteArray old_;
};

// A new home for the user. So no test has to delete what earlier ones have left there.
class EmptyHome {
  const QTemporaryDir folder_;
  const ChangedVariable variable_{"HOME", folder_.path().toUtf8()};
};
