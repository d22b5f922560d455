#include <QBoxLayout>
#include <QPushButton>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/search/scene_words.h"
#include "open_editors.h"
#include "python_source.h"

namespace {

// A popup of ten buttons, made anew each time.
class TenButtons : public WordHelpers {
 public:
  void show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList&, bool) override {
    popup_ = std::make_unique<QFrame>(target.shown_in()->window());
    auto* rows = new QVBoxLayout(popup_.get());
    for (int i = 0; i < 10; ++i) rows->addWidget(new QPushButton(QString("name_%1").arg(i)));
    const QPoint below = target.cursor_rect_on_screen().bottomLeft();
    popup_->move(popup_->parentWidget()->mapFromGlobal(below));
    popup_->show();
    ++offers;
  }
  void hide_words() override { popup_.reset(); }

  int offers = 0;

 private:
  std::unique_ptr<QWidget> popup_;
};

TenButtons& popup() {
  static auto* words = new TenButtons;  // never deleted: the application is gone before
  return *words;
}
TypedEditor& canvas_with(WordHelpers* words) {
  static TypedEditor with_words(*open_canvas(python_source(10'000), {}, &popup()).release(), 1232);
  static TypedEditor without(*open_canvas(python_source(10'000)).release(), 1232);
  return words ? with_words : without;
}

// Each letter comes while words are on display for the last key.
const AddBenchmark key_press({.name = "offered words/a letter",
                              .prepare =
                                  [] {
                                    TypedEditor& canvas = canvas_with(&popup());
                                    canvas.take_focus();
                                    const int offers = popup().offers;
                                    canvas.press(Qt::Key_Backspace);
                                    while (popup().offers == offers)
                                      QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
                                    QCoreApplication::processEvents();
                                  },
                              .work = [] { canvas_with(&popup()).press_and_wait(Qt::Key_X); },
                              .reference_name = "without",
                              .prepare_reference =
                                  [] {
                                    canvas_with(nullptr).take_focus();
                                    canvas_with(nullptr).press_and_wait(Qt::Key_Backspace);
                                  },
                              .reference = [] { canvas_with(nullptr).press_and_wait(Qt::Key_X); },
                              .at_most = 1.5});

SceneWords& words_of_large_file() {
  static SceneWords* words = nullptr;
  if (words) return *words;
  QString text;
  for (int i = 0; i < 10'000; ++i) text += QString("self_%1 = read%1(start%1)\n").arg(i);
  words = &open_canvas(text).release()->canvas_scene()->words();
  words->collect_classfied_words_of_onefile_to_complete();
  while (words->complete_counter_zuheci.size() < 30'000)
    QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
  return *words;
}

const AddBenchmark look_up({.name = "offered words/30,000 names",
                            .prepare = [] { words_of_large_file(); },
                            .work = [] { use(words_of_large_file().names_to_complete("st")); },
                            .at_most_ms = 1});

}  // namespace
