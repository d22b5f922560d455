#include <QElapsedTimer>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/search/scene_compare.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"

namespace {

constexpr int line_count = 10'000;

// A line comes at 100 places, and at half of them another one goes.
QString with_changes(const QString& text) {
  QStringList lines = text.split('\n');
  for (int i = 99; i >= 0; --i) {
    const int place = i * line_count / 100 + 7;
    lines.insert(place, QString("added = %1").arg(i));
    if (i % 2) lines.removeAt(place + 1);
  }
  return lines.join('\n');
}

QString numbered_lines(const QString& line) {
  QString text;
  for (int i = 0; i < line_count; ++i) text += line.arg(i);
  return text;
}

struct Texts {
  QString old_text;
  QString new_text;
};

AddBenchmark comparison(const char* name, Texts (*make_texts)(), double compare_at_most,
                        double accept_at_most) {
  return AddBenchmark(name, [=] {
    const auto [old_text, new_text] = make_texts();
    CanvasWidget& canvas = *open_canvas(old_text).release();
    SceneCompare& compare = canvas.canvas_scene()->compare();
    PaintWatch watch(canvas.canvas_view()->viewport());
    const auto tell_ms_until_painted = [&watch](double at_most, const auto& step) {
      QElapsedTimer timer;
      timer.start();
      step();
      watch.wait();
      const double time = double(timer.nsecsElapsed()) * 1e-6;
      std::printf(" %9.3f ms", time);
      return keeps(time, at_most);
    };
    std::printf("%-28s", name);
    bool good = tell_ms_until_painted(compare_at_most,
                                      [&] { compare.compare_clipboard_contents(new_text); });
    std::printf(" for %d differences,", int(compare.diff_lines().size()));
    good &= tell_ms_until_painted(accept_at_most, [&] { compare.accept_diff_info_all(); });
    std::puts(" to accept them");
    if (compare.compare_clipboard_contents(new_text)) qFatal("%s was not taken over", name);
    return good;
  });
}

const AddBenchmark usual = comparison(
    "compare/100 places",
    [] {
      const QString text = python_source(line_count);
      return Texts{text, with_changes(text)};
    },
    50, 200);
const AddBenchmark nothing_in_common = comparison(
    "compare/another file",
    [] {
      return Texts{numbered_lines("a = %1\n"), numbered_lines("b = %1\n")};
    },
    200, 500);
const AddBenchmark equal_lines = comparison(
    "compare/equal lines",
    [] {
      const QString text = QString("a = 1\n").repeated(line_count);
      return Texts{text, with_changes(text)};
    },
    200, 500);

}  // namespace
