#pragma once

#include <QStringList>

class CanvasCodeLineItem;
class CanvasScene;

// What is offered at a text cursor.
struct WordOffer {
  // Words that could finish what is typed, statements that a line can begin with, or nothing.
  enum Kind { Suggestions, Statements, Nothing };
  Kind kind = Suggestions;
  QStringList words = {};  // the caller's own, in place of those
  bool no_del = false;     // they replace nothing that is typed
};

// Offers words to whoever types in a line of code, and puts in what is picked.
class LineCompletion {
 public:
  explicit LineCompletion(CanvasScene& scene) : scene_(scene) {}

  enum class Offers { Never, Normally, Always };  // the last also without a current line
  Offers show_completions_flag = Offers::Normally;
  QString middle_add_punc;     // while not empty, text that comes in brings no offer
  bool old_completer = false;  // the toolkit's popup opens as well

  // From the items. A key is typed when the document has followed it.
  void begin_key() { show_completions_flag = Offers::Normally; }
  void key_typed(CanvasCodeLineItem& item, int key);
  void text_came_in(CanvasCodeLineItem& item);

  void show_completions(CanvasCodeLineItem& item, const WordOffer& offer = {});
  QStringList get_autocomplete_suggestions_textitem(const QString& pyline, int colno) const;
  // Puts a word in for the fragment before the cursor.
  void insertCompletion(CanvasCodeLineItem& item, const QString& completion);

 private:
  QStringList words_to_offer(const CanvasCodeLineItem& item, WordOffer::Kind kind) const;

  CanvasScene& scene_;
};
