#include <fcntl.h>
#include <grp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QDockWidget>
#include <QFileDialog>
#include <QMenu>
#include <QPixmapCache>
#include <QSpinBox>
#include <QTextEdit>
#include <csignal>
#if defined(__SANITIZE_ADDRESS__)
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#else
#include <malloc.h>
#endif

#include "assist/played_agent.h"
#include "assist/played_provider.h"
#include "assist/played_store.h"
#include "base/ordered_json.h"
#include "base/paths.h"
#include "browser/test_browser.h"
#include "canvas/document/document_check.h"
#include "canvas/document/random_edits.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/random_user.h"
#include "canvas/widgets/note_bar.h"
#include "changed_variable.h"
#include "microphone.h"
#include "python_files.h"
#include "run/console/console_dock.h"
#include "run/debugger/debugger_panel.h"
#include "shell/ai/ai_area_bars.h"
#include "shell/files/tool_panel.h"
#include "shell/look/main_menu_bar.h"
#include "shell/random_speech.h"
#include "shell/spoken_program.h"
#include "test_registry.h"
#include "video/dialogue_video_generator.h"

namespace {

// Whatever the user makes of them, they do no harm.
const QMap<QString, QByteArray> programs{
    {"main.py", "import tide\n\nprint(tide.level(3))\n"},
    {"tide.py",
     "def level(day):\n    total = 0\n    for hour in range(day):\n        total += hour\n"
     "    return total\n\n\nprint(level(9))\n"},
    {"loud.py", "for i in range(200000):\n    print(i, 'x' * 50)\n"},
    {"asks.py", "while True:\n    print('?', input())\n"},
    {"aborts.py", "import faulthandler\nprint('soon', flush=True)\nfaulthandler._sigabrt()\n"},
    {"parent.py",
     "import subprocess, time\nfor is_apart in (True, False):\n"
     // Whoever edits this program can make a daemon of the first one, which ends by itself.
     "    subprocess.Popen(['sleep', '10' if is_apart else '1000'], start_new_session=is_apart)\n"
     "    print('started', flush=True)\ntime.sleep(1000)\n"},
    {"harbour/port.py", "class Port:\n    def open(self):\n        return 1\n"},
    {"notes.txt", "Why?\n\nAi answer:\nSo.\n"}};

// Others write them, and the user changes them at random before he runs them.
QStringList harmless_python_files() {
  constexpr int largest_file = 40000;
  static const QRegularExpression could_do_harm(
      "\\b(os|shutil|pathlib|tempfile|subprocess|signal|socket|ctypes|posix|multiprocessing|open|"
      "exec|eval|system)\\b");
  QStringList files = python_files();
  files.removeIf([](const QString& path) {
    if (QFileInfo(path).size() > largest_file) return true;
    const std::optional<QString> text = decode_utf8(*read_file(path));
    return !text || text->contains(could_do_harm);
  });
  return files;
}

qint64 used_memory() {
#if defined(__SANITIZE_ADDRESS__)
  return qint64(__sanitizer_get_current_allocated_bytes());
#else
  return qint64(mallinfo2().uordblks);
#endif
}

// Whoever has been started by this process knows its home. Python's parser and the played store
// stay.
QStringList processes_left() {
  QStringList processes;
  for (const QString& number : QDir("/proc").entryList({"[1-9]*"}, QDir::Dirs)) {
    const QByteArray environment = read_file("/proc/" + number + "/environ").value_or({});
    if (!environment.split('\0').contains("HOME=" + qgetenv("HOME"))) continue;
    QByteArray command = read_file("/proc/" + number + "/cmdline").value_or({}).left(300);
    command.replace('\0', ' ');
    static const QRegularExpression ours("Reads Python source for|played_store|/chromium");
    if (!QString::fromUtf8(command).contains(ours))
      processes += number + ": " + QString::fromUtf8(command);
  }
  return processes;
}

// One day of somebody who does whatever the program lets him do, while others change his files,
// answer his questions or don't. The same seed does the same, as far as the machine does.
class RandomDay : public TestWindow {
 public:
  RandomDay(quint32 seed, int browser_port) : TestWindow(files_for(seed)), random_(seed) {
    browser_.port = browser_port;
    for (const char* provider : {"gemini", "grok", "kimi", "moonshot", "qwen"})
      addresses_ += provider + (' ' + provider_.address().toUtf8()) + '\n';
    if (!write_file(resources_ + "/ai_addresses.txt", addresses_) ||
        !write_file(resources_ + "/relay.txt", store_.relay_file()))
      qFatal("no resource files");
    // Some menus and questions of the toolkit wait within the call for an answer.
    impatience_.setInterval(1000);
    impatience_.callOnTimeout([] {
      QWidget* popup = QApplication::activePopupWidget();
      QWidget* waiting = popup ? popup : QApplication::activeModalWidget();
      if (waiting) QTest::keyClick(waiting, Qt::Key_Escape);
    });
    open_window();
  }

