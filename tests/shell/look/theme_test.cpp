#include "shell/look/theme.h"

#include <QFileDialog>
#include <QTreeView>

#include "shell/main_window.h"
#include "test_registry.h"

class ThemeTest : public QObject {
  Q_OBJECT
 private slots:
  void every_picture_of_the_style_sheet_exists() {
    apply_theme(*qApp);
    static const QRegularExpression picture("url\\((.*?)\\)");
    int count = 0;
    for (auto all = picture.globalMatch(qApp->styleSheet()); all.hasNext(); ++count) {
      const QString path = all.next().captured(1);
      QVERIFY2(!QIcon(path).pixmap(16).isNull(), qPrintable(path));
    }
    QVERIFY(count > 10);
  }

  void a_list_of_files_cuts_no_text() {
    apply_theme(*qApp);
    const QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("measurements_of_the_whole_year"));
    QFileDialog dialog(nullptr, {}, folder.path());
    dialog.show();
    const auto* list = dialog.findChild<QTreeView*>();
    const QAbstractItemView* view = list;  // which tells what the columns need
    QTRY_COMPARE(list->model()->rowCount(list->rootIndex()), 1);
    for (int column = 0; column < list->model()->columnCount(); ++column)
      if (!list->isColumnHidden(column))
        QTRY_VERIFY(list->columnWidth(column) >= view->sizeHintForColumn(column));
  }

  void the_window_is_dark() {
    apply_theme(*qApp);
    const QTemporaryDir folder;
    MainWindow window(folder.path());
    window.show();
    QVERIFY(QTest::qWaitForWindowExposed(&window));
    const QImage picture = window.grab().toImage();
    QCOMPARE(picture.pixelColor(3, 3), QColor("#333333"));                     // the menus
    QCOMPARE(picture.pixelColor(picture.width() - 3, 99), QColor("#2b2b2b"));  // the desk
  }
};

const AddTest<ThemeTest> add("theme_test");
#include "theme_test.moc"
