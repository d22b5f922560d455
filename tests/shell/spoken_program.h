#pragma once

#include <QLabel>
#include <QRegularExpression>

#include "canvas/widgets/spoken_labels.h"
#include "shell/test_window.h"
#include "voice/recogniser_link.h"
#include "voice/voice_pane.h"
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

  // Until all of it has come in. The digits of a number such as "#23" are said in one breath.
  void say(const QString& utterances) {
    QStringList heard;
    for (const QString& each : utterances.split(' ')) {
      if (!each.startsWith('#')) {
        heard += each;
        continue;
      }
      for (const QChar digit : each.sliced(1))
        heard += digit.isDigit() ? QString("零一二三四五六七八九")[digit.digitValue()] : digit;
      heard += "@*e*nd";
    }
    const QSignalSpy came_in(&session(), &VoiceSession::heard_text);
    pipe.write(heard.join('\n').toUtf8() + '\n');
    QTRY_COMPARE(came_in.count(), heard.size());
  }

  // What chooses a line of the file.
  QString label_of(int line) const {
    const QList<LinePtr> lines = session().voice_choose_lines_list();
    const auto number = [](const LinePtr& each) { return each->codelineno_with_comment(); };
    const auto place = std::ranges::find(lines, line, number) - lines.begin();
    return QString("#%1").arg(label_at(int(place)), 2, 10, QChar('0'));
  }

  void go_to(int line) const {
    CanvasScene& scene = *view()->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line), -1});
  }
  QString line(int number) const { return text().section('\n', number - 1, number - 1); }
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(window->windowHandle(), key, modifiers);
  }

  VoiceSession& session() const {
    CanvasHost& host = window->findChild<FolderScene*>()->main_window();
    return dynamic_cast<VoiceSession&>(host.voice_input());
  }
  VoicePane* pane() const { return window->findChild<VoicePane*>(); }
  QString hint() const {
    const QLabel& label = *pane()->command_cursor_position_label;
    return label.text().remove(QRegularExpression("<[^>]*>"));
  }

  QFile pipe;
};
