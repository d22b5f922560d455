#include <QJsonDocument>

#include "base/python_literal.h"
#include "base/python_text.h"
#include "bench.h"

namespace {

const QString& source() {
  static const QString text =
      QString("        total = sum(wave.at(hours) for wave in self.waves)\n").repeated(10'000);
  return text;
}

const QString& word_list() {
  static const QString text =
      "[" + QString("[\"level\", 12, 0.5, [\"tide\", -3]], ").repeated(10'000) + "[]]";
  return text;
}

const AddBenchmark lines({.name = "base/lines",
                          .work = [] { use(split_lines(source())); },
                          .reference_name = "QString::split",
                          .reference = [] { use(source().split('\n')); }});

const AddBenchmark literal({.name = "base/literal",
                            .work = [] { use(parse_python_literal(word_list())); },
                            .reference_name = "QJsonDocument::fromJson",
                            .reference =
                                [] { use(QJsonDocument::fromJson(word_list().toUtf8())); }});

}  // namespace
