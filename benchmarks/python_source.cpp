#include "python_source.h"

#include <QStringList>

#include "base/files.h"
#include "python_files.h"

QString python_source(int line_count) {
  static const QStringList lines = [] {
    QStringList all;
    for (const char* file : {"typing.py", "turtle.py", "subprocess.py", "zipfile.py"})
      all += read_text(python_library() + '/' + file)->split('\n');
    return all;
  }();
  QStringList source;
  while (source.size() < line_count) source += lines;
  return source.first(line_count).join('\n');
}
