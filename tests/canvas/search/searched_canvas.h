#pragma once

#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/test_canvas.h"

// A canvas on the screen that is searched by keys and clicks.
struct SearchedCanvas : TestCanvas {
  explicit SearchedCanvas(const QString& text, const QSize& size = {800, 600}) : TestCanvas(text) {
    widget.resize(size);
    widget.show();
    if (!QTest::qWaitForWindowActive(&widget)) qFatal("no window");
    view().setFocus();
  }

  SceneSearchBar& bar() { return widget.search_bar(); }
  CommandLineEdit& search_line() { return *bar().findChildren<CommandLineEdit*>()[0]; }
  CommandLineEdit& replace_line() { return *bar().findChildren<CommandLineEdit*>()[1]; }
  QString count() { return bar().findChild<QLabel*>()->text(); }
  void open(const QString& query = {}) {
    bar().open_singal_scene_text_search();
    if (!query.isEmpty()) search(query);
  }
  void search(const QString& query) {
    search_line().setFocus();
    search_line().setText(query);
    press("Return");
  }
  void type(const QString& text) { QTest::keyClicks(widget.focusWidget(), text); }
  void press(const char* keys) {
    const QKeyCombination key = QKeySequence(keys)[0];
    QTest::keyClick(widget.focusWidget(), key.key(), key.keyboardModifiers());
  }
  void click(const QString& button) {
    for (QPushButton* each : bar().findChildren<QPushButton*>())
      if (each->text().startsWith(button)) return QTest::mouseClick(each, Qt::LeftButton);
    QFAIL("no such button");
  }
  QString text() { return scene().document().text(); }
  // "3:4", with the line as the file counts.
  QString current() {
    if (!scene().search().current_match) return {};
    const auto& match = scene().search().searched_item_lines_info[*scene().search().current_match];
    return QString("%1:%2").arg(match.line->codelineno_with_comment()).arg(match.start);
  }
};