  void act() {
    keep_from_harm();
    QElapsedTimer timer;
    timer.start();
    impatience_.start();
    const QString done = act_once();
    impatience_.stop();
    QTest::qWait(below(4) ? 0 : below(300));
    std::printf("%s%s\n", qUtf8Printable(QString(done).replace('\n', "\\n")),
                timer.elapsed() > 3000 ? qPrintable(QString(" (%1 ms)").arg(timer.elapsed())) : "");
    std::fflush(stdout);
    for (const CanvasWidget* canvas : host().canvas_widgets())
      if (const auto cursor = canvas->canvas_scene()->edit().text_cursor();
          cursor && !is_on_canvas(cursor->line))
        lost_ += canvas->widget_file_path + " no longer has the line in edit";
    if (!window->isVisible()) open_window();  // he has closed it
  }

  // Of what is in the canvases and in their files.
  QString fault() {
    if (!lost_.isEmpty()) return lost_;
    close_popups();
    for (CanvasWidget* canvas : host().canvas_widgets()) {
      CanvasScene& scene = *canvas->canvas_scene();
      const auto cursor = scene.edit().text_cursor();
      if (cursor) scene.edit().leave();
      scene.document().set_name({});  // as in the document that is compared
      const QString fault = fault_of(scene.document());
      scene.document().set_name(QFileInfo(scene.pyfile_path).fileName());
      if (cursor) scene.edit().enter(*cursor);
      if (!fault.isEmpty()) return scene.pyfile_path + ": " + fault;
    }
    for (const QPointer<CanvasWidget> canvas : host().canvas_widgets()) {
      const auto is_settled = [&] {
        close_popups();  // what was said can still come in, and canvases wait for menus
        return !canvas || is_saved(*canvas);
      };
      if (!QTest::qWaitFor(is_settled, 60'000))
        return canvas->widget_file_path + " holds another text than its canvas" +
               difference(canvas->widget_file_path, canvas->canvas_scene()->document().text());
    }
    return {};
  }

  // What is left when the user has closed everything.
  QString end() {
    window->close_unasked();
    window.reset();
    if (!QTest::qWaitFor([] { return processes_left().isEmpty(); }, 30'000))
      return "still running:\n" + processes_left().join('\n');
    return {};
  }

 private:
  static QMap<QString, QByteArray> files_for(quint32 seed) {
    static const QStringList all = harmless_python_files();
    QRandomGenerator random(seed);
    QMap<QString, QByteArray> files = programs;
    for (const char* name : {"a.py", "b.py", "harbour/c.py"})
      files[name] =
          variants(*read_file(all[random.bounded(all.size())]))[random.bounded(5)].content;
    return files;
  }

  void open_window() {
    window.reset();
    window = std::make_unique<MainWindow>(folder.filePath("resources"), project, browser_);
    below(2) ? window->set_size_800() : window->resize(1280, 975);
    window->show_and_raise();
    window->activateWindow();
    pipe_.close();
  }

  int below(int limit) { return int(random_.bounded(qMax(limit, 1))); }
  template <typename List>
  auto any_of(const List& list) {
    return list[below(int(std::size(list)))];
  }
  CanvasHost& host() const { return window->findChild<FolderScene*>()->main_window(); }

  // His commands would be carried out.
  void keep_from_harm() {
    static const QStringList commands{"ls", "echo a; sleep 1000", "sleep 0.1", "yes | head -99999"};
    for (const ConsoleOutputDock* console : window->findChildren<ConsoleOutputDock*>())
      if (!commands.contains(console->search_line_edit->text()))
        console->search_line_edit->setText(any_of(commands));
    static const QStringList expressions{"day", "total", "total + 1", "x = 1", "1 /", "dir()"};
    for (const DebuggerPanel* debugger : window->findChildren<DebuggerPanel*>())
      if (!expressions.contains(debugger->command_input->text()))
        debugger->command_input->setText(any_of(expressions));
  }

  static void close_popups() {
    while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
  }

  // Which text counts, or whether to try again.
  static bool asks(const CanvasWidget& canvas) {
    return std::ranges::any_of(canvas.findChildren<NoteBar*>(),
                               [](const NoteBar* note) { return !note->isHidden(); });
  }
  bool is_saved(const CanvasWidget& canvas) const {
    return canvas.widget_file_path.isEmpty() || asks(canvas) ||
           holds(canvas.widget_file_path, canvas.canvas_scene()->document().text());
  }
  bool holds(const QString& path, const QString& text) const {
    const Result<QByteArray> content = read_file(path);
    return content ? *content == text.toUtf8() : deleted_.contains(path);
  }

  // Where a text begins to differ from that of a file.
  static QString difference(const QString& path, const QString& text) {
    const QString content = QString::fromUtf8(read_file(path).value_or("no file"));
    const auto [here, there] = std::ranges::mismatch(content, text);
    const qsizetype at = qMax(here - content.begin() - 20, 0);
    return QString(": \"%1\" instead of \"%2\"").arg(content.mid(at, 60), text.mid(at, 60));
  }

  QString act_once() {
    if (QWidget* popup = QApplication::activePopupWidget()) return use_popup(*popup);
    if (QWidget* dialog = QApplication::activeModalWidget()) return use_dialog(*dialog);
    struct Habit {
      int weight;
      QString (RandomDay::*follow)();
    };
    static constexpr Habit habits[] = {{40, &RandomDay::edit_code},
                                       {6, &RandomDay::press_keys},
                                       {6, &RandomDay::use_tabs},
                                       {8, &RandomDay::use_folders},
                                       {6, &RandomDay::open_menu},
                                       {5, &RandomDay::open_canvas_menu},
                                       {12, &RandomDay::press_any_button},
                                       {12, &RandomDay::speak},
                                       {8, &RandomDay::change_from_outside},
                                       {6, &RandomDay::run_program},
                                       {4, &RandomDay::answer_as_agent},
                                       {2, &RandomDay::resize_window},
                                       {4, &RandomDay::ask_ai},
                                       {6, &RandomDay::answer_note},
                                       {8, &RandomDay::use_debugger},
                                       {1, &RandomDay::make_film},
                                       {1, &RandomDay::start_again}};
    static constexpr int all = [] {
      int sum = 0;
      for (const Habit& habit : habits) sum += habit.weight;
      return sum;
    }();
    int choice = below(all);
    for (const Habit& habit : habits)
      if ((choice -= habit.weight) < 0) return (this->*habit.follow)();
    return {};
  }

  QString use_popup(QWidget& popup) {
    auto* menu = qobject_cast<QMenu*>(&popup);
    QList<QAction*> actions = menu ? menu->actions() : QList<QAction*>();
    actions.removeIf([](const QAction* action) {
      return !action->isEnabled() || !action->isVisible() || action->isSeparator();
    });
    if (actions.isEmpty() || below(5) == 0) {
      QTest::keyClick(&popup, Qt::Key_Escape);
      if (&popup == QApplication::activePopupWidget()) popup.close();
      return "close a popup";
    }
    QAction* action = any_of(actions);
    const QString text = action->text();
    menu->setActiveAction(action);
    QTest::keyClick(menu, Qt::Key_Return);
    return "choose " + text;
  }

  QString use_dialog(QWidget& dialog) {
    if (auto* files = qobject_cast<QFileDialog*>(&dialog)) {
      if (below(3) == 0) {
        files->reject();
        return "choose no file";
      }
      const QString name = any_of(QStringList{"a.py", "tide.py", "new.py", "harbour", "notes.txt"});
      files->findChild<QLineEdit*>()->setText(path(name));
      QTest::keyClick(files->findChild<QLineEdit*>(), Qt::Key_Return);
      return "choose the file " + name;
    }
    QStringList done{"in the dialog \"" + dialog.windowTitle() + '"'};
    QList<QWidget*> fields;
    for (QWidget* widget : dialog.findChildren<QWidget*>())
      if (widget->isVisible() &&
          (qobject_cast<QLineEdit*>(widget) || qobject_cast<QTextEdit*>(widget)))
        fields += widget;
    if (!fields.isEmpty() && below(3)) {
      const QString text = any_of(QStringList{"a", "port.py", "Why?", "3", "x y", "/", "é🙂"});
      QInputMethodEvent typed;
      typed.setCommitString(text);
      QApplication::sendEvent(any_of(fields), &typed);
      done += "type " + text;
    }
    done += press_button_in(dialog);
    return done.join(", ");
  }

  QString press_button_in(QWidget& widget) {
    QList<QAbstractButton*> buttons = widget.findChildren<QAbstractButton*>();
    buttons.removeIf([](const QAbstractButton* button) {
      return !button->isEnabled() || button->visibleRegion().isEmpty();
    });
    if (buttons.isEmpty()) {
      QTest::keyClick(widget.windowHandle(), Qt::Key_Escape);
      return "press Escape";
    }
    return click(*any_of(buttons));
  }
  static QString click(QAbstractButton& button) {
    const QString text = button.text().isEmpty() ? button.metaObject()->className() : button.text();
    QWidget& above = *button.window();
    const QPoint place = button.visibleRegion().boundingRect().center();
    QTest::mouseClick(above.windowHandle(), Qt::LeftButton, {}, button.mapTo(&above, place));
    return "press \"" + text + '"';
  }
  QString press_any_button() {
    QList<QWidget*> windows = QApplication::topLevelWidgets();
    windows.removeIf([](const QWidget* widget) { return !widget->isVisible(); });
    return press_button_in(*any_of(windows));
  }

  QString edit_code() {
    CanvasScene* scene = host().get_non_folder_the_last_paint_scene();
    if (!scene) return use_folders();
    window->activateWindow();
    return RandomUser(*scene->canvas_widget(), random_.generate()).act();
  }

  // Wherever the keyboard is.
  QString press_keys() {
    static const QList<Key> keys{
        {Qt::Key_Return, no_key}, {Qt::Key_Escape, no_key}, {Qt::Key_Tab, no_key},
        {Qt::Key_F6, no_key},     {Qt::Key_F10, no_key},    {Qt::Key_F10, shift},
        {Qt::Key_B, control},     {Qt::Key_F, control},     {Qt::Key_W, control},
        {Qt::Key_Z, control},     {Qt::Key_Down, no_key},   {Qt::Key_A, no_key},
        {Qt::Key_Space, no_key},  {Qt::Key_Delete, no_key}, {Qt::Key_Backspace, no_key}};
    QWidget* focus = QApplication::focusWidget();
    if (!focus) return "press nothing";
    const QString place = focus->metaObject()->className();
    const Key key = any_of(keys);
    ::press(*focus, key);
    return "press " + name_of(key) + " in " + place;
  }

  QString use_tabs() {
    if (tabs().count() == 0) return "no tabs";
    const int tab = below(tabs().count());
    if (below(3) == 0) {
      emit tabs().tabCloseRequested(tab);
      return "close a tab";
    }
    QTest::mouseClick(&tabs(), Qt::LeftButton, {}, tabs().tabRect(tab).center());
    return "choose the tab " + QString::number(tab);
  }

  QString use_folders() {
    const auto& rows = window->findChild<FolderScene*>()->list0();
    if (rows.isEmpty()) return "no folders";
    const FolderRowPtr row = any_of(rows);
    const QString name = row->folder_path.section('/', -1);
    const QPoint place = folders().mapFromScene(QPointF(row->x + 20, row->y + row->h / 2));
    if (below(3)) {
      QTest::mouseClick(folders().viewport(), Qt::LeftButton, {}, place);
      return "click on " + name;
    }
    QContextMenuEvent event(QContextMenuEvent::Mouse, place,
                            folders().viewport()->mapToGlobal(place));
    QApplication::sendEvent(folders().viewport(), &event);
    return "open the menu of " + name;
  }

  QString open_menu() {
    auto* bar = window->findChild<MainMenuBar*>();
    QAction* menu = any_of(bar->actions());
    bar->setActiveAction(menu);
    return "open the menu " + menu->text();
  }

  QString open_canvas_menu() {
    CanvasScene* scene = host().get_non_folder_the_last_paint_scene();
    if (!scene) return "no canvas";
    QWidget* view = scene->first_canvas_view()->viewport();
    const QPoint place(below(view->width()), below(view->height()));
    QTest::mousePress(view, Qt::RightButton, {}, place);
    QContextMenuEvent event(QContextMenuEvent::Mouse, place, view->mapToGlobal(place));
    QApplication::sendEvent(view, &event);
    QTest::mouseRelease(view, Qt::RightButton, {}, place);
    return "open the menu of the code";
  }

  QString speak() {
    if (!pipe_.isOpen()) {
      const QByteArray path = RecogniserLink::pipe_path(resources_).toUtf8();
      const int end = ::open(path.constData(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
      if (end < 0) return "nobody listens";
      pipe_.open(end, QFile::WriteOnly | QFile::Unbuffered, QFile::AutoCloseHandle);
      pipe_.write("ready@@**\n");
    }
    QStringList said;
    for (int i = 1 + below(4); i > 0; --i) said += speech_.next(host().voice_input());
    for (const QString& utterance : said)
      pipe_.write(SpokenProgram::words_in(utterance).join('\n').toUtf8() + '\n');
    return "say " + said.join(", ");
  }

  QString change_from_outside() {
    QStringList files;
    for (const char* name : {"a.py", "b.py", "harbour/c.py", "tide.py", "main.py", "loud.py"})
      files += path(name);
    for (const CanvasWidget* canvas : host().canvas_widgets())
      if (canvas->widget_file_path.startsWith(project)) files += canvas->widget_file_path;
    const QString file = any_of(files);
    const QString name = file.mid(project.size());
    const int kind = below(8);
    if (kind == 0) {
      QFile::remove(file);
      deleted_ += file;
      return "another program deletes " + name;
    }
    if (kind == 1) {
      QFile::rename(file, path("moved.py"));
      deleted_ += file;
      return "another program moves " + name;
    }
    const QByteArray old = read_file(file).value_or(programs["tide.py"]);
    CanvasDocument document(QString::fromUtf8(old));
    RandomEdits edits(document, random_.generate());
    for (int edit = 0; edit < 5; ++edit) edits.edit();
    QByteArray content = variants(document.text().toUtf8())[below(5)].content;
    if (below(5) == 0) content.prepend("\xef\xbb\xbf");
    QDir().mkpath(QFileInfo(file).path());
    if (!write_file(file, QString::fromUtf8(content).toUtf8())) return "the disk refuses " + name;
    return "another program changes " + name;
  }

  QString run_program() {
    const QString name = any_of(programs.keys());
    host().open_py_file(path(name), [](CanvasWidget*) {});
    QTest::qWait(100);
    for (QPushButton* button : window->findChildren<QPushButton*>())
      for (const char* text : {"Run File", "运行当前文件", "Debug 37", "调试 37"})
        if (button->text() == text && below(2) && !button->visibleRegion().isEmpty())
          return "in " + name + ' ' + click(*button);
    return "open " + name;
  }

  QString use_debugger() {
    auto* panel = window->findChild<DebuggerPanel*>();
    if (panel && !panel->visibleRegion().isEmpty() && below(3)) return press_button_in(*panel);
    CanvasScene* scene = host().get_non_folder_the_last_paint_scene();
    if (!scene) return "no canvas";
    const int line = below(int(scene->document().item_line_list_as_codelineno().size())) + 1;
    scene->posline = scene->document().get_item_line_by_lineno_in_pyfile(line);
    scene->breakpoints().set_breakpoint();
    return "break at line " + QString::number(line);
  }

  // What the program asks without waiting for it.
  QString answer_note() {
    QList<NoteBar*> notes = window->findChildren<NoteBar*>();
    notes.removeIf([](const NoteBar* note) { return note->visibleRegion().isEmpty(); });
    return notes.isEmpty() ? "no notes" : "in a note " + press_button_in(*any_of(notes));
  }

  QString answer_as_agent() {
    static const QByteArrayList answers{
        R"({"answer_type": "new_code", "new_code": "print('Ahoy')\n", "create_file_name": "greet"})",
        R"({"answer_type": "new_code", "new_code": "def f(:\n"})",
        R"({"stage": "back_answer_for_show", "answer": "So:\n```python\nx = 1\n```"})",
        R"({"answer_type": "file_content"})",
        R"({"answer_type": "simple_ask_before_run", "stage": "ask_for_run",
            "eval_expression_list": [[2, ["total"]]]})",
        R"({"err info": "No."})",
        "no JSON",
        "[1"};
    if (below(3) == 0) {
      const QByteArray behaviour =
          any_of(QByteArrayList{"well", "well", "refusing", "busy", "silent", "breaking", "away"});
      store_.be(behaviour);
      return "the store is " + behaviour;
    }
    QByteArray answer = any_of(answers);
    answer.replace('\n', ' ');
    store_.answer(answer);
    return "the agent answers " + answer;
  }

  QString resize_window() {
    below(2) ? window->resize(800, 410) : window->resize(1280, 975);
    return QString("resize to %1").arg(window->width());
  }

  QString ask_ai() {
    auto& menu_bar = *window->findChild<MainMenuBar*>();
    if (below(4) == 0) {
      emit menu_bar.ai_model_menu->aboutToShow();
      QAction* model = any_of(menu_bar.ai_model_menu->actions());
      model->trigger();
      return "choose " + model->text();
    }
    auto* bar = window->findChild<AiAreaBottomBar*>();
    if (bar && !bar->ask_button->visibleRegion().isEmpty()) return click(*bar->ask_button);
    menu_bar.ai_area_action->trigger();
    return "look at the AI area";
  }

  QString make_film() {
    auto* tools = window->findChild<ToolPanel*>();
    emit tools->video_wanted();
    auto& generator = *window->findChild<DialogueVideoGenerator*>();
    QImage picture(64, 48, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    picture.save(path("harbour.png"));
    generator.columns->image_file_edit->setText(path("harbour.png"));
    generator.columns->output_video_edit->setText(path("harbour.mp4"));
    generator.columns->dialogue_text_edit->setPlainText(below(2) ? "Ben: Hello.\nAda: Hi." : "");
    return click(*generator.generate_btn);
  }

  // What he has typed last has to be on disk then.
  QString start_again() {
    if (const QString fault = this->fault(); !fault.isEmpty()) return fault;  // is found again
    QString done = "close the window after";
    for (int edit = 0; edit < 3; ++edit) done += ' ' + edit_code();
    if (!window->close()) return done + ", which has a question";
    for (const CanvasWidget* canvas : host().canvas_widgets())
      if (!is_saved(*canvas))
        lost_ += canvas->widget_file_path + " was not saved at the end" +
                 difference(canvas->widget_file_path, canvas->canvas_scene()->document().text());
    return done;
  }

  static QByteArray reply_of_provider(int number) {
    const auto words = [](const char* text) {
      const JsonObject part{{"text", text}};
      const JsonObject content{{"parts", JsonArray{part}}};
      return PlayedProvider::reply(
          200, json_text(JsonObject{{"candidates", JsonArray{JsonObject{{"content", content}}}}})
                   .toUtf8());
    };
    switch (number % 8) {
      case 0:
      case 1:
        return words("So:\n```python\ndef f(a):\n    return a\n```\nor not.");
      case 2:
        return words("");
      case 3:
        return PlayedProvider::silence();
      case 4:
        return PlayedProvider::reply(500, "{}");
      case 5:
        return PlayedProvider::reply(200, "{\"candidates\": [3");
      case 6:
        return "garbage\r\n";
      default:
        return words("Because.");
    }
  }
  static QByteArrayList replies_of_provider() {
    QByteArrayList replies;
    for (int i = 0; i < 80; ++i) replies += reply_of_provider(i * 3 + i / 8);
    return replies;
  }

  const QString resources_ = folder.filePath("resources/Plenwick_res");
  QRandomGenerator random_;
  RandomSpeech speech_{random_};
  const PlayedProvider provider_{replies_of_provider()};
  PlayedStore store_;
  QByteArray addresses_;
  const PlayedAgent completion_agent_;
  BrowserPlaces browser_{usual_scraper_folder(), {}, {"true"}, {}};
  QTimer impatience_;
  QFile pipe_;
  QSet<QString> deleted_;
  QString lost_;
};

QString live_through(quint32 seed, int steps, int browser_port) {
  RandomDay day(seed, browser_port);
  for (int step = 0; step < steps; ++step) {
    day.act();
    if (step % 8) continue;
    if (const QString fault = day.fault(); !fault.isEmpty()) return fault;
  }
  return day.end();
}

}  // namespace

// For hours:
//   QTEST_FUNCTION_TIMEOUT=2000000000 SEED=1 DAYS=1000 build/test/shell_test endurance_test
// A day that has shown a fault is found again by its SEED.
class EnduranceTest : public QObject {
  Q_OBJECT
 private slots:
  void nothing_breaks_whatever_happens() {
    // Definitions and programs lead to files of the system, which he must not change.
    if (::geteuid() == 0) return run_as_nobody();
    const rlimit no_core{0, 0};
    ::setrlimit(RLIMIT_CORE, &no_core);
    std::signal(SIGPIPE, SIG_IGN);  // as in the program
    const Microphone microphone;    // nobody speaks into it, and no loudspeaker answers
    TestBrowser browser({{"/harbour", "<p>Boats, tides and prices</p>"}});
    browser.open_page("/harbour");
    const int first_seed = qEnvironmentVariableIntValue("SEED");
    const int steps = qMax(qEnvironmentVariableIntValue("STEPS"), 100);
    const int days = qMax(qEnvironmentVariableIntValue("DAYS"), 1);
    QPixmapCache::setCacheLimit(0);  // it forgets the names of its pictures only now and then
    qint64 kept_memory = 0;
    for (int seed = first_seed; seed < first_seed + days; ++seed) {
      std::printf("SEED=%d\n", seed);
      const QString fault = live_through(seed, steps, browser.port());
      if (!fault.isEmpty()) QFAIL(qPrintable(QString("SEED=%1: %2").arg(seed).arg(fault)));
      QTest::qWait(100);
      const qint64 memory = used_memory();
      std::printf("%lld kB\n", memory / 1000);
      constexpr int warm_up = 10;  // after which all is there that is kept once
      if (seed == first_seed + warm_up) kept_memory = memory;
      if (seed > first_seed + warm_up) QVERIFY(memory < 2 * kept_memory);
    }
  }

 private:
  static void run_as_nobody() {
    QProcess user;
    user.setProcessChannelMode(QProcess::ForwardedChannels);
    user.setChildProcessModifier([] {
      constexpr int nobody = 65534;
      if (::setgroups(0, nullptr) || ::setgid(nobody) || ::setuid(nobody)) ::_exit(1);
      ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    });
    user.start(QCoreApplication::applicationFilePath(), {"endurance_test"});
    if (!user.waitForStarted()) QSKIP("Others can't enter this folder, such as one below /root.");
    QVERIFY(user.waitForFinished(-1));
    QCOMPARE(user.exitStatus(), QProcess::NormalExit);
    QCOMPARE(user.exitCode(), 0);
  }
};

const AddTest<EnduranceTest> add("endurance_test");
#include "endurance_test.moc"
