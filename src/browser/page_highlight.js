// One pass over the page: marks the words and tells how often each was found.
//
// The browser paints the marks over the letters, and the page stays as it is: for its own scripts,
// for what the user types, selects and copies, and for programs that read it.
(data) => {
  const unread_places = 'script, style, noscript, template, iframe, noembed, noframes';
  const fields = 'textarea, select, datalist';

  // Makes the same of all letters that a pattern without regard to case takes for the same.
  const fold_case = (text) =>
    text.replace(/\s+/g, ' ').replace(/[^]/g, (letter) => {
      const upper = letter.toUpperCase();
      const is_other_letter = upper.length > 1 || (letter >= '\x80' && upper < '\x80');
      return is_other_letter ? letter : upper;
    });

  const pattern_of = (words, flags) => {
    const literals = words.map((word) => word.replace(/[-[\]\/{}()*+?.\\^$|]/g, '\\$&').replace(/\s+/g, '\\s+'));
    return new RegExp(literals.join('|') || '(?!)', flags);
  };

  const look = (name, background, color) => ({ name, background, color });
  const banned_look = look('playwright-banned-highlight', 'black', 'white');
  const confidential_look = look('playwright-confidential-highlight', 'lightgray', 'lightgray');
  const keyword_look = (score, max_score) => {
    const intensity = score === max_score ? 1 : max_score > 0 ? score / max_score : 0;
    const green = Math.round(255 * (1 - intensity));
    const color = intensity > 0.5 ? 'white' : 'black';
    return look(`playwright-highlight-${green}`, `rgb(255, ${green}, 0)`, color);
  };
  const rule_of = ({ name, background, color }) =>
    `::highlight(${name}) { background-color: ${background}; color: ${color}; text-shadow: none;
                            -webkit-text-fill-color: ${color} }`;

  // In the order in which they win where several begin.
  const read_words = ({ keywords, banned, confidential }) => {
    const max_score = keywords.reduce((max, [, score]) => Math.max(max, score), -Infinity);
    const word = (text, counts, look) => ({ text, counts, look });
    const list = [
      ...keywords.map(([text, score]) => word(text, 'matchCounts', keyword_look(score, max_score))),
      ...banned.map((text) => word(text, 'bannedCounts', banned_look)),
      ...confidential.map((text) => word(text, 'confidentialCounts', confidential_look)),
    ].filter(({ text }) => text.trim() !== '');
    return {
      list,
      pattern: pattern_of(list.map(({ text }) => text), 'gi'),
      banned_pattern: pattern_of(banned.filter((text) => text.trim() !== ''), 'i'),
      by_text: new Map(list.map((word) => [fold_case(word.text), word]).reverse()),
    };
  };

  const texts_in = (node) => {
    if (node.nodeType === Node.TEXT_NODE) return [node];
    const texts = [];
    const walker = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) texts.push(walker.currentNode);
    return texts;
  };

  const can_be_marked = (parent) =>
    parent instanceof HTMLElement && !parent.isContentEditable && !parent.closest(fields);

  const make_highlighter = () => {
    let words_key = '';
    let words = null;
    let notes = null;  // for each text what it says and what was found in it
    const marked_texts = new Map();  // with the note whose words are marked
    const marks = new Map();  // all that look the same, by the name of their look
    const styles = new CSSStyleSheet();
    let time_until_pass = 0;  // in milliseconds, for what the page writes in between

    // Also those that an earlier run of this program has left.
    const put_all_marks_away = () => {
      for (const name of [...CSS.highlights.keys()])
        if (name.startsWith('playwright-')) CSS.highlights.delete(name);
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter(
        ({ cssRules }) => !cssRules[0]?.cssText.startsWith('::highlight(playwright-'),
      );
    };

    const set_words = (new_words) => {
      const key = JSON.stringify(new_words);
      if (key === words_key) return;
      words_key = key;
      put_all_marks_away();
      words = read_words(new_words);
      notes = new WeakMap();
      marked_texts.clear();
      marks.clear();
      const looks = new Map(words.list.map(({ look }) => [look.name, look]));
      for (const name of looks.keys()) marks.set(name, new Highlight());
      styles.replaceSync([...looks.values()].map(rule_of).join('\n'));
    };

    // Scripts of the page may have put away what they do not know.
    const show_all_marks = () => {
      for (const [name, highlight] of marks)
        if (CSS.highlights.get(name) !== highlight) CSS.highlights.set(name, highlight);
      if (!document.adoptedStyleSheets.includes(styles)) document.adoptedStyleSheets.push(styles);
    };

    const find_words = (text) => {
      const said = text.data;
      if (said.search(words.pattern) < 0) return [];  // most texts, and quicker than matchAll()
      return [...said.matchAll(words.pattern)].map(({ 0: match, index }) => ({
        word: words.by_text.get(fold_case(match)),
        range: new StaticRange({
          startContainer: text,
          startOffset: index,
          endContainer: text,
          endOffset: index + match.length,
        }),
      }));
    };

    const look_at = (text) => {
      const said = text.data;
      const old = notes.get(text);
      if (old?.said === said) return old;
      const has_banned = words.banned_pattern.test(said);
      const note = { said, matches: find_words(text), has_banned };
      notes.set(text, note);
      return note;
    };

    const unmark = (text) => {
      for (const { word, range } of marked_texts.get(text)?.matches ?? [])
        marks.get(word.look.name).delete(range);
      marked_texts.delete(text);
    };

    const mark = (text, note) => {
      if (marked_texts.get(text) === note) return;
      unmark(text);
      for (const { word, range } of note.matches) marks.get(word.look.name).add(range);
      marked_texts.set(text, note);
    };

    const count_words = () => {
      const result = { title: document.title, hasBanned: false };
      for (const name of ['matchCounts', 'bannedCounts', 'confidentialCounts'])
        result[name] = Object.create(null);
      for (const { counts, text } of words.list) result[counts][text] = 0;
      return result;
    };

    const mark_words_in = (nodes) => {
      const result = count_words();
      for (const text of new Set(nodes.flatMap(texts_in))) {
        const note = look_at(text);
        const is_read = note.matches.length > 0 && !text.parentNode.closest(unread_places);
        if (is_read) result.hasBanned ||= note.has_banned;
        if (is_read && can_be_marked(text.parentNode)) {
          for (const { word } of note.matches) ++result[word.counts][word.text];
          mark(text, note);
        } else {
          unmark(text);
        }
      }
      return result;
    };

    // What the page renews all the time would be without marks most of the time. But it may be much,
    // so this takes a tenth of the time at most.
    const observer = new MutationObserver((records) => {
      for (const { target } of records) unmark(target);  // the letters are others now
      if (time_until_pass <= 0) return;
      const start = performance.now();
      const new_nodes = records.flatMap(({ type, target, addedNodes }) =>
        type === 'characterData' ? [target] : [...addedNodes],
      );
      mark_words_in(new_nodes.filter((node) => document.body.contains(node)));
      time_until_pass -= 1 + performance.now() - start;
    });

    const make_pass = (new_words) => {
      observer.disconnect();
      set_words(new_words);
      if (words.list.length === 0 || !document.body) return count_words();
      show_all_marks();
      for (const text of marked_texts.keys()) if (!text.isConnected) unmark(text);
      const result = mark_words_in([document.body]);
      time_until_pass = 50;
      observer.observe(document.body, { characterData: true, childList: true, subtree: true });
      // The browser keeps the page, and shows it again when the marks may be off.
      addEventListener('pagehide', remove_marks);
      return result;
    };
    const remove_marks = () => make_pass({ keywords: [], banned: [], confidential: [] });
    return make_pass;
  };

  globalThis.highlight_page ??= make_highlighter();
  return globalThis.highlight_page(data);
}
