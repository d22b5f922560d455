#pragma once

#include <QStringList>

class CanvasScene;
class VoiceEditTarget;

// What finishes words and lines for whoever types or speaks: words that are offered at the text
// cursor, and the bar of candidates. They belong to the main window; without it nothing is offered.
class WordHelpers {
 public:
  virtual ~WordHelpers() = default;

  // Milliseconds without a key after which words are looked up. A key that is held down makes less.
  static constexpr int typing_pause = 40;

  // Offers words at the text cursor: `words`, then names that begin like what is typed there. With
  // `no_del` the words replace nothing, and no names follow. Without any word the last offer goes.
  virtual void show_buquan_for_text_edit_2(VoiceEditTarget&, const QStringList& /*words*/ = {},
                                           bool /*no_del*/ = false) {}
  virtual void hide_words() {}
  // Puts in the first one. False when none is offered for the letters before the cursor.
  virtual bool take_first_word(const VoiceEditTarget&) { return false; }

  // What the user has marked on a canvas is another text now, or none. What can be done with it may
  // be offered beside it.
  virtual void marked_text_changed(CanvasScene&) {}
  virtual void hide_copy_delete() {}

  // The bar with candidates for what was heard.
  virtual void clear_candidates() {}
  virtual QStringList now_homophones() const { return {}; }
};
