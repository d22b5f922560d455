#include "assist/debugging/function_lines_dialogs.h"

#include <QLineEdit>
#include <QScrollArea>

#include "assist/dialog_user.h"

namespace {

using Functions = QList<std::pair<int, QString>>;

// Is asked for lines. A jump takes the keyboard to the code.
struct AskedForLines : DialogUser {
  explicit AskedForLines(const Functions& functions = {{12, "load"}, {48, "save"}, {90, ""}},
                         bool selects = false)
      : DialogUser([&, this](QWidget* parent) {
          const OfferedLines lines{functions, [parent, this](int lineno) {
                                     parent->show();
                                     parent->activateWindow();
                                     jumps += lineno;
                                     return lineno == 90 ? 0 : lineno;
                                   }};
          const auto given = [this](const QString& start_lines, const QString& end_lines) {
            line_ranges += {start_lines, end_lines};
            return !start_lines.contains('x');
          };
          const auto selected = [this](const std::optional<SelectedLines>& lines_or_none) {
            selections += lines_or_none;
          };
          return selects ? select_function_lines_dialog(parent, Language::English, lines, selected)
                         : input_function_lines_dialog(parent, Language::English, {}, lines, given);
        }) {}

  void click_function(const QString& text, Qt::MouseButton mouse_button = Qt::LeftButton) const {
    const QPushButton* clicked = button(text);
    QTest::mouseClick(dialog->windowHandle(), mouse_button, {},
                      clicked->mapTo(dialog.data(), clicked->rect().center()));
  }

  QList<int> jumps;
  QList<std::pair<QString, QString>> line_ranges;
  QList<std::optional<SelectedLines>> selections;
};

}  // namespace

class FunctionLinesDialogsTest : public QObject {
  Q_OBJECT
 private slots:
  void clicked_functions_go_where_the_user_types() {
    const AskedForLines user;
    user.click_function("load 12");
    user.click_function("90");  // could not be shown
    QTRY_VERIFY(user.dialog->isActiveWindow());
    user.press(Qt::Key_Tab);
    user.type("7 ");
    user.click_function("save 48");
    user.click_function("load 12");
    QTRY_VERIFY(user.dialog->isActiveWindow());
    user.press(Qt::Key_Return);
    QCOMPARE(user.jumps, QList({12, 90, 48, 12}));
    QCOMPARE(user.line_ranges, (QList<std::pair<QString, QString>>{{"12", "7 48 12"}}));
    QTRY_VERIFY(!user.dialog);
  }

  void wrong_lines_can_be_corrected() {
    const AskedForLines user;
    user.type("12 x");
    user.press(Qt::Key_Return);
    QCOMPARE(user.line_ranges.size(), 1);
    user.press(Qt::Key_Backspace);
    user.press(Qt::Key_Return);
    QCOMPARE(user.line_ranges.value(1).first, "12 ");
    QTRY_VERIFY(!user.dialog);
  }

  void who_cancels_gives_no_lines() {
    const AskedForLines user;
    user.type("5");
    user.click("Cancel");
    QTRY_VERIFY(!user.dialog);
    QVERIFY(user.line_ranges.isEmpty());
  }

  void functions_are_taken_out_and_put_back() {
    const AskedForLines user({{12, "load"}, {48, "save"}, {90, ""}}, true);
    for (const char* text : {"save 48", "load 12", "90", "save 48"})
      user.click_function(text, Qt::RightButton);
    QCOMPARE(user.jumps, QList<int>());
    user.type("7");
    user.click_function("load 12");
    user.click("Accept");
    QCOMPARE(user.selections.size(), 1);
    QCOMPARE(user.selections[0]->added, "7");
    QCOMPARE(user.selections[0]->removed, QList({12, 90}));
  }

  void a_closed_selection_is_told() {
    const AskedForLines user({}, true);
    user.press(Qt::Key_Escape);
    QCOMPARE(user.selections.size(), 1);
    QVERIFY(!user.selections[0]);
  }

  void many_functions_fit_a_small_screen() {
    Functions functions;
    for (int lineno = 1; lineno <= 100; ++lineno)
      functions += {lineno, QString("long_name_").repeated(20)};
    const AskedForLines user(functions);
    const QSize size = user.dialog->minimumSizeHint();
    QVERIFY2(size.width() < 1000 && size.height() < 400, qPrintable(QString::number(size.width())));
  }
};

const AddTest<FunctionLinesDialogsTest> add("function_lines_dialogs_test");
#include "function_lines_dialogs_test.moc"
