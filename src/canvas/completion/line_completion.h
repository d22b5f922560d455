#pragma once

#include <QPointer>
#include <QStringList>
#include <QTimer>

class CanvasCodeLineItem;
class CanvasScene;
class QKeyEvent;

// What is offered at a text cursor.
struct WordOffer {
  // Words that could finish what is typed, with or without those that were heard, or statements
  // that a line can begin with.
  enum Kind { Suggestions, Typed, Statements };
  Kind kind = Suggestions;
  QStringList words = {};  // the caller's own, in place of those
  bool no_del = false;     // they replace nothing that is typed
};

// Offers words to whoever types in a line of code, and puts in what is picked. To look words up and
// to show them takes a hundred times as long as a key press. So they come when the letter is
// painted and no other key follows at once.
class LineCompletion {
 public:
  explicit LineCompletion(CanvasScene& scene);

  // From the scene, before the line gets it. True when it took an offered word.
  bool key(const QKeyEvent& event);
  // From the items, when the document has followed.
  void key_typed(CanvasCodeLineItem& item, const QKeyEvent& event);
  void text_came_in(CanvasCodeLineItem& item);
  // What is offered does not fit any more.
  void hide_words();

  void show_completions(CanvasCodeLineItem& item, const WordOffer& offer = {});
  QStringList get_autocomplete_suggestions_textitem(const QString& pyline, int colno) const;

 private:
  void offer_soon(CanvasCodeLineItem& item, WordOffer::Kind kind);
  QStringList words_to_offer(const CanvasCodeLineItem& item, WordOffer::Kind kind) const;

  CanvasScene& scene_;
  QTimer pause_;  // until words are offered for what was typed last
  QPointer<CanvasCodeLineItem> item_;
  WordOffer::Kind kind_ = WordOffer::Suggestions;
};
