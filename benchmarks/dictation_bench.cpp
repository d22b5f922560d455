#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QPushButton>
#include <QTemporaryDir>

#include "base/files.h"
#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "paint_watch.h"
#include "python_source.h"
#include "shell/main_window.h"
#include "voice/offers/candidate_word_bar.h"
#include "voice/recogniser/recogniser_link.h"

namespace {

// The program's window with a file of 10,000 lines, one of them in edit, and a recogniser that
// writes into the pipe.
class Dictation {
 public:
  Dictation() {
    const QString path = folder_.filePath("code.py");
    const QString resources = folder_.filePath("Plenwick_res");
    if (!QDir().mkpath(resources) || !write_file(path, python_source(10'000).toUtf8()))
      std::abort();
    window_.resize(1200, 800);
    window_.show();
    drop(path);
    wait_until([this] { return view() != nullptr; });
    window_.activateWindow();
    CanvasScene& scene = *view()->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(205), -1});
    pipe_.setFileName(RecogniserLink::pipe_path(resources));
    wait_until([this] { return pipe_.exists(); });
    if (!pipe_.open(QFile::WriteOnly | QFile::Unbuffered)) std::abort();
    pipe_.write("ready@@**\nself\n");
    wait_until([this] { return bar() && bar()->isVisible(); });
  }

  void say_until_painted() {
    PaintWatch watch(view()->viewport());
    pipe_.write("total\n");
    watch.wait();
  }
  void say_until_in_bar() {
    const QString word = ++count_ % 2 ? "total" : "value";
    const auto shows_word = [&word](const QPushButton* button) { return button->text() == word; };
    PaintWatch watch(bar());  // also when what lies below it is painted
    pipe_.write(word.toUtf8() + '\n');
    do watch.wait();
    while (std::ranges::none_of(bar()->findChildren<QPushButton*>(), shows_word));
  }
  void take_back() {
    QKeyEvent undo(QEvent::KeyPress, Qt::Key_Z, Qt::ControlModifier);
    QCoreApplication::sendEvent(view(), &undo);
    QElapsedTimer pause;
    for (pause.start(); pause.elapsed() < 30;) QCoreApplication::processEvents();
  }

  // Of the file; the folders have one, too.
  CanvasView* view() const {
    const QList<CanvasView*> views = window_.findChildren<CanvasView*>();
    const auto shows_file = std::mem_fn(&CanvasView::canvas_scene);
    const auto view = std::ranges::find_if(views, shows_file);
    return view == views.end() ? nullptr : *view;
  }
  CandidateWordBar* bar() const { return window_.findChild<CandidateWordBar*>(); }

 private:
  static void wait_until(const std::function<bool()>& condition) {
    while (!condition()) QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
  }
  void drop(const QString& path) {
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path)});
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&window_, &enter);
    QCoreApplication::sendEvent(&window_, &drop);
  }

  QTemporaryDir folder_;
  MainWindow window_{folder_.path()};
  QFile pipe_;
  int count_ = 0;  // of words that were awaited in the bar
};

Dictation& dictation() {
  static auto& only = *new Dictation;  // never deleted: the application goes first
  return only;
}

const AddBenchmark word({.name = "voice/from the pipe to the painted word",
                         .prepare = [] { dictation().take_back(); },
                         .work = [] { dictation().say_until_painted(); },
                         .at_most_ms = 10});
const AddBenchmark candidates({.name = "voice/from the pipe to the bar",
                               .prepare = [] { dictation().take_back(); },
                               .work = [] { dictation().say_until_in_bar(); },
                               .at_most_ms = 50});

}  // namespace
