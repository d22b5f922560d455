#include "canvas/search/import_search.h"

#include <QTemporaryDir>
#include <map>

#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "canvas/document/canvas_document.h"
#include "test_registry.h"

namespace {

const DefinedName size_variable = {"size", DefinedName::Kind::Var, {}};
const DefinedName size_of_self = {"size", DefinedName::Kind::Attr, {"self"}};

// As "file:line file:line".
template <typename Lines>
QString places_of(const Lines& lines) {
  QStringList places;
  for (const DefiningLine& line : lines) {
    places += QString("%1:%2").arg(line.pyfile_path).arg(line.line->codelineno_with_comment());
  }
  return places.join(' ');
}
QString place_of(const std::optional<DefiningLine>& line) {
  return line ? places_of(QList{*line}) : QString();
}

}  // namespace

class ImportSearchTest : public QObject {
  Q_OBJECT
 private slots:
  void a_name_is_found_where_the_project_defines_it() {
    const std::map<QString, QString> sources = {
        {"tools.py",
         "from main import *\ndef build():\n  x = 1\ndef go(self): pass\nsize = 1\nclass Tool: a = "
         "1\n"},
        {"pkg/__init__.py", "from .deep import *\n"},
        {"pkg/deep.py", "depth = 1\nfrom ..tools import *\n"},
        {"closed.py", "build = 1\n"},
        {"strange.py", "build = 1\n"},
        {"main.py", ""},
    };
    QTemporaryDir folder;
    const QString root = folder.path() + '/';
    QVERIFY(QDir(root).mkdir("pkg"));
    std::map<QString, CanvasDocument> documents;
    QStringList messages;
    ProjectCanvases project;
    project.folder_path = folder.path();
    project.document_of = [&](const QString& path) {
      const auto document = documents.find(path);
      return document == documents.end() ? nullptr : &document->second;
    };
    project.message_box = [&](const UiText& text) { messages += text.english; };
    for (const auto& [name, source] : sources) {
      QVERIFY(write_file(root + name, source.toUtf8()));
      if (name != "strange.py") project.pyfile_list_inside += root + name;
      if (name != "closed.py") documents.try_emplace(root + name, source);
    }

    struct Row {
      const char* source;  // of main.py
      SearchAim aim;
      const char* place;
      const char* message = "";
    };
    const Row rows[] = {
        {"from tools import *", for_name("build"), "tools.py:2"},
        {"from tools import *", for_name("size"), "tools.py:5"},
        {"from tools import *", for_name("Tool"), "tools.py:6"},
        {"from tools import *", for_name("x"), ""},
        {"from tools import *", for_name("go"), ""},
        {"from tools import *", for_def("size"), ""},
        {"from tools import *", for_def("build"), "tools.py:2"},
        {"from tools import *\nbuild = 0\n", for_name("build"), "main.py:2"},
        {"from tools import *\nbuild = 0\n", for_def("build"), "tools.py:2"},
        {"build = 0\nfrom tools import *\n", for_name("build"), "tools.py:2"},
        {"def build(): pass\ndef build(b): pass\n", for_name("build"), "main.py:2"},
        {"from tools import build, x as y", for_name("build"), "main.py:1"},
        {"from tools import build, x as y", for_name("y"), "main.py:1"},
        {"from tools import *; import os as build", for_name("build"), "main.py:1"},
        {"import os as build; from tools import *", for_name("build"), "tools.py:2"},
        {"from pkg import *", for_name("depth"), "pkg/deep.py:1"},
        {"from pkg import *", for_name("build"), "tools.py:2"},
        // An import beside other names comes last.
        {"y = 1; from tools import *", for_name("build"), "tools.py:2"},
        {"build = 1\ny = 1; from tools import *", for_name("build"), "main.py:1"},
        {"from tools import *", for_content(size_variable), "tools.py:5"},
        {"size = 1; self.size = 2\nclass size: pass\n", for_content(size_of_self), "main.py:1"},
        {"size = 1\n", for_content(size_of_self), ""},
        // Neither open, nor of the project, nor with a source, nor there.
        {"from closed import *\nfrom strange import *", for_name("build"), ""},
        {"from math import *\nfrom os import *", for_name("path"), ""},
        {"build = 1\nfrom no.pe import *\nfrom no.pe import *", for_name("build"), "main.py:1",
         "not find_module:no.pe"},
        {"from .nope import *", for_name("build"), "", "not find_module:.nope"},
    };
    set_python_interpreter("/usr/bin/python3");
    for (const auto& [source, aim, place, message] : rows) {
      CanvasDocument& main = documents.at(root + "main.py");
      main.create_canvas_scene_content_from_py(source);
      messages.clear();
      const auto found = ImportSearch(aim, project).search_canvas({root + "main.py", &main});
      const QString what = QString("%1: %2 -> ").arg(source, aim.name);
      QCOMPARE(what + place_of(found).remove(root), what + place);
      QCOMPARE(what + messages.join(", "), what + message);
    }
  }

  void lines_of_a_class_are_searched_by_themselves() {
    const CanvasDocument document(
        "class A:\n"
        "  self.size = 0\n"
        "  def __init__(self):\n"
        "    self.size = 1; self.size = 2\n"
        "    size = 3\n"
        "    self.size = 4\n"
        "  def size(self): self.size = 5\n"
        "  def size(): pass\n"
        "  def size(self, b): pass\n"
        "  size = 6\n");
    const FileCanvas canvas = {"a", &document};
    const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
    QCOMPARE(places_of(collect_method_lines(lines, "size", canvas)), "a:7 a:9");
    QCOMPARE(places_of(collect_content_lines(lines, size_of_self, canvas)), "a:2 a:4 a:4 a:6");
    QCOMPARE(place_of(find_first_content_line(lines, size_variable, canvas)), "a:5");
    QCOMPARE(place_of(find_first_content_line(lines, {"b", {}, {}}, canvas)), "");

    const House& house = *lines.first()->house();
    QCOMPARE(place_of(find_content_in_class(size_of_self, house, canvas)), "a:6");
    QCOMPARE(place_of(find_content_in_class(size_variable, house, canvas)), "a:5");
    const CanvasDocument plain("class A:\n  size = 1\n  size = 2\n  b = 3\n");
    const House& plain_house = *plain.item_line_list_as_codelineno().first()->house();
    QCOMPARE(place_of(find_content_in_class(size_variable, plain_house, {"b", &plain})), "b:3");
  }
};

const AddTest<ImportSearchTest> add("import_search_test");
#include "import_search_test.moc"
