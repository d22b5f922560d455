#include "bench.h"
#include "browser/test_browser.h"

// Outside the anonymous namespace, where the toolkit's macro would not link.
static QString script_of_marks() {
  Q_INIT_RESOURCE(page_highlight);
  return QString::fromUtf8(*read_file(":/page_highlight.js"));
}

namespace {

// 100,000 words in paragraphs, of which 200 are marked wherever they stand. Tells two median times
// in the page itself: of a pass that finds all marks right, and of a script that reads all texts.
const char times_in_page[] = R"((mark_page) => {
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
  const median_time = (work) => {
    const times = Array.from({ length: 21 }, () => {
      mark_page(words);
      const start = performance.now();
      work();
      return performance.now() - start;
    });
    return times.sort((a, b) => a - b)[10];
  };
  const read_texts = () => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) texts.currentNode.data;
  };
  return [median_time(() => mark_page(words)), median_time(read_texts)];
})";

bool work_in_marked_page() {
  TestBrowser browser;
  const Json times = browser.run_script(browser.first_tab(),
                                        QString("(%1)(%2)").arg(times_in_page, script_of_marks()));
  bool good = times.size() == 2;
  const char* names[] = {"browser/right_marks", "browser/read_marked_texts"};
  for (int i = 0; i < 2; ++i) {
    std::printf("%-28s %9.3f ms", names[i], times[i].to_double());
    good = keeps(times[i].to_double(), 50) && good;
    std::puts(times[i].is_null() ? "  FAILED" : "");
  }
  return good;
}

const AddBenchmark marked_page("browser/marked_page", work_in_marked_page);

}  // namespace
