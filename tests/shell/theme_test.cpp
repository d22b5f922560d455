#include "shell/theme.h"

#include <QLabel>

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

  void the_window_is_dark_and_names_its_folder() {
    apply_theme(*qApp);
    MainWindow window({}, "/home/user/tides/.");
    window.show();
    QVERIFY(QTest::qWaitForWindowExposed(&window));
    QCOMPARE(window.grab().toImage().pixelColor(3, 3), QColor("#2b2b2b"));
    const QList<QLabel*> labels = window.findChildren<QLabel*>();
    QVERIFY(std::any_of(labels.begin(), labels.end(),
                        [](const QLabel* label) { return label->text() == "tides"; }));
  }
};

const AddTest<ThemeTest> add("theme_test");
#include "theme_test.moc"
