#include <QBoxLayout>
#include <QPushButton>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/search/scene_words.h"
#include "open_editors.h"
#include "python_source.h"

namespace {

// Shows a popup of ten buttons, made anew each time, or nothing.
class TenButtons : public WordHelpers {
 public:
  explicit TenButtons(bool is_shown) : is_shown_(is_shown) {}

  void show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList&, bool) override {
    ++offers;
    if (!is_shown_) return;
    popup_ = std::make_unique<QFrame>(target.shown_in()->window());
    auto* rows = new QVBoxLayout(popup_.get());
    for (int i = 0; i < 10; ++i) rows->addWidget(new QPushButton(QString("name_%1").arg(i)));
    const QPoint below = target.cursor_rect_on_screen().bottomLeft() + QPoint(0, 2);
    popup_->move(popup_->parentWidget()->mapFromGlobal(below));
    popup_->show();
  }
  void hide_words() override { popup_.reset(); }

  int offers = 0;

 private:
  const bool is_shown_;
  std::unique_ptr<QWidget> popup_;
};

struct OfferingCanvas {
  explicit OfferingCanvas(bool shows_words)
      : words(shows_words),
        editor(*open_canvas("x = name\n" + python_source(10'000), {}, &words).release(), 1) {}

  // Until words are offered for the key before, as it is for whoever types slowly.
  void prepare() {
    editor.take_focus();
    const int offers = words.offers;
    editor.press(Qt::Key_Backspace);
    while (words.offers == offers) QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    QCoreApplication::processEvents();
  }

  TenButtons words;
  TypedEditor editor;
};

// Never deleted: the application is gone before.
template <bool shows_words>
OfferingCanvas& canvas_for_words() {
  static auto* canvas = new OfferingCanvas(shows_words);
  return *canvas;
}
template <bool shows_words>
void prepare_letter() {
  canvas_for_words<shows_words>().prepare();
}
template <bool shows_words>
void type_letter() {
  canvas_for_words<shows_words>().editor.press_and_wait(Qt::Key_X);
}

const AddBenchmark key_press({.name = "offered words/a letter",
                              .prepare = prepare_letter<true>,
                              .work = type_letter<true>,
                              .reference_name = "without words",
                              .prepare_reference = prepare_letter<false>,
                              .reference = type_letter<false>,
                              .at_most = 1.5});

SceneWords& words_of_large_file() {
  static SceneWords* words = nullptr;
  if (words) return *words;
  QString text;
  for (int i = 0; i < 10'000; ++i) {
    const QChar letter('a' + i % 26);
    text += QString("%1a_%2 = %1b_%2(%1c_%2)\n").arg(letter).arg(i);
  }
  words = &open_canvas(text).release()->canvas_scene()->words();
  words->collect_classfied_words_of_onefile_to_complete();
  while (words->complete_counter_zuheci.size() < 30'000)
    QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
  return *words;
}

const AddBenchmark look_up({.name = "offered words/30,000 names",
                            .prepare = [] { words_of_large_file(); },
                            .work = [] { use(words_of_large_file().names_to_complete("s")); },
                            .at_most_ms = 0.5});

}  // namespace
