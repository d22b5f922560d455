#include "assist/checks/lint_report.h"

#include "test_registry.h"

class LintReportTest : public QObject {
  Q_OBJECT
 private slots:
  void a_line_gives_its_tip_data() {
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("tip");  // nothing: none
    QTest::newRow("unused import") << "app.py:3:8: F401 [*] `os` imported but unused"
                                   << "3|8|F401|os|F401 [*] `os` imported but unused";
    QTest::newRow("unquoted name") << "app.py:3:8: F401 imported but unused "
                                   << "3|8|F401|imported but unused|F401 imported but unused";
    QTest::newRow("another code") << "app.py:120:1: E501 Line `a` is too long  "
                                  << "120|1|E501|Line `a` is too long|E501 Line `a` is too long";
    QTest::newRow("colons and blanks in the path")
        << R"(C:\my files:1:2: E1 x\潮.py:3:4: W0612 Unused variable '潮')"
        << "3|4|W0612|Unused variable '潮'|W0612 Unused variable '潮'";
    QTest::newRow("no column") << "app.py:3: E501 Line too long"
                               << "";
    QTest::newRow("no path") << ":3:8: E501 Line too long"
                             << "";
    QTest::newRow("pylint's own form") << "app.py:3:8: E0602: Undefined variable 'a'"
                                       << "";
    QTest::newRow("headline") << "************* Module app"
                              << "";
    QTest::newRow("blank") << ""
                           << "";
  }

  void a_line_gives_its_tip() {
    QFETCH(QString, line);
    QFETCH(QString, tip);
    const QString other = "b.py:1:0: E0602 Undefined variable 'b'";
    const QList<LintTip> tips = parse_lint_output(other + '\n' + line + '\n' + other + '\n');
    QCOMPARE(tips.size(), tip.isEmpty() ? 2 : 3);
    if (tip.isEmpty()) return;
    const LintTip& found = tips[1];
    QCOMPARE(QStringList({QString::number(found.line_number), QString::number(found.char_position),
                          found.tip_type, found.undefined_variable, found.info})
                 .join('|'),
             tip);
  }
};

static const AddTest<LintReportTest> add("lint_report_test");
#include "lint_report_test.moc"
