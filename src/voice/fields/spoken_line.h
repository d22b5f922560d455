#pragma once

#include <QStringList>

// A spoken word in a line, or a separator that came with the next one.
struct SpokenPart {
  QString text;
  QStringList others;       // that may be meant instead
  QString heard = {};       // empty for what came by itself
  QString correction = {};  // that the word after it asks for
  QString gap = {};         // the blank in front, if there is one
  qsizetype start = -1;     // of the gap

  QStringList all_texts() const { return QStringList(text) + others; }
  bool is_guess() const { return heard.isEmpty(); }
  qsizetype end() const { return start + gap.size() + text.size(); }
};

// What was spoken into a line last, and where it stands there.
class SpokenLine {
 public:
  const QString& text() const { return text_; }
  const QList<SpokenPart>& parts() const { return parts_; }

  // The line has this text now. Forgets what somebody has changed by hand, and gives the new number
  // of the part `watched`, or -1.
  qsizetype follow(const QString& text, qsizetype watched = -1);
  // Behind the text. Of many parts the last ones stay.
  void add(const SpokenPart& part);
  // Blanks around the text follow it.
  void change(qsizetype number, const QString& text);
  // The same for one of the others: it changes places with the text.
  void pick(qsizetype number, const QString& text);
  void correct(qsizetype number, const QString& text) { parts_[number].correction = text; }
  // Takes out a word with its separator, or joins the words beside a separator.
  void remove(qsizetype number);

 private:
  bool is_joined(qsizetype number) const;  // to the part before it
  void write(SpokenPart& part, bool joins = false);
  void replace(qsizetype first, qsizetype last, const QString& text, bool joins);

  QString text_;
  QList<SpokenPart> parts_;
};
