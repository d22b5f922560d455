#include "shell/tool_panel.h"

#include <QPushButton>
#include <QScrollBar>
#include <QVBoxLayout>

#include "base/files.h"
#include "test_registry.h"

namespace {

// As wide as the side panel.
struct SidePanel : QWidget {
  explicit SidePanel(const QString& folder) : tools(new ToolPanel(folder)) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tools);
    layout->addWidget(folders);
    resize(300, 600);
    show();
  }
  QStringList names() {
    QStringList names;
    for (const auto* button : tools->findChildren<QPushButton*>()) names += button->toolTip();
    return names;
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
    QTRY_COMPARE(panel.names(), QStringList({"A&a", "b"}));
    QVERIFY(panel.tools->isVisible());
    QTest::mouseClick(panel.tools->findChild<QPushButton*>(), Qt::LeftButton);
    QCOMPARE(chosen.value(0).value(0).toString(), folder.filePath("A&a.py"));

    QVERIFY(QFile::remove(folder.filePath("b.py")));
    panel.tools->renew();
    QTRY_COMPARE(panel.names(), QStringList("A&a"));
    const auto* button = panel.tools->findChild<QPushButton*>();
    QTRY_VERIFY(panel.tools->height() < 2 * button->height());
    QVERIFY(QFile::remove(folder.filePath("A&a.py")));
    panel.tools->renew();
    QTRY_VERIFY(panel.tools->isHidden());
    QTRY_COMPARE(panel.folders->y(), panel.layout()->contentsRect().y());
  }

  void many_scripts_leave_room_for_the_folders() {
    const QTemporaryDir folder;
    for (int i = 0; i < 100; ++i)
      QVERIFY(write_file(folder.filePath(QString("a script with a long name %1.py").arg(i)), ""));
    SidePanel panel(folder.path());
    QTRY_VERIFY(panel.tools->isVisible());
    QTRY_VERIFY(panel.folders->y() > 100);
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
