#include "bench.h"
#include "browser/test_browser.h"

namespace {

// 100,000 words in paragraphs, of which 200 are marked wherever they stand. Tells two median times
// in the page itself: of a pass that finds all marks right, and from one picture to the next while
// a text of the page changes.
const char times_in_page[] = R"((async () => {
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
  if ([...CSS.highlights.values()].reduce((sum, { size }) => sum + size, 0) < 2000) return null;
  const median_time = async (work) => {
    const times = [];
    while (times.length < 21) {
      const start = performance.now();
      await work();
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[10];
  };
  const change_text = () => {
    document.body.firstChild.firstChild.data += '.';
    return new Promise(requestAnimationFrame);
  };
  return [await median_time(() => mark_page(words)), await median_time(change_text)];
})())";

bool work_in_marked_page() {
  TestBrowser browser;
  let_page_ask_for_marks(browser, browser.first_tab());
  const Json times = browser.run_script(browser.first_tab(), times_in_page);
  bool good = times.size() == 2;
  const char* names[] = {"browser/right_marks", "browser/change_marked_page"};
  for (int i = 0; i < 2; ++i) {
    std::printf("%-28s %9.3f ms", names[i], times[i].to_double());
    good = keeps(times[i].to_double(), 50) && good;
    std::puts(times[i].is_null() ? "  FAILED" : "");
  }
  return good;
}

const AddBenchmark marked_page("browser/marked_page", work_in_marked_page);

}  // namespace
