/*
 * Checks three functions that turn HTML into something shorter: simplify_html gives indented
 * lines, unified_text_diff the lines that are new between two such lists, and css_selector_of a
 * selector for each text it can name. Two of the tests take their rows from the function of the
 * same name with _data.
 */
#include "browser/page_html.h"

#include "test_registry.h"

class PageHtmlTest : public QObject {
  Q_OBJECT
 private slots:
  void a_page_is_simplified_data();
  void a_page_is_simplified();
  void new_lines_are_found();
  void each_text_has_a_selector_data();
  void each_text_has_a_selector();
};

void PageHtmlTest::a_page_is_simplified_data() {
  QTest::addColumn<QString>("html");
  QTest::addColumn<QStringList>("lines");
  QTest::newRow("nothing") << "" << QStringList();
  // Names come out in lower case and values in double quotes, with inner quotes escaped. An input
  // can have no content, so no closing line follows.
  QTest::newRow("only kept attributes")
      << "<INPUT data-a=1 Placeholder='a \"b\"' style='c' aria-label=d onclick=e>"
      << QStringList{"<input placeholder=\"a &quot;b&quot;\" aria-label=\"d\">"};
  // Each level is indented by one blank. The drawing leaves a placeholder, which splits the text
  // into two lines.
  QTest::newRow("what is hidden goes")
      << "<div>a<!-- b --><script>c</script><noscript>d</noscript><svg><g>e</g></svg>f &lt; g</div>"
      << QStringList{"<div>", " a", " [SVG]", " f &lt; g", "</div>"};
  QTest::newRow("resource hints")
      << "<link rel='preload x' href=a><link rel=icon href=b><link rel=stylesheet>"
      << QStringList{"<link href=\"b\">", "<link>"};
  // The unfinished tag still counts as an element, and all that is open gets closed.
  QTest::newRow("a tag that breaks off")
      << "<ul><li><a b='" << QStringList{"<ul>", " <li>", "  <a>", "  </a>", " </li>", "</ul>"};
  // No tbody is added here, unlike in the selectors below.
  QTest::newRow("no elements that the page leaves out")
      << "<table><tr><td>a</table>"
      << QStringList{"<table>", " <tr>", "  <td>", "   a", "  </td>", " </tr>", "</table>"};
}

void PageHtmlTest::a_page_is_simplified() {
  QFETCH(QString, html);
  const SimplifiedHtml page = simplify_html(html);
  QTEST(page.lines, "lines");
  // The text holds the same lines. For an empty page split() would give one empty part, hence the
  // flag.
  QCOMPARE(page.text.split('\n', Qt::SkipEmptyParts), page.lines);
}

void PageHtmlTest::new_lines_are_found() {
  // Lines come back trimmed, and the removed "b" is not reported. Neither is "++d", which with a
  // diff's plus before it would look like a "+++" header.
  QCOMPARE(unified_text_diff({"a", "b", "c"}, {"a", " B ", "c", "", "++d", "-e"}),
           (QStringList{"B", "", "-e"}));
  QCOMPARE(unified_text_diff({"a"}, {"a"}), QStringList());
}

void PageHtmlTest::each_text_has_a_selector_data() {
  QTest::addColumn<QString>("html");
  QTest::addColumn<QStringList>("selectors");
  QTest::newRow("below an id") << "<div id=main><p>Hello</p></div>"
                               << QStringList{"Hello: #main > p"};
  QTest::newRow("neighbours") << "<ul><li>aa</li><li>bb</li></ul>"
                              << QStringList{"aa: ul > li:nth-of-type(1)",
                                             "bb: ul > li:nth-of-type(2)"};
  // A name can't start with a digit, so "2x" becomes \32, the code of "2" in hexadecimal, and a
  // blank that ends the escape. The generated-looking class is left out.
  QTest::newRow("classes") << "<button class='btn _x1Ab2c md:flex 2x'>aa</button>"
                           << QStringList{"aa: button.btn.md\\:flex.\\32 x"};
  QTest::newRow("other characters in an id")
      << "<p id='a.b c'>aa</p><p id='-1'>bb</p><p id='名'>cc</p><p id='-'>dd</p>"
      << QStringList{"aa: #a\\.b\\ c", "bb: #-\\31 ", "cc: #名", "dd: #\\-"};
  // Only the first "aa" is listed. Text directly in the body, the single letter and the style
  // sheet get no selector.
  QTest::newRow("texts that have none")
      << "<body>in the body<b>x</b><i> aa </i><u>aa</u><style>b {}</style>" << QStringList{"aa: i"};
  QTest::newRow("in the head") << "<html><head><title>aa</title>"
                               << QStringList{"aa: html > head > title"};
  // Browsers insert a tbody into such a table, so a path with ">" has to name it.
  QTest::newRow("in a table") << "<table><tr><td>aa<tr><th>bb</table>"
                              << QStringList{"aa: table > tbody > tr:nth-of-type(1) > td",
                                             "bb: table > tbody > tr:nth-of-type(2) > th"};
}

void PageHtmlTest::each_text_has_a_selector() {
  QFETCH(QString, html);
  QStringList selectors;
  for (const auto& [text, selector] : css_selector_of(html)) selectors += text + ": " + selector;
  QTEST(selectors, "selectors");
}

const AddTest<PageHtmlTest> add("page_html_test");
#include "page_html_test.moc"
