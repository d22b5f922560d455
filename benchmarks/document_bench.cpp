#include <QSaveFile>
#include <QTemporaryDir>
#include <QTextDocument>

#include "bench.h"
#include "canvas/document/canvas_document.h"
#include "canvas/document/py_file_store.h"
#include "python_source.h"

namespace {

// 10,000 lines that differ from the last ones.
QString changed_source() {
  static int change = 0;
  static const QString lines =
      QString("        total = sum(wave.at(hours) for wave in self.waves)\n").repeated(9'999);
  return QString("change = %1\n").arg(++change) + lines;
}

const QString& folder() {
  static const QTemporaryDir folder;
  static const QString path = folder.path();
  return path;
}

void write_through_store() {
  static PyFileStore store(folder() + "/store.py", folder() + "/backup/store.py");
  if (!store.save_python_file_for_canvas_scene(changed_source())) qFatal("The store failed.");
}

void write_plainly() {
  QSaveFile file(folder() + "/plain.py");
  file.open(QIODevice::WriteOnly);
  file.write(changed_source().toUtf8());
  if (!file.commit()) qFatal("QSaveFile failed.");
}

const QString& source() {
  static const QString text = python_source(10'000);
  return text;
}

const AddBenchmark loading({.name = "document/load",
                            .work = [] { use(CanvasDocument(source())); },
                            .reference_name = "QTextDocument::setPlainText",
                            .reference =
                                [] {
                                  QTextDocument document;
                                  document.setPlainText(source());
                                },
                            .at_most = 0.5});

template <int line_count>
CanvasDocument& document() {
  static CanvasDocument document(python_source(line_count));
  return document;
}

void type_letter() {
  static bool other = false;
  const LinePtr line = document<10'000>().get_item_line_by_lineno_in_pyfile(5'000);
  document<10'000>().set_text(line, (other = !other) ? "total = 1" : "total = 2");
  use(document<10'000>().settle());
}

// Enter and the Backspace that takes it back.
template <int line_count>
void insert_and_take_line() {
  CanvasDocument& edited = document<line_count>();
  const LinePtr line = std::make_shared<CodeLine>("        pass");
  edited.insert_line(5'000, line);
  use(edited.settle());
  use(edited.take_edit());
  edited.take_line(line);
  use(edited.settle());
  use(edited.take_edit());
}

const AddBenchmark typing({.name = "document/type", .work = type_letter, .at_most_ms = 0.2});
const AddBenchmark entering({.name = "document/enter, backspace",
                             .work = insert_and_take_line<100'000>,
                             .reference_name = "that in 10,000 lines",
                             .reference = insert_and_take_line<10'000>,
                             .at_most_ms = 0.4});

const AddBenchmark writing({.name = "document/write",
                            .work = write_through_store,
                            .reference_name = "QSaveFile",
                            .reference = write_plainly,
                            .at_most = 3});

}  // namespace
