#include <QProcess>

#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "bench.h"
#include "python_files.h"

namespace {

constexpr const char* python = "/usr/bin/python3";

// About 10,000 lines that people wrote.
const QByteArray& source() {
  static const QByteArray text =
      *read_file(python_library() + "/_pydecimal.py") + *read_file(python_library() + "/turtle.py");
  return text;
}

// Python alone: a process that has the text already, parses it at each byte and answers with one.
class PlainPython {
 public:
  PlainPython() {
    process_.start(python, {"-I", "-c",
                            "import ast, sys\n"
                            "text = sys.stdin.buffer.read(int(sys.argv[1])).decode()\n"
                            "while sys.stdin.buffer.read(1):\n"
                            "    ast.parse(text)\n"
                            "    sys.stdout.buffer.write(b'.')\n"
                            "    sys.stdout.buffer.flush()\n",
                            QString::number(source().size())});
    process_.write(source());
  }
  ~PlainPython() {
    process_.closeWriteChannel();
    process_.waitForFinished();
  }

  void parse() {
    process_.write(".");
    if (!process_.waitForReadyRead() || process_.readAll() != ".") qFatal("Python does not parse.");
  }

 private:
  QProcess process_;
};

void parse_here() {
  static const QString text = [] {
    set_python_interpreter(python);
    return QString::fromUtf8(source());
  }();
  const Result<ParsedSource> parsed = parse_python(text);
  if (!parsed || !parsed->module) qFatal("The source was not parsed.");
}

const AddBenchmark parse({.name = "analysis/parse",
                          .work = parse_here,
                          .reference_name = "ast.parse in Python",
                          .reference =
                              [] {
                                static PlainPython plain;
                                plain.parse();
                              },
                          .at_most = 3});

}  // namespace
