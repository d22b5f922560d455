#pragma once

#include <QStringList>

// What the AI area has shown lately.
class AiAreaHistory {
 public:
  // Whether they differ in blank lines only. Then they are one text for the history.
  static bool is_same(const QString& text, const QString& other);

  bool is_empty() const { return texts_.isEmpty(); }
  // As the newest one, unless it is there already or blank.
  void save(const QString& text);
  // They stand in a ring. A text that was not saved would be the newest.
  QString older_than(const QString& text) const { return beside(text, -1); }
  QString newer_than(const QString& text) const { return beside(text, 1); }
  bool has_older_than(const QString& text) const;
  bool has_newer_than(const QString& text) const;

 private:
  QString beside(const QString& text, int way) const;
  qsizetype place_of(const QString& text) const;

  QStringList texts_;  // the newest last
};
