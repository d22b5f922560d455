// One pass over the page: marks the words, or finds that their marks are right already.
//
// The page's scripts hold on to their text nodes, change them and remove them. So a text with marks
// stays in its place, but empty; an element of ours behind it, its copy, says the same with the
// marks. As soon as the page touches the text, the copy goes.
(data) => {
  const copy_class = 'playwright-highlight-copy';
  const unread_places = 'script, style, noscript, template, iframe, noembed, noframes';
  const fields = 'textarea, select, datalist';

  // Makes the same of all letters that a pattern without regard to case takes for the same.
  const fold_case = (text) =>
    text.replace(/[^]/g, (letter) => {
      const upper = letter.toUpperCase();
      const is_other_letter = upper.length > 1 || (letter >= '\x80' && upper < '\x80');
      return is_other_letter ? letter : upper;
    });

  const pattern_of = (words, flags) => {
    const literals = words.map((word) => word.replace(/[-[\]\/{}()*+?.\\^$|]/g, '\\$&'));
    return new RegExp(literals.join('|') || '(?!)', flags);
  };

  const keyword_colours = (score, max_score) => {
    const intensity = score === max_score ? 1 : max_score > 0 ? score / max_score : 0;
    const green = Math.round(255 * (1 - intensity));
    return [`rgb(255, ${green}, 0)`, intensity > 0.5 ? 'white' : 'black'];
  };

  // Style sheets of the page may speak of our elements, too. But the text runs as it did, and the
  // page's scripts hear of clicks on their own elements only.
  const plain_style = {
    'display': 'inline',
    'position': 'static',
    'float': 'none',
    'flex': 'initial',
    'width': 'auto',
    'margin': '0',
    'border': '0',
    'padding': '0',
    'background': 'none',
    'color': 'inherit',
    'font': 'inherit',
    'letter-spacing': 'inherit',
    'text-transform': 'inherit',
    'text-decoration': 'none',
    'white-space': 'inherit',
    'visibility': 'inherit',
    'opacity': '1',
    'pointer-events': 'none',
  };

  const make_element = (tag, class_name, style) => {
    const element = document.createElement(tag);
    element.className = class_name;
    element.style.cssText = Object.entries({ ...plain_style, ...style })
      .map(([name, value]) => `${name}: ${value} !important`)
      .join('; ');
    return element;
  };

  const make_mark = (class_name, [background, color]) => {
    const style = { background, color, 'padding': '0 2px', 'border-radius': '2px' };
    return make_element('mark', class_name, style);
  };

  // In the order in which they win where several begin. Each has a mark to be copied, which is much
  // quicker than to make one.
  const read_words = ({ keywords, banned, confidential }) => {
    const max_score = keywords.reduce((max, [, score]) => Math.max(max, score), -Infinity);
    const words = [
      ...keywords.map(([text, score]) => ({
        text,
        counts: 'matchCounts',
        mark: make_mark('playwright-highlight', keyword_colours(score, max_score)),
      })),
      ...banned.map((text) => ({
        text,
        counts: 'bannedCounts',
        mark: make_mark('playwright-banned-highlight', ['black', 'white']),
      })),
      ...confidential.map((text) => ({
        text,
        counts: 'confidentialCounts',
        mark: make_mark('playwright-confidential-highlight', ['lightgray', 'lightgray']),
      })),
    ].filter(({ text }) => text !== '');
    return {
      list: words,
      pattern: pattern_of(words.map(({ text }) => text), 'gi'),
      banned_pattern: pattern_of(banned.filter((text) => text !== ''), 'i'),
      by_text: new Map(words.map((word) => [fold_case(word.text), word]).reverse()),
    };
  };

  const texts_in = (node) => {
    if (node.nodeType === Node.TEXT_NODE) return [node];
    const texts = [];
    const walker = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) texts.push(walker.currentNode);
    return texts;
  };

  const make_highlighter = () => {
    let words_key = '';
    let words = null;
    // For a text of the page what it says and what was found in it; for the nodes of a copy the text
    // to which they belong.
    const notes = new WeakMap();
    const marked_texts = new Set();
    let pass_number = 0;
    let time_until_pass = 0;  // in milliseconds, for what the page writes in between

    // One element for all pieces, or a flexible box would take each for a column.
    const empty_copy = make_element('span', copy_class, {});
    const make_copy = (text, matches) => {
      const copy = empty_copy.cloneNode();
      let end = 0;
      for (const { start, length, word } of matches) {
        if (start > end) copy.append(text.slice(end, start));
        end = start + length;
        const mark = word.mark.cloneNode();
        mark.textContent = text.slice(start, end);
        copy.append(mark);
      }
      if (end < text.length) copy.append(text.slice(end));
      copy.append('');  // goes when the page joins its texts, and so tells of it
      return copy;
    };

    // An end of the selection as a text of the page and the number of letters before it.
    const place_in_text = (node, offset) => {
      const text = notes.get(node)?.owner ?? node;
      if (text?.nodeType !== Node.TEXT_NODE) return null;
      const range = document.createRange();
      range.setStart(notes.get(text)?.copy ?? text, 0);
      range.setEnd(node, offset);
      return [text, range.toString().length];
    };

    const place_in_page = ([text, length]) => {
      const copy = notes.get(text)?.copy;
      if (!copy) return [text, length];
      const pieces = document.createTreeWalker(copy, NodeFilter.SHOW_TEXT);
      while (pieces.nextNode() && length > pieces.currentNode.length)
        length -= pieces.currentNode.length;
      return [pieces.currentNode, length];
    };

    // The user's selection holds the same letters after a change of marks.
    const keep_selection = (change) => {
      const selection = getSelection();
      const ends = [
        [selection.anchorNode, selection.anchorOffset],
        [selection.focusNode, selection.focusOffset],
      ];
      const places = ends.map((end) => place_in_text(...end));
      change();
      const new_ends = ends.map((end, i) => (places[i] ? place_in_page(places[i]) : end));
      const is_same = (end, i) => end[0] === ends[i][0] && end[1] === ends[i][1];
      if (!new_ends.every(is_same)) selection.setBaseAndExtent(...new_ends[0], ...new_ends[1]);
    };

    const forget_copy = (text) => {
      notes.get(text).copy = null;
      marked_texts.delete(text);
    };

    const show_text = (text) => {
      const { copy, said } = notes.get(text);
      text.data = said;
      copy.remove();
      forget_copy(text);
    };

    const show_copy = (text, copy) => {
      const note = notes.get(text);
      note.copy?.remove();
      text.data = '';
      text.after(copy);
      note.copy = copy;
      marked_texts.add(text);
      const nodes = document.createTreeWalker(copy);
      do notes.set(nodes.currentNode, { owner: text });
      while (nodes.nextNode());
    };

    // A script of the page has gone through all texts, also through ours: what it made of them counts.
    const accept_copy = (text) => {
      const { copy } = notes.get(text);
      for (const mark of copy.querySelectorAll('mark'))
        if (notes.get(mark)?.owner === text) mark.replaceWith(...mark.childNodes);
      copy.normalize();
      if (copy.childElementCount > 0) {
        copy.replaceWith(...copy.childNodes);
      } else {
        if (!text.parentNode) copy.before(text);
        text.data = copy.textContent;
        copy.remove();
      }
      forget_copy(text);
    };

    const marked_texts_in = (node) =>
      node instanceof Element
        ? [...node.getElementsByClassName(copy_class)].map((copy) => notes.get(copy)?.owner)
        : [node];

    // Returns what the page has added or written.
    const follow_page = (records) => {
      const written_texts = new Set();
      const added_nodes = [];
      const removed_texts = new Set();
      const texts_before_changes = new Set();
      const changed_copies = new Set();
      for (const { type, target, addedNodes, removedNodes, previousSibling } of records) {
        const owner = notes.get(target)?.owner;
        if (owner) changed_copies.add(owner);
        else if (type === 'characterData') written_texts.add(target);
        else {
          added_nodes.push(...addedNodes);
          for (const node of removedNodes)
            for (const text of marked_texts_in(node)) removed_texts.add(text);
          texts_before_changes.add(previousSibling);
        }
      }
      const is_marked = (text) => marked_texts.has(text);
      [...changed_copies].filter(is_marked).forEach(accept_copy);
      for (const text of [...written_texts].filter(is_marked)) {
        notes.get(text).copy.remove();
        forget_copy(text);
      }
      for (const text of [...removed_texts, ...texts_before_changes].filter(is_marked)) {
        const { copy } = notes.get(text);
        if (text.isConnected && text.nextSibling === copy) continue;
        if (copy.parentNode || removed_texts.has(text)) show_text(text);
        else forget_copy(text);  // the page has removed all that it saw of this text
      }
      return [...written_texts, ...added_nodes];
    };

    // The page has copied its elements with our marks, or an earlier run of this program left them.
    const remove_strange_copies = (node) => {
      for (const copy of [...node.getElementsByClassName(copy_class)]) {
        if (notes.has(copy)) continue;
        const text = copy.previousSibling;
        if (text?.nodeType === Node.TEXT_NODE && text.data === '') {
          text.data = copy.textContent;
          copy.remove();
        } else {
          copy.replaceWith(copy.textContent);
        }
      }
    };

    const find_words = (text) => {
      if (text.search(words.pattern) < 0) return [];  // most texts, and quicker than matchAll()
      return [...text.matchAll(words.pattern)].map(({ 0: match, index }) => ({
        start: index,
        length: match.length,
        word: words.by_text.get(fold_case(match)),
      }));
    };

    const look_at = (text) => {
      const old = notes.get(text);
      if (old?.owner) return old;
      const said = old?.copy ? old.said : text.data;
      if (old?.said === said && old.words === words) return old;
      const has_grown = old !== undefined && old.said !== said && said.startsWith(old.said);
      const note = {
        said,
        words,
        matches: find_words(said),
        has_banned: words.banned_pattern.test(said),
        copy: old?.copy,
        is_right: false,
        rests_in_pass: has_grown ? pass_number + 2 : 0,
      };
      notes.set(text, note);
      return note;
    };

    const can_be_marked = (parent) =>
      parent instanceof HTMLElement && !parent.isContentEditable && !parent.closest(fields);

    const count_words = () => {
      const result = { title: document.title, hasBanned: false };
      for (const name of ['matchCounts', 'bannedCounts', 'confidentialCounts'])
        result[name] = Object.create(null);
      for (const { counts, text } of words.list) result[counts][text] = 0;
      return result;
    };

    // Changes nothing yet: after each change the browser would have to work out the styles anew.
    const look_through = (texts) => {
      const result = count_words();
      const wrong_texts = [];
      for (const text of texts) {
        const note = look_at(text);
        if (note.owner || !(note.matches.length > 0 || note.has_banned || note.copy)) continue;
        const parent = text.parentNode;
        if (parent.closest(unread_places)) continue;
        result.hasBanned ||= note.has_banned;
        const is_markable = note.matches.length > 0 && can_be_marked(parent);
        if (is_markable) for (const { word } of note.matches) ++result[word.counts][word.text];
        // What the page is still writing on is left alone until it rests.
        const wants_marks = is_markable && note.rests_in_pass <= pass_number;
        if (wants_marks ? !note.copy || !note.is_right : note.copy)
          wrong_texts.push([text, wants_marks]);
      }
      return { result, wrong_texts };
    };

    const mark_text = (text, wants_marks) => {
      const note = notes.get(text);
      if (!wants_marks) return show_text(text);
      const copy = make_copy(note.said, note.matches);
      if (!note.copy?.isEqualNode(copy)) show_copy(text, copy);
      note.is_right = true;
    };

    const mark_words_in = (nodes) => {
      const { result, wrong_texts } = look_through(new Set(nodes.flatMap(texts_in)));
      if (wrong_texts.length > 0)
        keep_selection(() => wrong_texts.forEach((wrong) => mark_text(...wrong)));
      observer.takeRecords();
      return result;
    };

    // What the page renews all the time would be without marks most of the time. But it may be much,
    // or the page may fight against our changes, so this takes a tenth of the time at most.
    const observer = new MutationObserver((records) => {
      const new_nodes = follow_page(records);
      if (time_until_pass <= 0) return observer.takeRecords();
      const start = performance.now();
      new Set(new_nodes.map((node) => node.parentElement ?? document)).forEach(remove_strange_copies);
      mark_words_in(new_nodes.filter((node) => document.body.contains(node)));
      time_until_pass -= 1 + performance.now() - start;
    });

    const set_words = (new_words) => {
      const key = JSON.stringify(new_words);
      if (key === words_key) return;
      words_key = key;
      words = read_words(new_words);
    };

    return (new_words) => {
      ++pass_number;
      time_until_pass = 50;
      follow_page(observer.takeRecords());
      remove_strange_copies(document);
      set_words(new_words);
      if (words.list.length > 0 && document.body) {
        observer.observe(document.body, { characterData: true, childList: true, subtree: true });
        return mark_words_in([document.body]);
      }
      if (marked_texts.size > 0) keep_selection(() => marked_texts.forEach(show_text));
      observer.disconnect();
      return count_words();
    };
  };

  if (!globalThis.highlight_page) {
    globalThis.highlight_page = make_highlighter();
    // The browser may keep the page as it is now and show it again on the way back.
    const no_words = { keywords: [], banned: [], confidential: [] };
    addEventListener('pagehide', () => globalThis.highlight_page(no_words));
  }
  return globalThis.highlight_page(data);
}
