#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include "analysis/definitions/find_definition.h"
#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "bench.h"

namespace {

constexpr const char* python = "/usr/bin/python3";
constexpr int area_count = 20;
constexpr int files_in_area = 25;  // the first of them is __init__.py
constexpr int file_count = area_count * files_in_area;

constexpr const char* imports = R"("""Records of one kind, and what is done with them."""
import os
from collections import OrderedDict

from area%1 import Record%2
from area%3.part%4 import %5
from .part%6 import Record%7

)";

constexpr const char* record_class = R"(
class Record%1:
    """Something with a name that holds other things."""

    limit = 20

    def __init__(self, name, items=()):
        self.name = name
        self.items = list(items)
        self.known = OrderedDict()

    def add(self, item, count=1):
        """Adds an item so many times, as long as there is room."""
        for number in range(count):
            if len(self.items) >= self.limit:
                raise ValueError(f"{self.name} is full")
            self.items.append((number, item))
        return self

    def load(self, folder):
        path = os.path.join(folder, self.name)
        with open(path) as file:
            for line in file:
                key, _, value = line.partition("=")
                self.known[key.strip()] = value.strip()
        return len(self.known)

    def largest(self):
        found = None
        for number, item in self.items:
            if found is None or number > found:
                found = number
        return found

)";

constexpr const char* functions = R"(
def make_record%1(name):
    return Record%1(name)


def report%1(name):
    near = Record%2(name)
    near.load(name)
    made = make_record%3(near)
    return Record%4(made)
)";

QString file_name(int number) {
  const int part = number % files_in_area;
  return QString("area%1/%2.py")
      .arg(number / files_in_area)
      .arg(part ? QString("part%1").arg(part) : "__init__");
}

// Some 300 lines, which use classes and functions of three other files: one beside it, one that its
// package hands on, and one that every other area imports with a star.
QString file_text(int number) {
  const int area = number / files_in_area;
  const int part = number % files_in_area;
  if (part == 0) return QString("from .part1 import Record%1\n").arg(number + 1);
  const int near = part + 1 < files_in_area ? number + 1 : number - part + 1;
  const int next_area = (area + 1) % area_count;
  const int handed_on = next_area * files_in_area + 1;
  const int far = (number + 3 * files_in_area) % file_count;
  QString text = QString(imports)
                     .arg(next_area)
                     .arg(handed_on)
                     .arg(far / files_in_area)
                     .arg(part)
                     .arg(area % 2 ? QString("make_record%1").arg(far) : "*")
                     .arg(near % files_in_area)
                     .arg(near);
  for (const char* kind : {"", "Group", "List", "Table", "Page", "Book", "Shelf"})
    text += QString(record_class).arg(QString::number(number) + kind);
  return text + QString(functions).arg(number).arg(near).arg(far).arg(handed_on);
}

// A folder with 500 files that import from each other.
class Project {
 public:
  Project() {
    for (int area = 0; area < area_count; ++area) QDir(path()).mkpath(QString("area%1").arg(area));
    for (int number = 0; number < file_count; ++number)
      if (!write_file(path() + '/' + file_name(number), file_text(number).toUtf8()))
        qFatal("The project cannot be written.");
  }

  // Under a new name nobody has seen its files.
  void move() {
    const QString before = path();
    ++moves_;
    if (!QDir().rename(before, path())) qFatal("The project cannot be moved.");
  }

  // The names that the last function of a file takes from others.
  QList<PointedName> used_names(int number) const {
    const QString text = file_text(number);
    const QStringList lines = text.split('\n');
    QList<PointedName> names;
    for (const auto& [line, word] :
         {std::pair(5, "Record"), {4, "load"}, {3, "make"}, {2, "Record"}})
      names += {.file_path = path() + '/' + file_name(number),
                .text = text,
                .line_no = int(lines.size()) - line + 1,
                .column = lines[lines.size() - line].indexOf(word) + 1,
                .folder_path = path()};
    return names;
  }

 private:
  QString path() const { return folder_.filePath(QString("project%1").arg(moves_)); }

  QTemporaryDir folder_;
  int moves_ = 0;
};

// A process that has imported jedi and tells where names are defined. It keeps what it has parsed.
class Jedi {
 public:
  Jedi() {
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process_.start(python, {"-I", "-c", R"(
import functools, sys
import jedi
from jedi.api.environment import InterpreterEnvironment

jedi.settings.cache_directory = sys.argv[1]
environment = InterpreterEnvironment()
project_in = functools.cache(jedi.Project)
for request in sys.stdin:
    folder, path, line, column = request.rstrip().split("\t")
    script = jedi.Script(path=path, project=project_in(folder), environment=environment)
    found = script.goto(int(line), int(column), follow_imports=True)
    print(*(f"{place.module_path}:{place.line}" for place in found), flush=True)
)",
                            cache_.path()});
  }
  ~Jedi() {
    process_.closeWriteChannel();
    process_.waitForFinished();
  }

  QString find(const PointedName& name) {
    const QStringList request = {name.folder_path, name.file_path, QString::number(name.line_no),
                                 QString::number(name.column)};
    process_.write(request.join('\t').toUtf8() + '\n');
    while (!process_.canReadLine())
      if (!process_.waitForReadyRead()) qFatal("jedi does not answer.");
    return QString::fromUtf8(process_.readLine()).trimmed();
  }

 private:
  QTemporaryDir cache_;
  QProcess process_;
};

QString find_here(const PointedName& name) {
  const DefinitionResult found = find_pointed_definition(name);
  if (!found || !*found) qFatal("No definition was found.");
  return QString("%1:%2").arg((*found)->file_path).arg((*found)->line);
}

// The same questions for both, which have to agree.
struct Questions {
  Questions() { set_python_interpreter(python); }

  Project project;
  Jedi jedi;
  QList<PointedName> names;
  QStringList answers;

  void answer_here() {
    answers.clear();
    for (const PointedName& name : names) answers += find_here(name);
  }
  void ask_jedi() {
    for (qsizetype i = 0; i < names.size(); ++i)
      if (const QString answer = jedi.find(names[i]); answer != answers[i])
        qFatal("%s is not %s.", qPrintable(answers[i]), qPrintable(answer));
  }
};

Questions& first_question() {
  static Questions questions;
  return questions;
}

Questions& following_questions() {
  static Questions questions;
  if (questions.names.isEmpty())
    for (int number = 1; number < file_count; number += 52)
      questions.names += questions.project.used_names(number);
  return questions;
}

const AddBenchmark first({.name = "definition/first",
                          .work =
                              [] {
                                Questions& questions = first_question();
                                questions.project.move();
                                // A function that comes by a star import.
                                questions.names = {questions.project.used_names(1)[2]};
                                questions.answer_here();
                              },
                          .reference_name = "jedi",
                          .reference = [] { first_question().ask_jedi(); },
                          .at_most = 0.5});

const AddBenchmark following({.name = "definition/following",
                              .work = [] { following_questions().answer_here(); },
                              .reference_name = "jedi",
                              .reference = [] { following_questions().ask_jedi(); },
                              .at_most = 0.1});

}  // namespace
