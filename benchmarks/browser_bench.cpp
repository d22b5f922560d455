#include "bench.h"
#include "browser/test_browser.h"

// Outside the anonymous namespace, where the toolkit's macro would not link.
static QString script_of_marks() {
  Q_INIT_RESOURCE(page_highlight);
  return QString::fromUtf8(*read_file(":/page_highlight.js"));
}

namespace {

// 100,000 words in paragraphs, of which 200 are marked wherever they stand. Tells the median time
// of a pass that finds all marks right, in the page itself.
const char time_of_pass[] = R"((mark_page) => {
  let seed = 1;
  const random = (limit) => (seed = (seed * 48271) % 2147483647) % limit;
  const word = () =>
    Array.from({ length: 3 + random(7) }, () => String.fromCharCode(97 + random(26))).join('');
  const vocabulary = Array.from({ length: 5000 }, word);
  const paragraph = () =>
    `<p>${Array.from({ length: 20 }, () => vocabulary[random(5000)]).join(' ')}</p>`;
  document.body.innerHTML = Array.from({ length: 5000 }, paragraph).join('');
  const words = {
    keywords: vocabulary.slice(0, 200).map((word, i) => [word, i]),
    banned: [],
    confidential: [],
  };
  mark_page(words);
  if (document.querySelectorAll('mark').length < 2000) return null;
  const times = Array.from({ length: 21 }, () => {
    const start = performance.now();
    mark_page(words);
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[10];
})";

bool pass_over_marked_page() {
  TestBrowser browser;
  const Json time = browser.run_script(browser.first_tab(),
                                       QString("(%1)(%2)").arg(time_of_pass, script_of_marks()));
  std::printf("%-28s %9.3f ms", "browser/right_marks", time.to_double());
  const bool good = keeps(time.to_double(), 50) && !time.is_null();
  std::puts(time.is_null() ? "  FAILED" : "");
  return good;
}

const AddBenchmark right_marks("browser/right_marks", pass_over_marked_page);

}  // namespace
