#pragma once

#include <QDockWidget>
#include <QLabel>
#include <QRegularExpression>

#include "canvas/widgets/spoken_labels.h"
#include "shell/test_window.h"
#include "shell/voice/voice_pane.h"
#include "voice/recogniser/recogniser_link.h"
#include "voice/voice_session.h"

// The whole program with its first file open, and somebody who speaks to it.
struct SpokenProgram : TestWindow {
  using TestWindow::press;
  explicit SpokenProgram(const QMap<QString, QByteArray>& files, const QString& first_file)
      : TestWindow(files) {
    start(project);
    window->resize(1200, 800);
    click(first_file);
    [this] { QTRY_VERIFY(view()); }();
    window->activateWindow();
    [this] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
    pipe.setFileName(RecogniserLink::pipe_path(folder.filePath("resources/Plenwick_res")));
    [this] { QTRY_VERIFY(pipe.exists()); }();
  }
  void begin() {
    QVERIFY(pipe.open(QFile::WriteOnly | QFile::Unbuffered));
    pipe.write("ready@@**\n");
    QTRY_VERIFY(pane());
  }

  // As the recogniser sends it. The digits of a number such as "#23" are said in one breath.
  static QStringList words_in(const QString& utterance) {
    if (!utterance.startsWith('#') || utterance == "#") return {utterance};
    QStringList words;
    for (const QChar digit : utterance.sliced(1))
      words += digit.isDigit() ? QString("零一二三四五六七八九")[digit.digitValue()] : digit;
    return words + QStringList("@*e*nd");
  }
  // Until all of it has come in.
  void say(const QString& utterances) {
    QStringList heard;
    for (const QString& each : utterances.split(' ')) heard += words_in(each);
    const QSignalSpy came_in(&session(), &VoiceSession::heard_text);
    pipe.write(heard.join('\n').toUtf8() + '\n');
    QTRY_COMPARE(came_in.count(), heard.size());
    leave_word_list();
  }
  // It asks for no keyboard, but gets it on the platform of the tests.
  void leave_word_list() const {
    if (qobject_cast<QDockWidget*>(QApplication::activeWindow())) window->activateWindow();
  }

  // What chooses a line of the file.
  QString label_of(int line) const {
    return label_of(scene().document().get_item_line_by_lineno_in_pyfile(line));
  }
  QString label_of(const LinePtr& line) const {
    const qsizetype place = session().voice_choose_lines_list().indexOf(line);
    return QString("#%1").arg(label_at(int(place)), 2, 10, QChar('0'));
  }

  // What chooses an entry of the menu that is open.
  QString label_in_menu(const QString& entry) const {
    for (int number = 21; number < 80; ++number) {
      const QAction* action = host().context_menu.action(number);
      if (action && action->text().startsWith(entry)) return QString("#%1").arg(number);
    }
    return "no such entry";
  }

  // With its header in this line.
  HousePtr house(int line) const {
    return scene().document().get_item_line_by_lineno_in_pyfile(line)->house();
  }

  void go_to(int line) const {
    CanvasScene& scene = *view()->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line), -1});
  }
  QString line(int number) const { return text().section('\n', number - 1, number - 1); }
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(window->windowHandle(), key, modifiers);
  }

  // Also while the voice field has the keyboard.
  CanvasScene& scene() const { return *host().get_non_folder_the_last_paint_scene(); }
  CanvasHost& host() const { return window->findChild<FolderScene*>()->main_window(); }
  VoiceSession& session() const { return dynamic_cast<VoiceSession&>(host().voice_input()); }
  VoicePane* pane() const { return window->findChild<VoicePane*>(); }
  QString hint() const {
    const QLabel& label = *pane()->command_cursor_position_label;
    return label.text().remove(QRegularExpression("<[^>]*>"));
  }

  QFile pipe;
};
