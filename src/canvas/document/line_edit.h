#pragma once

#include <QHash>
#include <QSet>

#include "canvas/document/house_grid.h"

class CanvasDocument;

// How the user has divided and placed the houses of a file.
struct Arrangement {
  struct Column {
    HousePtr house;
    LinePtr first_line;  // none for the first column, which is here only when it was moved
    double shift = 0;

    bool operator==(const Column&) const = default;
  };
  QList<Column> columns;
  HouseGrid::PlacedHouses houses;  // all of them, or none when no place was chosen by hand
};
Arrangement arrangement_of(const CanvasDocument& document);

// What to do with the lines of a file to bring back how it was before an edit, or after it.
struct LinesState {
  struct Place {
    LinePtr line;
    int number = 0;  // in the file, from 1

    bool operator==(const Place&) const = default;
  };
  struct Content {
    LinePtr line;
    QString source;  // with the indentation

    bool operator==(const Content&) const = default;
  };

  QList<LinePtr> del_items;
  QList<Place> add_items;
  QList<Content> replace_content_of_lines;
  // What the user has arranged and the edit has changed.
  Arrangement arranged;
  Arrangement no_longer_arranged;
};

struct LineEdit {
  LinesState before;
  LinesState after;

  bool is_empty() const;
};

// The steps of going back, each on its own, after the lines that go have been taken. Those that are
// in the file already are passed over. The caller settles the document before the last one, which
// needs to know how the houses were arranged before the first.
void put_back(CanvasDocument& document, const QList<LinesState::Place>& places);
void set_contents(CanvasDocument& document, const QList<LinesState::Content>& contents);
void arrange(CanvasDocument& document, const Arrangement& old, const LinesState& state);

// Notes what happens to the lines of a document until somebody asks for it.
class EditTracker {
 public:
  void note_old_source(const LinePtr& line) {
    if (!old_sources_.contains(line)) old_sources_.insert(line, line->source());
  }
  // Before they get their numbers.
  void note_added(const QList<LinePtr>& lines);
  void note_taken(const LinePtr& line, int number);
  // The user has changed it.
  void note_arrangement(const CanvasDocument& document) { arrangement_ = arrangement_of(document); }

  // What the line held when it was recorded last.
  QString recorded_source(const LinePtr& line) const {
    return old_sources_.value(line, line->source());
  }
  // Begins anew. The document must be settled.
  LineEdit take(const CanvasDocument& document);

 private:
  QHash<LinePtr, QString> old_sources_;
  QSet<LinePtr> added_;
  QSet<LinePtr> new_lines_;         // of these, that have never been in a file
  QList<LinesState::Place> taken_;  // with their old numbers
  Arrangement arrangement_;
};
