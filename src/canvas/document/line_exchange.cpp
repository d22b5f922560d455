#include "canvas/document/line_exchange.h"

#include "base/line_diff.h"
#include "base/python_text.h"
#include "base/text_difference.h"
#include "canvas/document/canvas_document.h"

namespace {

// By which a line is known again after a formatter has been there, and a function by its name.
QStringList without_style(QStringList lines) {
  for (QString& line : lines) {
    if (begins_like_header(line))
      line.truncate(std::ranges::find_first_of(line, QStringView(u"([:")) - line.begin());
    line.removeIf([](QChar c) { return c.isSpace(); });
    line.replace('\'', '"');
  }
  return lines;
}

// Notes how lines get to the new texts, which begin at a place of the new file.
void add_exchange(LinesState& change, const QList<LinePtr>& lines, const QStringList& sources,
                  int place) {
  QStringList old_sources;
  for (const LinePtr& line : lines) old_sources += line->source();
  const LineMatcher matcher(without_style(old_sources), without_style(sources));
  int at = 0;
  int old_at = 0;
  for (const EqualRun& run : matcher.runs()) {
    for (; at < run.second && old_at < run.first; ++at, ++old_at)
      change.replace_content_of_lines += {lines[old_at], sources[at]};
    change.del_items += lines.sliced(old_at, run.first - old_at);
    for (; at < run.second; ++at)
      change.add_items += {std::make_shared<CodeLine>(sources[at]), place + at + 1};
    for (old_at = run.first; old_at < run.first + run.size; ++at, ++old_at)
      if (old_sources[old_at] != sources[at])
        change.replace_content_of_lines += {lines[old_at], sources[at]};
  }
}

}  // namespace

void exchange_lines(CanvasDocument& document, const QList<LineExchange>& exchanges) {
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  LinesState change;
  qsizetype grown = 0;
  for (const LineExchange& exchange : exchanges) {
    add_exchange(change, lines.sliced(exchange.first, exchange.end - exchange.first),
                 exchange.lines, int(exchange.first + grown));
    grown += exchange.lines.size() - (exchange.end - exchange.first);
  }
  document.take_lines(change.del_items);
  put_back(document, change.add_items);
  set_contents(document, change.replace_content_of_lines);
}

void take_text(CanvasDocument& document, const QString& text) {
  QStringList old_sources;
  for (const LinePtr& line : document.item_line_list_as_codelineno()) old_sources += line->source();
  const QStringList sources = file_lines(python_source(text), LineEnds::Drop);
  const auto [same, old_end, end] = difference_of_sequences(old_sources, sources);
  exchange_lines(document, {{int(same), int(old_end), sources.sliced(same, end - same)}});
  document.take_line_ends(text);
}
