#include "shell/theme.h"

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
