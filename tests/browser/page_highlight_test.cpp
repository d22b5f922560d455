#include "browser/test_browser.h"
#include "test_registry.h"

// What the script does in a page that it marks.
class PageHighlightTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    browser_ = std::make_unique<TestBrowser>();
    tab_ = browser_->first_tab();
    let_page_ask_for_marks(*browser_, tab_);
    browser_->run_script(tab_, "window.marks = () => " + marks_in_page + R"(;
      window.no_words = { keywords: [], banned: [], confidential: [] };
      window.words = { ...no_words, keywords: [['foo', 3], ['bar', 1]], confidential: ['secret'] };
      window.set_page = (html) => {
        mark_page(no_words);
        document.body.innerHTML = html;
        return document.body.firstElementChild;
      };
      window.with_marks = () => {
        const signs = {
          'playwright-highlight': '[]',
          'playwright-banned-highlight': '{}',
          'playwright-confidential-highlight': '()',
        };
        let result = document.body.textContent;
        for (const { look, text, start } of marks().reverse()) {
          const [left, right] = signs[look.replace(/-\d+$/, '')];
          result = result.slice(0, start) + left + text + right + result.slice(start + text.length);
        }
        return result;
      };
      const all_texts = () => {
        const texts = [];
        const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
        while (walker.nextNode()) texts.push(walker.currentNode);
        return texts;
      };
      window.errors = [];
      window.addEventListener('error', ({ message }) => errors.push(message));
      // What the user sees before, after and at the end.
      window.run_with_marks = async (some_words, script) => {
        const seen = () => document.body.innerText + '|' + document.body.textContent;
        const p = set_page(`<p>foo and more foo, secret</p>
                            <ul><li>bar<li style="display: flex">a foo b<i>c</i></ul>`);
        mark_page(some_words);
        const results = [seen()];
        await script(p, p.firstChild, document.querySelector('ul'), all_texts);
        await new Promise((done) => setTimeout(done));
        results.push(seen());
        mark_page(some_words);
        results.push(seen());
        mark_page(no_words);
        return [...results, document.body.innerHTML, errors.splice(0)];
      };
      0)");
  }
  void cleanupTestCase() { browser_.reset(); }

  void marks_the_words_that_win_data() {
    QTest::addColumn<QString>("words");
    QTest::addColumn<QString>("page");
    QTest::addColumn<QString>("marked");
    QTest::addColumn<QString>("found");  // the counts above 0
    QTest::newRow("each kind, in any letter case")
        << "keywords: [['foo', 1]], banned: ['Bad'], confidential: ['secret']"
        << "Foo, foo: <b>bad SECRET</b>"
        << "[Foo], [foo]: {bad} (SECRET)"
        << "foo 2 Bad 1 secret 1 banned";
    QTest::newRow("as they are written")
        << "keywords: [['c++ (a.b)', 1], ['__proto__', 1], ['', 1]]"
        << "c++ (a.b) c++ (axb) __proto__"
        << "[c++ (a.b)] c++ (axb) [__proto__]"
        << "c++ (a.b) 1 __proto__ 1";
    QTest::newRow("the first of two that overlap") << "keywords: [['bc', 1], ['ab', 1]]"
                                                   << "abc bc"
                                                   << "[ab]c [bc]"
                                                   << "bc 1 ab 1";
    QTest::newRow("the user's order where two begin")
        << "keywords: [['ab', 1], ['abc', 1]], confidential: ['a']"
        << "abc a"
        << "[ab]c (a)"
        << "ab 1 a 1";
    QTest::newRow("a banned word counts under another mark")
        << "keywords: [['foobar', 1]], banned: ['bar']"
        << "foobar"
        << "[foobar]"
        << "foobar 1 banned";
    QTest::newRow("letters with an odd other case")
        << "keywords: [['\u00b5m', 1], ['\u0130', 1], ['stra\u00dfe', 1], ['ks', 1]]"
        << "\u039cM i\u0307 STRASSE STRA\u00dfE \u212a\u017f KS"
        << "[\u039cM] i\u0307 STRASSE [STRA\u00dfE] \u212a\u017f [KS]"
        << "\u00b5m 1 stra\u00dfe 1 ks 1";
    QTest::newRow("nothing that the user writes or that is drawn")
        << "keywords: [['foo', 1]]"
        << "<textarea>foo</textarea><p contenteditable>foo <b>foo</b><i "
           "contenteditable=false>foo</i>"
           "</p><select><option>foo</select><svg><text>foo</text></svg><math><mi>foo</mi></math>"
        << "foofoo foo[foo]foofoofoo"
        << "foo 1";
    QTest::newRow("but banned words count there") << "banned: ['bad']"
                                                  << "<p contenteditable>bad</p>"
                                                  << "bad"
                                                  << "banned";
    QTest::newRow("nothing that nobody reads")
        << "keywords: [['foo', 1]], banned: ['bad']"
        << "<script>'foo bad'</script><style>foo, bad {}</style><noscript>foo bad</noscript>"
        << "'foo bad'foo, bad {}foo bad"
        << "";
  }
  void marks_the_words_that_win() {
    QFETCH(QString, words);
    QFETCH(QString, page);
    QFETCH(QString, marked);
    QFETCH(QString, found);
    run("set_page", page);
    const Json result = browser_->run_script(tab_, "mark_page({...no_words, " + words + "})");
    QCOMPARE(browser_->run_script(tab_, "with_marks()").to_string(), marked);
    QStringList counts;
    for (const char* kind : {"matchCounts", "bannedCounts", "confidentialCounts"})
      for (const auto& [word, count] : result[kind].to_object())
        if (count.to_integer() > 0) counts << word << QString::number(count.to_integer());
    if (result["hasBanned"].to_bool()) counts << "banned";
    QCOMPARE(counts.join(' '), found);
  }

  void the_highest_score_is_red() {
    const auto colours = [this](const QString& scores) {
      run("set_page", "a b c");
      return browser_->run_script(
          tab_, "mark_page({...no_words, keywords: " + scores +
                    "}); marks().map(({ look }) => getComputedStyle(document.body,"
                    "`::highlight(${look})`)).map((style) =>"
                    "style.backgroundColor + style.color)");
    };
    const QString red = "rgb(255, 0, 0)rgb(255, 255, 255)";
    const QString yellow = "rgb(255, 255, 0)rgb(0, 0, 0)";
    QCOMPARE(colours("[['a', 4], ['b', 2], ['c', 0]]"),
             Json(JsonArray{red, "rgb(255, 128, 0)rgb(0, 0, 0)", yellow}));
    QCOMPARE(colours("[['a', 0], ['b', 0], ['c', -1]]"), Json(JsonArray{red, red, yellow}));
  }

  // Scripts keep hold of texts. Whatever they do, the page looks as without marks, and is the same
  // when these have gone.
  void scripts_of_the_page_go_on_working_data() {
    QTest::addColumn<QString>("script");  // of a paragraph, its text and the list behind it
    QTest::newRow("set") << "text.data = 'new foo'";
    QTest::newRow("clear") << "text.data = ''";
    QTest::newRow("append") << "text.data += ' bar'; await 0; text.appendData('!')";
    QTest::newRow("clear if there is something")
        << "if (text.nodeValue !== '') text.nodeValue = ''";
    QTest::newRow("append to the last") << "p.lastChild.nodeValue += ' bar'";
    QTest::newRow("split") << "text.splitText(text.length - 6).data = 'bar'";
    QTest::newRow("go on from a text")
        << "text.nextSibling?.remove(); list.append(text.cloneNode())";
    QTest::newRow("remove") << "p.removeChild(text)";
    QTest::newRow("remove and insert later") << "text.remove(); await 0; list.append(text)";
    QTest::newRow("move") << "list.append(text)";
    QTest::newRow("insert behind")
        << "p.insertBefore(document.createElement('hr'), text.nextSibling)";
    QTest::newRow("insert before") << "p.insertBefore(document.createElement('hr'), text)";
    QTest::newRow("replace") << "text.replaceWith('foo!')";
    QTest::newRow("join") << "p.append('more foo'); p.normalize()";
    QTest::newRow("join all, long after") << "await 0; document.body.normalize()";
    QTest::newRow("change all texts")
        << "for (const each of texts()) each.data = each.data.replace(/o/g, '0')";
    QTest::newRow("change a found text")
        << "for (const each of texts()) if (/cre/.test(each.data)) each.data = "
           "each.data.replace('cre', 'CRE')";
    QTest::newRow("make a link")
        << "const more = texts().find((each) => each.data.includes('more'));"
           "const word = more.splitText(more.data.indexOf('more')); word.splitText(4);"
           "const link = document.createElement('a'); word.replaceWith(link); link.append(word)";
    QTest::newRow("add HTML") << "p.innerHTML += '<b>foo</b>'";
    QTest::newRow("copy") << "list.append(p.cloneNode(true))";
    QTest::newRow("sort") << "list.append(...[...list.children].reverse())";
    QTest::newRow("change what is not in the page")
        << "p.remove(); await 0; text.data = 'bar foo'; await 0; list.append(p)";
    QTest::newRow("empty from the end")
        << "while (p.lastChild) p.lastChild.remove(); await 0; p.append(text)";
    QTest::newRow("empty from the start") << "while (p.firstChild) p.firstChild.remove()";
    QTest::newRow("begin to edit") << "p.contentEditable = true";
    QTest::newRow("allow no changes")
        << "new MutationObserver(() => { if (p.innerHTML !== 'foo') p.innerHTML = 'foo' })"
           ".observe(p, { childList: true, subtree: true }); p.append('!')";
  }
  void scripts_of_the_page_go_on_working() {
    QFETCH(QString, script);
    const auto run_in_page = [&](const QString& words) {
      return browser_->run_script(
          tab_,
          QString("run_with_marks(%1, async (p, text, list, texts) => { %2 })").arg(words, script));
    };
    const Json without_marks = run_in_page("no_words");
    QCOMPARE(without_marks.size(), 5);
    const Json with_marks = run_in_page("words");
    for (int i = 0; i < 5; ++i) QCOMPARE(json_text(with_marks[i]), json_text(without_marks[i]));
  }

  void marks_change_nothing_in_the_page() {
    run("set_page", "<p>a foo b</p><p>bar</p>");
    QCOMPARE(browser_->run_script(tab_, R"((() => {
      const sheet = new CSSStyleSheet();
      document.adoptedStyleSheets = [sheet];
      const observer = new MutationObserver(() => {});
      observer.observe(document, { attributes: true, characterData: true, childList: true,
                                   subtree: true });
      const results = [words, { ...words, banned: ['b'] }, no_words].map((some_words) => {
        mark_page(some_words);
        return with_marks();
      });
      const sheets = document.adoptedStyleSheets;
      return [...results, observer.takeRecords().length, CSS.highlights.size, sheets.length,
              sheets[0] === sheet];
    })())"),
             Json(JsonArray{"a [foo] b[bar]", "a [foo] {b}[bar]", "a foo bbar", 0, 0, 1, true}));
  }

  void right_marks_are_left_alone() {
    run("set_page", "<p>a foo b</p><p>bar</p>");
    QCOMPARE(browser_->run_script(tab_, R"((() => {
      const all_marks = () => [...CSS.highlights].flatMap(([, marks]) => [marks, ...marks]);
      mark_page(words);
      const old_marks = all_marks();
      mark_page(words);
      return [old_marks.length, all_marks().every((mark, i) => mark === old_marks[i])];
    })())"),
             Json(JsonArray{5, true}));
  }

  void marks_come_back_when_the_page_has_put_them_away() {
    run("set_page", "<p>a foo b</p>");
    QCOMPARE(browser_->run_script(tab_, R"((() => {
      mark_page(words);
      document.adoptedStyleSheets = [];
      CSS.highlights.clear();
      mark_page(words);
      return [with_marks(), document.adoptedStyleSheets.length];
    })())"),
             Json(JsonArray{"a [foo] b", 1}));
  }

  void marks_keep_the_selection_data() {
    QTest::addColumn<QString>("select");  // of a paragraph and its text
    QTest::newRow("letters, backwards") << "setBaseAndExtent(text, 14, text, 5)";
    QTest::newRow("all of an element") << "selectAllChildren(p)";
    QTest::newRow("up to an element") << "setBaseAndExtent(text, 5, p, 1)";
  }
  void marks_keep_the_selection() {
    QFETCH(QString, select);
    run("set_page", "<p>one foo two foo three<i>foo</i></p>");
    const Json selected = browser_->run_script(tab_, QString(R"((() => {
      const p = document.querySelector('p');
      const text = p.firstChild;
      const selection = getSelection();
      const ends = () => [String(selection), selection.anchorNode === text, selection.anchorOffset,
                          selection.focusNode === text, selection.focusOffset];
      selection.%1;
      const results = [ends()];
      for (const some_words of [words, { ...words, banned: ['two'] }, words]) {
        mark_page(some_words);
        results.push(String(selection));
      }
      mark_page(no_words);
      return [...results, ends()];
    })())")
                                                         .arg(select));
    QCOMPARE(json_text(selected[4]), json_text(selected[0]));
    for (int i = 1; i < 4; ++i) QCOMPARE(selected[i], selected[0][0]);
  }

  void style_sheets_of_the_page_leave_marks_in_the_line() {
    run("set_page",
        "<style>span, mark { display: block !important; font-size: 90px; color: blue; "
        "margin: 50px } span::before { content: '!' } p { float: left; "
        "-webkit-text-fill-color: transparent }</style><p>foo a foo b foo</p>");
    QCOMPARE(browser_->run_script(tab_, R"((() => {
      const size = () => {
        const { width, height } = document.querySelector('p').getBoundingClientRect();
        return [width, height].map(Math.round).join();
      };
      const old_size = size();
      mark_page(words);
      const look = `::highlight(${marks()[0].look})`;
      return [size() === old_size,
              getComputedStyle(document.querySelector('p'), look).webkitTextFillColor];
    })())"),
             Json(JsonArray{true, "rgb(255, 255, 255)"}));
  }

  void marks_are_not_copied() {
    run("set_page", "<p>a <i>foo</i> b</p>");
    QCOMPARE(browser_->run_script(tab_, R"((async () => {
      mark_page(words);
      getSelection().selectAllChildren(document.querySelector('p'));
      document.dispatchEvent(new ClipboardEvent('copy'));
      await 0;
      const results = [document.querySelector('p').innerHTML, String(getSelection())];
      await new Promise((done) => setTimeout(done));
      return [...results, with_marks()];
    })())"),
             Json(JsonArray{"a <i>foo</i> b", "a foo b", "a [foo] b"}));
  }

  void clicks_reach_the_element_of_the_page() {
    run("set_page", "<a>a foo b</a>");
    QCOMPARE(browser_->run_script(tab_, R"((() => {
      mark_page(words);
      const range = document.createRange();
      range.selectNode(document.querySelector('a').firstChild);
      const { x, y, width, height } = range.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height / 2).tagName;
    })())"),
             Json("A"));
  }

  // A page that renews itself would show its hidden words most of the time.
  void what_the_page_writes_anew_is_marked_at_once() {
    run("set_page", "<p>foo</p><p>secret 1</p>");
    QCOMPARE(browser_->run_script(tab_, R"((async () => {
      const [first, second] = document.querySelectorAll('p');
      const text = second.firstChild;
      mark_page(words);
      first.innerHTML = '<b>bar</b>';
      text.data = 'a secret 2';
      await 0;
      const results = [with_marks()];
      for (const word of [' and', ' foo', ' two']) {
        text.data += word;
        await 0;
      }
      return [...results, with_marks()];
    })())"),
             Json(JsonArray{"[bar]a (secret) 2", "[bar]a (secret) 2 and [foo] two"}));
  }

  // Soon a pass has to come first, and until then the marks would be over other letters.
  void a_page_that_never_rests_has_no_wrong_marks() {
    run("set_page", "<p></p>");
    QCOMPARE(browser_->run_script(tab_, R"((async () => {
      const text = document.querySelector('p').appendChild(new Text('foo'));
      mark_page(words);
      const seen = new Set();
      for (let i = 0; i < 100; ++i) {
        text.data = '-'.repeat(i % 7) + 'foo';
        await 0;
        seen.add(marks().map(({ text }) => text).join());
      }
      mark_page(words);
      return [...seen, with_marks()];
    })())"),
             Json(JsonArray{"foo", "", "-[foo]"}));
  }

 private:
  void run(const QString& function, const QString& text) {
    browser_->run_script(tab_, function + "(" + json_text(text) + "), 0");
  }

  std::unique_ptr<TestBrowser> browser_;
  QString tab_;
};

const AddTest<PageHighlightTest> add("page_highlight_test");
#include "page_highlight_test.moc"
