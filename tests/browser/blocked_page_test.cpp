#include "browser/blocked_page.h"

#include "printed.h"
#include "test_registry.h"

class BlockedPageTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_pages_that_keep_programs_out_data();
  void tells_pages_that_keep_programs_out();
  void reads_a_deeply_nested_page();
};

void BlockedPageTest::tells_pages_that_keep_programs_out_data() {
  QTest::addColumn<QString>("html");
  QTest::addColumn<std::optional<QString>>("title");
  QTest::addColumn<PageVerdict>("verdict");
  QTest::addColumn<QString>("record");  // printed; only its type in most rows
  using Title = std::optional<QString>;
  const Title none;
  const PageVerdict healthy;
  const PageVerdict captcha{true, "Detected third-party or generic captcha element"};

  QTest::newRow("an ordinary page")
      << "<title>Tides</title><div>High at 4</div>" << none << healthy << "";
  QTest::newRow("nothing") << "" << Title("Access denied")
                           << PageVerdict{true, "Page content is empty"}
                           << "{'status': 'blocked', 'type': 'error', "
                              "'detail': 'Page content is empty'}\n";
  QTest::newRow("a given title") << "<p>Tides</p>" << Title("403 Forbidden - nginx")
                                 << PageVerdict{true, "forbidden"}
                                 << "{'status': 'blocked', 'type': 'title_match', "
                                    "'detail': 'Page title contains keyword: forbidden'}\n";
  QTest::newRow("the page's title")
      << "<title>\n 安全验证 </title>" << none << PageVerdict{true, "安全验证"} << "title_match";
  QTest::newRow("an empty title is one")
      << "<title>Robot check</title>" << Title("") << healthy << "";

  QTest::newRow("a captcha's class")
      << "<p class='big g-recaptcha'>" << none << captcha << "captcha_element";
  QTest::newRow("part of a class")
      << "<p class='my-slide-captcha-2'>" << none << captcha << "captcha_element";
  QTest::newRow("a captcha's frame") << "<iframe src='https://x.org/recaptcha/api'></iframe>"
                                     << none << captcha << "captcha_element";
  QTest::newRow("a longer class") << "<p class='g-recaptcha-off'>" << none << healthy << "";

  QTest::newRow("a whole text") << "<div>\n<button> Verify <b>Your</b> Identity\r\n</button>Tides"
                                << none << PageVerdict{true, "Verify Your Identity"}
                                << "{'status': 'blocked', 'type': 'content_exact_match', 'detail': "
                                   "'Tag <button> text exactly matches keyword: "
                                   "Verify Your Identity'}\n";
  QTest::newRow("around other elements") << "<div><p><i>Rate</i> limit</p><!-- 1 --></div>" << none
                                         << PageVerdict{true, "Rate limit"} << "Tag <div>";
  QTest::newRow("in a page that no browser would write")
      << QChar(0) + QString("<table><math><mi><![CDATA[x]]>x</table><a>Rate limit") << none
      << PageVerdict{true, "Rate limit"} << "Tag <a>";
  QTest::newRow("part of a text") << "<span>We are checking your browser, wait</span>" << none
                                  << PageVerdict{false, "checking your browser"}
                                  << "{'status': 'suspicious', 'type': 'imprecise_keyword_match', "
                                     "'reason': 'Content contains a suspicious (imprecise) "
                                     "keyword: \"checking your browser\"'}\n";
  QTest::newRow("the first keyword of the list")
      << "<a>Rate limit of robots</a>" << none << PageVerdict{false, "robot"} << "suspicious";
  QTest::newRow("across elements") << "<a>The rate</a><p>of</p><a>Limit is 4</a>" << none
                                   << PageVerdict{false, "Rate Limit"} << "suspicious";
  QTest::newRow("text that is not looked at")
      << "<body>robot<p>captcha</p>" << none << healthy << "";
  QTest::newRow("text that is not shown")
      << "<div>Tides<script>captcha()</script><style>.robot{}</style><!-- robot -->"
         "<template><b>robot</b></template></div>"
      << none << healthy << "";
}

void BlockedPageTest::tells_pages_that_keep_programs_out() {
  QFETCH(QString, html);
  QFETCH(std::optional<QString>, title);
  QFETCH(QString, record);
  PageVerdict verdict;
  const QString output = printed([&] { verdict = detect_blocked_page(html, title); });
  QTEST(verdict, "verdict");
  QVERIFY2(record.isEmpty() ? output.isEmpty() : output.contains(record), qPrintable(output));
}

void BlockedPageTest::reads_a_deeply_nested_page() {
  const int depth = 300'000;
  const QString page = QString("<span>words ").repeated(depth) + "Retry-After";
  QCOMPARE(detect_blocked_page(page, {}), (PageVerdict{false, "Retry-After"}));
}

const AddTest<BlockedPageTest> add("blocked_page_test");
#include "blocked_page_test.moc"
