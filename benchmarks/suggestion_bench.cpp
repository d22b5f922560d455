#include <QScrollBar>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/line_places.h"
#include "canvas/suggestion_source.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"

namespace {

const QString further_lines =
    "\n    values = [value for value in first if value]\n    return sum(values)";

// Somebody types in a long file, with a suggestion on show or without.
class Typist : SuggestionSource {
 public:
  Typist() {  // the lines below have to be in sight
    QScrollBar& bar = *canvas_.canvas_view()->verticalScrollBar();
    bar.setValue(bar.value() + canvas_.height() / 2);
  }
  void show(const QString& answer) {
    take_back();
    is_asked_ = true;
    scene().send_message_to_super_from_item(*scene().item_in_edit());
    is_asked_ = false;
    scene().suggestion().show_completion_of_supermaven(answer);
    paint();
    if (!scene().suggestion().is_shown()) qFatal("no suggestion");
  }
  void hide() {
    take_back();
    scene().suggestion().clear_super_completion();
    paint();
  }
  void type() { editor_.press_and_wait(Qt::Key_X); }
  void type_and_paint_below() {
    QRectF rows = row_of(*scene().posline);
    rows.setHeight(rows.height() * 3);
    editor_.viewport.update(canvas_.canvas_view()->mapFromScene(rows).boundingRect());
    type();
  }

 private:
  bool wants_completion_requests() const override { return is_asked_; }
  // The line must not become longer and longer.
  void take_back() {
    editor_.take_focus();
    editor_.press_and_wait(Qt::Key_Backspace);
  }
  void paint() {
    PaintWatch watch(&editor_.viewport);
    scene().update();
    scene().update_changes();  // knows from now on what is there
    watch.wait();
  }
  CanvasScene& scene() { return *canvas_.canvas_scene(); }

  bool is_asked_ = false;
  CanvasWidget& canvas_ = *open_canvas(python_source(10'000), {}, nullptr, this).release();
  TypedEditor editor_{canvas_, 1232};
};

Typist& typist() {
  static Typist typist;
  return typist;
}

AddBenchmark key(const char* name, const QString& answer, double at_most, double at_most_ms = 0,
                 const char* reference_name = "without",
                 void (Typist::*reference)() = &Typist::type) {
  return AddBenchmark({.name = name,
                       .prepare = [answer] { typist().show(answer); },
                       .work = [] { typist().type(); },
                       .reference_name = reference_name,
                       .prepare_reference = [] { typist().hide(); },
                       .reference = [reference] { (typist().*reference)(); },
                       .at_most = at_most,
                       .at_most_ms = at_most_ms});
}
const AddBenchmark letter = key("suggestion/its next letter", "xyz" + further_lines, 1.3);
// The lines that were covered have to be painted.
const AddBenchmark other_letter =
    key("suggestion/another letter", "yz" + further_lines, 1.3, 0, "without, with the lines below",
        &Typist::type_and_paint_below);
const AddBenchmark many_lines =
    key("suggestion/10,000 lines", "xyz" + further_lines.repeated(5000), 0, 2);
const AddBenchmark long_line = key("suggestion/a line of 1 MB", QString(1'000'000, 'x'), 0, 2);

}  // namespace
