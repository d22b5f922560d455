#pragma once

#include <QHash>
#include <QSet>

#include "canvas/document/canvas_boxes.h"

class CanvasDocument;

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
  struct ColumnStart {
    HousePtr house;
    LinePtr line;

    bool operator==(const ColumnStart&) const = default;
  };
  // Lines that begin a further column of their house, and lines that no longer do.
  QList<ColumnStart> column_starts;
  QList<ColumnStart> joined_columns;
};

struct LineEdit {
  LinesState before;
  LinesState after;

  bool is_empty() const;
};

// The steps of going back, each on its own. Lines that are in the file already, or not in it, are
// passed over. The caller settles the document between the second and the last.
void take_out(CanvasDocument& document, const QList<LinePtr>& lines);
void put_back(CanvasDocument& document, const QList<LinesState::Place>& places);
void set_contents(CanvasDocument& document, const QList<LinesState::Content>& contents);
void divide_columns(CanvasDocument& document, const LinesState& state);

// Notes what happens to the lines of a document until somebody asks for it.
class EditTracker {
 public:
  void note_old_source(const LinePtr& line) {
    if (!old_sources_.contains(line)) old_sources_.insert(line, line->source());
  }
  void note_added(const QList<LinePtr>& lines) { added_ += QSet(lines.begin(), lines.end()); }
  void note_taken(const LinePtr& line, int number);
  // The user has divided a house.
  void note_columns(const CanvasDocument& document) { column_starts_ = starts_in(document); }

  // What the line held when it was recorded last.
  QString recorded_source(const LinePtr& line) const {
    return old_sources_.value(line, line->source());
  }
  // Begins anew. The document must be settled.
  LineEdit take(const CanvasDocument& document);

 private:
  static QList<LinesState::ColumnStart> starts_in(const CanvasDocument& document);

  QHash<LinePtr, QString> old_sources_;
  QSet<LinePtr> added_;
  QList<LinesState::Place> taken_;  // with their old numbers
  QList<LinesState::ColumnStart> column_starts_;
};
