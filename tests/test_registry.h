#pragma once

#include <QObject>
#include <QString>
#include <QtTest>
#include <functional>

// Adds a test class to its folder's test program, under the name of its file:
//   const AddTest<PythonTextTest> add("python_text_test");
void add_test(const QString& name, std::function<std::unique_ptr<QObject>()> make);

template <typename Test>
struct AddTest {
  explicit AddTest(const char* name) {
    add_test(name, [] { return std::make_unique<Test>(); });
  }
};
