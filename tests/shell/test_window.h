#pragma once

#include <QAbstractButton>
#include <QDropEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>

#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "canvas/folders/folder_scene.h"
#include "run/console/console_text.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/main_window.h"

// A main window with a resource folder and a project of its own.
struct TestWindow {
  explicit TestWindow(const QMap<QString, QByteArray>& files = {}) {
    QDir().mkpath(project);
    for (const auto& [name, content] : files.asKeyValueRange()) {
      QDir().mkpath(QFileInfo(path(name)).path());
      if (!write_file(path(name), content)) qFatal("no test files");
    }
    start();
  }
  void start(const QString& directory = {}) {
    window.reset();
    window = std::make_unique<MainWindow>(folder.filePath("resources"), directory);
    window->set_size_800();
  }

  // In the list of the project's files; none until the folder is read.
  FolderRowPtr row(const QString& name) const {
    for (const FolderRowPtr& each : window->findChild<FolderScene*>()->list0())
      if (each->folder_path == path(name)) return each;
    return nullptr;
  }
  QGraphicsView& folders() const { return *window->findChild<FolderScene*>()->views().first(); }
  QPoint place_of(const QString& name) const {
    const FolderRowPtr there = row(name);
    return folders().mapFromScene(QPointF(there->x + there->w / 2, there->y + there->h / 2));
  }
  void click(const QString& name) const {
    QTRY_VERIFY(row(name));
    QTest::mouseClick(folders().viewport(), Qt::LeftButton, {}, place_of(name));
  }
  // From the menu of a file or folder.
  void choose(const QString& name, const QString& entry) const {
    QContextMenuEvent event(QContextMenuEvent::Mouse, place_of(name), {});
    QApplication::sendEvent(folders().viewport(), &event);
    choose(entry);
  }
  void choose(const QString& entry) const {
    for (QAction* action : window->findChildren<QAction*>())
      if (action->text() == entry) return action->trigger();
    QFAIL("no such entry");
  }

  void press(const QString& text) const {
    for (QPushButton* button : window->findChildren<QPushButton*>())
      if (button->text() == text) return button->click();
    QFAIL("no such button");
  }
  ConsoleText* console() const { return window->findChild<ConsoleText*>(); }

  QString path(const QString& name) const { return project + '/' + name; }
  QTabBar& tabs() const { return *window->findChild<FileTabBar*>(); }

  // As a user drops it; none when nobody takes it.
  bool drop(const QString& name) const {
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path(name))});
    const QPoint place = window->rect().center();
    QWidget* target = window->childAt(place);
    while (!target->acceptDrops()) target = target->parentWidget();
    const QPoint there = target->mapFrom(window.get(), place);
    QDragEnterEvent enter(there, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    enter.ignore();
    QApplication::sendEvent(target, &enter);
    if (!enter.isAccepted()) return false;
    QDropEvent drop(there, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    return QApplication::sendEvent(target, &drop);
  }
  void open(const QString& name) const {
    const int count = tabs().count();
    QVERIFY(drop(name));
    QTRY_COMPARE(tabs().count(), count + 1);
  }

  // The canvas with the keyboard focus.
  CanvasView* view() const {
    auto* view = qobject_cast<CanvasView*>(window->focusWidget());
    return view && view != &folders() ? view : nullptr;
  }
  QString text() const { return view() ? view()->canvas_scene()->document().text() : "no canvas"; }
  void type(const QString& text, int line = 1) const {
    CanvasScene& scene = *view()->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line), -1});
    QTest::keyClicks(window->focusWidget(), text);
  }

  // From the end of a line.
  void press_control_b(int line) const {
    window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
    type({}, line);
    QTest::keyClick(window->focusWidget(), Qt::Key_B, Qt::ControlModifier);
  }

  QMessageBox* box() const { return window->findChild<QMessageBox*>(); }
  QString question() const { return box() ? box()->text() : QString(); }
  void answer(const QString& button) const {
    for (QAbstractButton* each : box()->buttons())
      if (each->text() == button && !each->isHidden()) return each->click();
    QFAIL("no such button");
  }

  const QTemporaryDir folder;
  const QString project = folder.filePath("project");
  std::unique_ptr<MainWindow> window;
};
