#include <QRandomGenerator>

#include "canvas/canvas_widget.h"
#include "canvas/document/document_check.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "python_files.h"
#include "shell/random_speech.h"
#include "shell/spoken_program.h"
#include "test_registry.h"
#include "voice/fields/voice_line_edit.h"

namespace {

QMap<QString, QByteArray> random_python_files(quint32 seed) {
  constexpr int largest_file = 40000;
  static const QStringList all = [] {
    QStringList files = python_files();
    files.removeIf([](const QString& path) {
      return QFileInfo(path).size() > largest_file || !decode_utf8(*read_file(path));
    });
    return files;
  }();
  QRandomGenerator random(seed);
  QMap<QString, QByteArray> files;
  for (const char* name : {"a.py", "b.py", "c.py"})
    files[name] = variants(*read_file(all[random.bounded(all.size())]))[random.bounded(5)].content;
  return files;
}

// Somebody who says anything in any state, and now and then uses his hands. The same seed does the
// same.
class RandomSpeaker {
 public:
  RandomSpeaker(SpokenProgram& program, quint32 seed) : program_(program), random_(seed) {}

  // Gives back what was done.
  QString act() {
    program_.host().state.language = Language::English;  // of the menu entries below
    if (below(4) == 0) return use_hands();
    const QString utterance = speech_.next(program_.session());
    if (is_kept_out(utterance)) return {};
    for (const QString& word : SpokenProgram::words_in(utterance)) program_.session().take(word);
    program_.leave_word_list();
    return utterance;
  }

 private:
  int below(int limit) { return int(random_.bounded(limit)); }
  template <typename List>
  auto any_of(const List& list) {
    return list[below(int(std::size(list)))];
  }
  // What runs programs, closes the window or a file, or changes the folder's files. Nor are columns
  // and functions put where no new canvas would have them.
  bool is_kept_out(const QString& utterance) const {
    const int number = utterance.startsWith('#') ? utterance.sliced(1).toInt() : 0;
    const NumberedMenu& menu = program_.host().context_menu;
    if (menu.is_open()) {
      static const QRegularExpression others(
          "^(save as|add pic|Close|Show Def|show usages|Split|Combine|Move Func)");
      return menu.action(number) && menu.action(number)->text().contains(others);
    }
    const bool in_menu = program_.session().stages.voice_stage() == VoiceStage::Menu;
    if (in_menu && (utterance == "点击" || utterance == "添加")) return true;
    return number == 99 || (31 <= number && number <= 39);
  }

  QString use_hands() {
    program_.window->activateWindow();  // a search or a small window may be in front
    QCoreApplication::processEvents();
    if (QApplication::activePopupWidget()) {  // a click could choose from it
      program_.press(Qt::Key_Escape);
      return "press Escape";
    }
    switch (below(6)) {
      case 0:
        return click("a tab", program_.tabs(), program_.tabs().tabRect(below(3)).center());
      case 1:
        if (auto* field = program_.pane()->findChild<VoiceLineEdit*>(); field->isVisible())
          return click("the field", *field, field->rect().center());
        [[fallthrough]];
      case 2:
      case 3:
        if (const QWidget* view = program_.view())
          return click("the code", *view, {below(view->width()), below(view->height())});
        [[fallthrough]];
      default:
        return press_key();
    }
  }
  QString click(const QString& what, const QWidget& widget, const QPoint& place) const {
    QWidget& window = *program_.window;
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, widget.mapTo(&window, place));
    return QString("click on %1 at %2, %3").arg(what).arg(place.x()).arg(place.y());
  }
  QString press_key() {
    static constexpr std::pair<Qt::Key, Qt::KeyboardModifiers> keys[] = {
        {Qt::Key_X, {}},      {Qt::Key_X, {}},
        {Qt::Key_5, {}},      {Qt::Key_Space, {}},
        {Qt::Key_Return, {}}, {Qt::Key_Backspace, {}},
        {Qt::Key_Delete, {}}, {Qt::Key_Escape, {}},
        {Qt::Key_Home, {}},   {Qt::Key_Up, Qt::ShiftModifier},
        {Qt::Key_Alt, {}},    {Qt::Key_End, Qt::ShiftModifier},
        {Qt::Key_Down, {}},   {Qt::Key_Z, Qt::ControlModifier},
        {Qt::Key_Left, {}},   {Qt::Key_F, Qt::ControlModifier}};
    const auto [key, held] = any_of(keys);
    program_.press(key, held);
    return "press " + QKeySequence(key | int(held)).toString();
  }

