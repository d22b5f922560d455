#pragma once

#include <QDialogButtonBox>
#include <QDockWidget>
#include <QTextEdit>

#include "canvas/canvas_widget.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/widgets/note_bar.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/toast_label.h"
#include "shell/test_window.h"

// A window whose AI area is used. What is asked stands in a file of the resource folder.
struct AiWindow : TestWindow {
  AiWindow(const QString& resource_file, const QByteArray& content)
      : TestWindow({{"boats.py", "class Boat:\n    def sail(self):\n        return 1\n"}}) {
    if (!write_file(resources + '/' + resource_file, content)) qFatal("no resource file");
    restart();
  }
  void restart() {
    start(project);
    QTRY_VERIFY(row("boats.py"));  // all that was kept has been read
  }

  QDialog* dialog() const {
    for (QDialog* each : window->findChildren<QDialog*>())
      if (each->isVisible()) return each;
    return nullptr;
  }
  void give(const QString& text) const {
    QTRY_VERIFY(dialog());
    auto* field = dialog()->findChild<QTextEdit*>();
    field->insertPlainText(text);                                          // as it is pasted
    dialog()->findChild<QDialogButtonBox*>()->buttons().first()->click();  // "Finish"
    QTRY_VERIFY(!dialog());
  }
  void choose_model(const QString& model, const QString& key) const {
    QMenu& menu = *window->findChild<MainMenuBar*>()->ai_model_menu;
    emit menu.aboutToShow();
    choose(model);
    give(key);
  }
  void show_area() const { window->findChild<MainMenuBar*>()->ai_area_action->trigger(); }
  void ask(const QString& question) const {
    press("Ask Ai");
    give(question);
  }
  CanvasScene& area() const {
    return *window->findChild<QDockWidget*>("AiArea")->findChild<CanvasWidget*>()->canvas_scene();
  }
  QString text() const { return ai_area_text(area()); }
  void write(const QString& text) const {
    window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
    area().first_canvas_view()->setFocus();
    area().edit().enter({area().document().get_item_line_by_lineno_in_pyfile(1), -1});
    QTest::keyClicks(window->focusWidget(), text);
  }
  NoteBar* note() const { return window->findChild<NoteBar*>(); }
  QString toast() const {
    const auto* toast = window->findChild<ToastLabel*>();
    return toast ? toast->text() : QString();
  }
  bool is_enabled(const QString& text) const {
    for (const QPushButton* button : window->findChildren<QPushButton*>())
      if (button->text() == text) return button->isEnabled();
    return false;
  }

  const QString resources = folder.filePath("resources/Plenwick_res");
};
