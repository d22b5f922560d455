#include "python_files.h"

#include <QDirIterator>
#include <QFileInfo>

namespace {

// One of about 60, and those that are there to be difficult.
bool in_sample(const QString& path, qsizetype index) {
  static const QStringList always = {"typing.py",
                                     "test_tokenize.py",
                                     "test_fstring.py",
                                     "test_grammar.py",
                                     "test_unicode_identifiers.py",
                                     "bad_coding.py",
                                     "test_syntax.py"};
  return index % 60 == 0 || always.contains(path.section('/', -1));
}

}  // namespace

QString python_library() {
  return "/usr/lib/" + QFileInfo(QFileInfo("/usr/bin/python3").canonicalFilePath()).fileName();
}

QStringList python_files() {
  QStringList all;
  for (QDirIterator it(python_library(), {"*.py"}, QDir::Files, QDirIterator::Subdirectories);
       it.hasNext();)
    all += it.next();
  all.sort();

  const QString part = qEnvironmentVariable("DROMBLE_PYTHON_FILES");
  const qsizetype number = part.section('/', 0, 0).toInt();
  const qsizetype parts = part.section('/', 1, 1).toInt();
  QStringList chosen;
  for (qsizetype i = 0; i < all.size(); ++i) {
    if (part.isEmpty() ? in_sample(all[i], i) : parts == 0 || i % parts == number - 1)
      chosen += all[i];
  }
  return chosen;
}

QList<FileVariant> variants(const QByteArray& content) {
  QByteArray lines = content;
  lines.replace("\r\n", "\n");
  QByteArray mixed;
  const QList<QByteArray> split = lines.split('\n');
  for (qsizetype i = 0; i < split.size(); ++i) {
    static constexpr std::array ends = {"\n", "\r\n", "\r"};
    mixed += split[i];
    if (i + 1 < split.size()) mixed += ends[i % ends.size()];
  }
  QByteArray tabs;
  for (const QByteArray& line : split) {
    qsizetype blanks = 0;
    while (blanks < line.size() && line[blanks] == ' ') ++blanks;
    tabs += QByteArray(blanks / 4, '\t') + line.sliced(blanks / 4 * 4) + '\n';
  }
  tabs.chop(1);
  QByteArray unended = lines;
  while (unended.endsWith('\n')) unended.chop(1);
  return {{"as it is", content},
          {"CR LF", QByteArray(lines).replace("\n", "\r\n")},
          {"mixed line ends", mixed},
          {"tabs", tabs},
          {"no last line end", unended}};
}
