#pragma once

#include <QByteArray>
#include <QStringList>

// The folder of Debian's standard library, such as /usr/lib/python3.11.
QString python_library();

// Python files that nobody here wrote, from that library and its tests: a few dozen
// for every run of the tests, all of them when DROMBLE_PYTHON_FILES is set. "2/8" stands for the
// second eighth, so that eight processes can share the work.
QStringList python_files();

// The same file as other people's editors would write it.
struct FileVariant {
  const char* name;
  QByteArray content;
};
// As it is, with CR LF, with mixed line ends, with tabs, and without its last line end.
QList<FileVariant> variants(const QByteArray& content);
