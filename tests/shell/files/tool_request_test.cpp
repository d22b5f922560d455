#include "shell/files/tool_request.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "test_registry.h"

namespace {

// The line in a window, and somebody else there who can have the keyboard.
struct Request : QWidget {
  explicit Request(Language language = Language::English) : request(new ToolRequest(language)) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(request);
    layout->addWidget(other);
    layout->addStretch();
    resize(600, 400);
    show();
    other->setFocus();
    activateWindow();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
  }
  QListWidget* list() const { return findChild<QListWidget*>(); }
  // Those in sight, and behind them the chosen one.
  QString offer() const {
    if (!list() || !list()->isVisible()) return {};
    QStringList beginnings;
    for (int i = 0; i < list()->count(); ++i)
      beginnings += list()->item(i)->text().section('\n', 0, 0);
    return beginnings.join(' ') + QString(" %1").arg(list()->currentRow());
  }

  ToolRequest* const request;
  QLineEdit* const line = request->input_field;
  QLineEdit* const other = new QLineEdit;
};

const QString both = "一个普通问题， @一个爬虫，";

}  // namespace

class ToolRequestTest : public QObject {
  Q_OBJECT
 private slots:
  void what_was_taken_leaves_the_line_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("left");
    QTest::addColumn<bool>("is_sent");
    QTest::newRow("question") << "一个普通问题，why?"
                              << "" << true;
    QTest::newRow("scraper") << "@一个爬虫，news"
                             << "" << true;
    QTest::newRow("other beginning") << "a clock"
                                     << "a clock" << true;
    QTest::newRow("nothing") << ""
                             << "" << false;
    QTest::newRow("beginning alone") << "@一个爬虫， "
                                     << "@一个爬虫， " << false;
  }

  void what_was_taken_leaves_the_line() {
    QFETCH(QString, text);
    Request user;
    const QSignalSpy wanted(user.request, &ToolRequest::tool_wanted);
    user.line->setFocus();
    user.line->setText(text);
    QTest::keyClick(user.line, Qt::Key_Return);
    QTEST(user.line->text(), "left");
    user.line->setText(text);
    QTest::mouseClick(user.request->create_button, Qt::LeftButton);
    QTEST(user.line->text(), "left");
    QCOMPARE(user.focusWidget(), user.line);
    QFETCH(bool, is_sent);
    QCOMPARE(wanted, QList<QVariantList>(is_sent ? 2 : 0, {text}));
  }

  void the_empty_line_offers_how_to_begin() {
    Request user;
    QCOMPARE(user.offer(), "");
    user.line->setFocus();
    const struct {
      int key;
      const char* text;
      QString offer;
    } steps[] = {
        {Qt::Key_Up, "", both + " -1"},      {Qt::Key_Down, "", both + " 0"},
        {Qt::Key_Up, "", both + " -1"},  // Return sends again
        {Qt::Key_Down, "", both + " 0"},     {Qt::Key_Down, "", both + " 1"},
        {Qt::Key_Down, "", both + " 1"},     {Qt::Key_Return, "@一个爬虫，", ""},
        {Qt::Key_A, "@一个爬虫，a", ""},     {Qt::Key_Home, "@一个爬虫，a", ""},
        {Qt::Key_Delete, "一个爬虫，a", ""},
    };
    const QSignalSpy wanted(user.request, &ToolRequest::tool_wanted);
    for (const auto& [key, text, offer] : steps) {
      QTest::keyClick(user.line, Qt::Key(key));
      QCOMPARE(user.line->text(), text);
      QCOMPARE(user.offer(), offer);
    }
    user.line->selectAll();
    QTest::keyClick(user.line, Qt::Key_Backspace);
    QCOMPARE(user.offer(), both + " -1");
    const QRect second = user.list()->visualItemRect(user.list()->item(1));
    QTest::mouseClick(user.list()->viewport(), Qt::LeftButton, {}, second.center());
    QTest::keyClicks(user.focusWidget(), "news");
    QCOMPARE(user.line->text(), "@一个爬虫，news");
    QVERIFY(wanted.isEmpty());
  }

  void who_creates_nothing_learns_how_to_begin() {
    Request user;
    QTest::mouseClick(user.request->create_button, Qt::LeftButton);
    QCOMPARE(user.focusWidget(), user.line);
    QCOMPARE(user.offer(), both + " -1");
    QTest::keyClick(user.line, Qt::Key_Escape);
    QTest::keyClick(user.line, Qt::Key_Return);
    QCOMPARE(user.offer(), both + " -1");
  }

  void a_wish_without_a_beginning_gets_one() {
    Request user;
    const QSignalSpy wanted(user.request, &ToolRequest::tool_wanted);
    user.line->setFocus();
    QTest::keyClicks(user.line, "a clock");
    QTest::keyClick(user.line, Qt::Key_Return);
    QCOMPARE(user.offer(), both + " -1");
    QTest::keyClick(user.line, Qt::Key_Down);
    QTest::keyClick(user.line, Qt::Key_Return);
    QCOMPARE(user.offer(), "");
    QTest::keyClicks(user.line, "s");
    QTest::keyClick(user.line, Qt::Key_Return);
    QCOMPARE(wanted, QList<QVariantList>({{"a clock"}, {"一个普通问题，a clocks"}}));
    QCOMPARE(user.line->text(), "");
  }

  void the_offer_goes_when_the_user_does_something_else() {
    Request user;
    const auto begin = [&user] {
      user.line->clear();
      user.other->setFocus();
      user.line->setFocus();
      return user.offer();
    };
    QCOMPARE(begin(), both + " -1");
    QTest::keyClick(user.line, Qt::Key_Escape);
    QCOMPARE(user.offer(), "");
    QCOMPARE(begin(), both + " -1");
    QTest::keyClicks(user.line, "x");
    QCOMPARE(user.offer(), "");
    QCOMPARE(begin(), both + " -1");
    QTest::keyClick(user.line, Qt::Key_Tab);
    QCOMPARE(user.focusWidget(), user.request->create_button);
    QCOMPARE(user.offer(), "");
    QCOMPARE(begin(), both + " -1");
    QWidget other_window;
    other_window.show();
    other_window.activateWindow();
    QTRY_COMPARE(user.offer(), "");
    user.activateWindow();
    QTRY_VERIFY(user.line->hasFocus());
    QCOMPARE(user.offer(), "");
    QTest::mouseClick(user.line, Qt::LeftButton);
    QCOMPARE(user.offer(), both + " -1");
  }

  void the_offer_is_whole() {
    for (const Language language : {Language::English, Language::Chinese}) {
      Request user(language);
      user.line->setFocus();
      QVERIFY(user.rect().contains(user.list()->geometry()));
      const QRect room = user.list()->viewport()->rect();
      for (int i = 0; i < user.list()->count(); ++i) {
        const QRect row = user.list()->visualItemRect(user.list()->item(i));
        QVERIFY(room.contains(row));
        QVERIFY(row.width() >= user.list()->sizeHintForColumn(0));
      }
    }
  }
};

const AddTest<ToolRequestTest> add("tool_request_test");
#include "tool_request_test.moc"
