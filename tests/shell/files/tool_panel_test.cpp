#include "shell/files/tool_panel.h"

#include <QPushButton>
#include <QScrollBar>
#include <QVBoxLayout>

#include "base/files.h"
#include "test_registry.h"

namespace {

// As wide as the side panel.
struct SidePanel : QWidget {
  explicit SidePanel(const QString& folder) : tools(new ToolPanel(folder, Language::English)) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tools);
    layout->addWidget(folders);
    folders->setFocusPolicy(Qt::StrongFocus);
    resize(300, 600);
    show();
  }
  QStringList names() {
    QStringList names;
    for (const auto* button : tools->findChildren<QPushButton*>()) names += button->toolTip();
    return names;
  }
  void press(const QString& name) {
    for (auto* button : tools->findChildren<QPushButton*>())
      if (button->toolTip() == name) return QTest::mouseClick(button, Qt::LeftButton);
    QFAIL("no such button");
  }

  ToolPanel* const tools;
  QWidget* const folders = new QWidget;
};

}  // namespace

class ToolPanelTest : public QObject {
  Q_OBJECT
 private slots:
  void each_script_has_a_button() {
    const QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("folder.py"));
    for (const char* name : {"b.py", "A&a.py", "c.PY", ".hidden.py", "notes.txt"})
      QVERIFY(write_file(folder.filePath(name), "print()\n"));
    SidePanel panel(folder.path());
    const QSignalSpy chosen(panel.tools, &ToolPanel::tool_chosen);
    const QStringList fixed{"Open Chrome", "Open Chromium", "Quick Video", "Highlight Keywords"};
    QCOMPARE(panel.names(), fixed);
    QTRY_COMPARE(panel.names(), fixed + QStringList({"A&a", "b"}));
    const auto buttons = panel.tools->findChildren<QPushButton*>();
    QTRY_VERIFY(buttons[4]->isVisible());
    panel.folders->setFocus();
    panel.press("A&a");
    QCOMPARE(panel.focusWidget(), panel.folders);  // whoever types goes on
    QCOMPARE(chosen.value(0).value(0).toString(), folder.filePath("A&a.py"));

    buttons[3]->setFocus();
    QTest::keyClick(buttons[3], Qt::Key_Tab);
    QCOMPARE(panel.focusWidget(), buttons[4]);

    QTest::mousePress(buttons[4], Qt::LeftButton);
    QVERIFY(write_file(folder.filePath("0.py"), ""));
    QTRY_COMPARE(panel.names().size(), 7);
    QTest::mouseRelease(buttons[4], Qt::LeftButton);
    QCOMPARE(chosen.size(), 2);
    QCOMPARE(panel.focusWidget(), buttons[4]);
    QTest::keyClick(buttons[4], Qt::Key_Backtab);
    QCOMPARE(panel.focusWidget()->toolTip(), "0");
    QVERIFY(QFile::remove(folder.filePath("0.py")));

    QVERIFY(QFile::remove(folder.filePath("b.py")));
    QTRY_COMPARE(panel.names(), fixed + QStringList("A&a"));
    QVERIFY(QFile::remove(folder.filePath("A&a.py")));
    panel.tools->renew();
    QTRY_COMPARE(panel.names(), fixed);
  }

  void the_fixed_buttons_each_do_their_own() {
    const QTemporaryDir folder;
    SidePanel panel(folder.path());
    QStringList wanted;
    connect(panel.tools, &ToolPanel::chrome_wanted, this, [&] { wanted += "Open Chrome"; });
    connect(panel.tools, &ToolPanel::chromium_wanted, this, [&] { wanted += "Open Chromium"; });
    connect(panel.tools, &ToolPanel::video_wanted, this, [&] { wanted += "Quick Video"; });
    connect(panel.tools, &ToolPanel::web_highlight_wanted, this,
            [&] { wanted += "Highlight Keywords"; });
    for (const QString& name : panel.names()) panel.press(name);
    QCOMPARE(wanted, panel.names());
  }

  void most_of_the_pane_is_for_the_folders() {
    const QTemporaryDir folder;
    for (int i = 0; i < 100; ++i)
      QVERIFY(write_file(folder.filePath(QString("tool %1.py").arg(i)), ""));
    SidePanel panel(folder.path());
    QTRY_VERIFY(panel.tools->horizontalScrollBar()->maximum() > 0);
    const auto first_column = [&panel] {
      QStringList names;
      for (const auto* button : panel.tools->findChildren<QPushButton*>())
        if (button->x() == 0 && panel.tools->rect().contains(button->geometry()))
          names += button->toolTip();
      return names;
    };
    for (const auto& [height, row_count] : {std::pair(1500, 5), {600, 5}, {240, 2}, {600, 5}}) {
      panel.resize(300, height);
      QCOMPARE(first_column(), panel.names().first(row_count));  // at once: nothing flickers
      QVERIFY(panel.folders->height() > height / 2);
      QVERIFY(!panel.tools->verticalScrollBar()->isVisible());
    }
  }

  void a_new_tool_comes_into_sight() {
    const QTemporaryDir folder;
    for (int i = 0; i < 30; ++i)
      QVERIFY(write_file(folder.filePath(QString("tool %1.py").arg(i)), ""));
    SidePanel panel(folder.path());
    const auto is_in_sight = [&panel](const QString& name) {
      for (const auto* button : panel.tools->findChildren<QPushButton*>())
        if (button->toolTip() == name) return button->visibleRegion() == button->rect();
      return false;
    };
    QTRY_VERIFY(is_in_sight("tool 0"));
    QVERIFY(write_file(folder.filePath("tool 5a.py"), ""));
    panel.tools->renew();
    QTRY_VERIFY(is_in_sight("tool 5a"));
    panel.resize(300, 240);  // the console opens
    QTRY_VERIFY(is_in_sight("tool 5a"));
    QScrollBar& across = *panel.tools->horizontalScrollBar();
    across.triggerAction(QScrollBar::SliderToMinimum);
    panel.resize(300, 600);
    QCoreApplication::processEvents();
    QCOMPARE(across.value(), 0);
  }

  void many_scripts_leave_room_for_the_folders() {
    const QTemporaryDir folder;
    for (int i = 0; i < 100; ++i)
      QVERIFY(write_file(folder.filePath(QString("a script with a long name %1.py").arg(i)), ""));
    SidePanel panel(folder.path());
    QTRY_VERIFY(panel.tools->horizontalScrollBar()->maximum() > 0);
    QVERIFY(panel.folders->height() > 350);
    QCOMPARE(panel.width(), 300);
    QVERIFY(panel.minimumSizeHint().width() < 200);

    const QPoint place(50, 50);
    QWheelEvent wheel(place, panel.tools->mapToGlobal(place), {}, {0, -120}, {}, {}, {}, false);
    QCoreApplication::sendEvent(panel.tools->viewport(), &wheel);
    QVERIFY(panel.tools->horizontalScrollBar()->value() > 0);
  }
};

const AddTest<ToolPanelTest> add("tool_panel_test");
#include "tool_panel_test.moc"