  SpokenProgram& program_;
  QRandomGenerator random_;
  RandomSpeech speech_{random_};
};

// Of the document or its file.
QString fault_of(CanvasScene& scene) {
  const auto cursor = scene.edit().text_cursor();
  if (cursor) scene.edit().leave();
  if (const Result<> written = scene.saving().save_before_closing(); !written)
    return written.error().english;
  const QString text = scene.document().text();
  if (*read_file(scene.pyfile_path) != text.toUtf8()) return "the file has another text";
  if (scene.undo().recorded_text() != text) return "another text is recorded";
  if (!text.isValidUtf16()) return "half of a character is left";
  QString fault = fault_of(scene.document());
  if (cursor) scene.edit().enter(*cursor);
  return fault;
}

using Canvases = QList<CanvasWidget*>;

QStringList texts_of(const Canvases& canvases) {
  QStringList texts;
  for (const CanvasWidget* canvas : canvases) texts += canvas->canvas_scene()->document().text();
  return texts;
}

// The fault that the speaker has brought about, if any. What was done stands in `done`.
QString speak(SpokenProgram& program, const Canvases& canvases, quint32 seed, QStringList& done) {
  RandomSpeaker speaker(program, seed);
  for (int step = 0; step < 300; ++step) {
    const QStringList old_texts = texts_of(canvases);
    const CanvasScene* was_in_front = &program.scene();
    done += speaker.act();
    QCoreApplication::processEvents();
    if (program.host().canvas_widgets() != canvases) return "another file is open";
    CanvasScene& in_front = program.scene();
    const QStringList texts = texts_of(canvases);
    for (int i = 0; i < canvases.size(); ++i) {
      const CanvasScene* scene = canvases[i]->canvas_scene();
      if (texts[i] != old_texts[i] && scene != &in_front && scene != was_in_front)
        return scene->pyfile_path + " has changed behind " + in_front.pyfile_path;
    }
    if (step % 5 && in_front.edit().text_cursor()) continue;
    if (const QString fault = fault_of(in_front); !fault.isEmpty()) return fault;
  }
  return {};
}

QString fault_of_undo(const CanvasWidget& canvas, const QByteArray& first_bytes) {
  CanvasScene& scene = *canvas.canvas_scene();
  while (canvas.undo_stack.canUndo()) scene.undo().undo();
  if (const QString fault = fault_of(scene); !fault.isEmpty()) return fault;
  return *read_file(scene.pyfile_path) == first_bytes ? "" : "undo does not lead back";
}

}  // namespace

class RandomSpeakerTest : public QObject {
  Q_OBJECT
 private slots:
  void nothing_is_lost_whatever_is_said() {
    const int conversations = qEnvironmentVariableIsSet("DROMBLE_PYTHON_FILES") ? 50 : 2;
    const int first_seed = qEnvironmentVariableIntValue("SEED");
    for (int seed = first_seed; seed < first_seed + conversations; ++seed) {
      const QMap<QString, QByteArray> files = random_python_files(seed);
      SpokenProgram program(files, files.firstKey());
      program.begin();
      for (const QString& name : files.keys().sliced(1)) program.open(name);
      const Canvases canvases = program.host().canvas_widgets();
      QCOMPARE(canvases.size(), files.size());
      for (const CanvasWidget* canvas : canvases)  // as in the documents that are compared
        canvas->canvas_scene()->document().set_name({});

      QStringList done;
      QString fault = speak(program, canvases, seed, done);
      for (const CanvasWidget* canvas : canvases) {
        const QString name = QFileInfo(canvas->widget_file_path).fileName();
        if (fault.isEmpty()) fault = fault_of_undo(*canvas, files[name]);
      }
      if (!fault.isEmpty())
        QFAIL(qPrintable(QString("SEED=%1: %2 after\n").arg(seed).arg(fault) + done.join('\n')));
    }
  }
};

const AddTest<RandomSpeakerTest> add("random_speaker_test");
#include "random_speaker_test.moc"
