#pragma once

#include <QList>
#include <QString>
#include <memory>

#include "analysis/python/python_lexer.h"
#include "canvas/document/conversation.h"
#include "canvas/document/line_range.h"

// What a canvas is made of: grid, rows, cells, strips, houses, columns and lines, each listing its
// members in `list0`. Lines and houses are shared with undo steps, search results and the like and
// outlive their place; whatever points upwards is weak. Lists change through CanvasDocument only.

class Box;
class CodeLine;
class LineColumn;
class House;
using BoxPtr = std::shared_ptr<Box>;
using LinePtr = std::shared_ptr<CodeLine>;
using ColumnPtr = std::shared_ptr<LineColumn>;
using HousePtr = std::shared_ptr<House>;
class GridRow;
// A file can have very many of these, and lists of them move faster when Qt knows that it may.
Q_DECLARE_TYPEINFO(LinePtr, Q_RELOCATABLE_TYPE);
Q_DECLARE_TYPEINFO(std::shared_ptr<GridRow>, Q_RELOCATABLE_TYPE);

class Box : public std::enable_shared_from_this<Box> {
 public:
  virtual ~Box() = default;

  // Written by the layout. A place counts from the corner of the box around it, so whatever a box
  // holds moves along. A `y` below 0 counts from the lower end: what stands below a change in a
  // long list need not move either.
  double x = 0;
  double y = 0;
  double w = 0;
  double h = 0;
  double xdis = 0;  // kept free right of a member
  double ydis = 0;  // kept free below a member
  void moveBy(double dx, double dy) {
    x += dx;
    y += dy;
  }
  // The upper edge of a member, from that of this box.
  double top_of(const Box& member) const { return member.y < 0 ? h + member.y : member.y; }

  // In the scene.
  double left() const;
  virtual double top() const;
  double right() const { return left() + w; }
  double bottom() const { return top() + h; }

  // Has the layout look at this box again, or at members that came, went or changed.
  void needs_layout() const;
  virtual void members_changed(int, int, int) {}

  // The box that lists this one, none for the grid and for what has left the canvas.
  BoxPtr upitem() const { return up_.lock(); }
  // Where it stood before it left the canvas.
  struct Place {
    std::weak_ptr<Box> upitem_for_recover;
    QList<int> address;
  };
  const Place& last_place() const { return last_place_; }
  // Where a member stands, as an address counts: the name line of a house is at -1.
  virtual int index_of(const Box& member) const = 0;
  virtual BoxPtr member_at(int index) const = 0;

 protected:
  Box() = default;
  Q_DISABLE_COPY_MOVE(Box)

 private:
  friend class CanvasDocument;
  friend class HouseGrid;
  friend class HouseSorter;
  friend class ColumnMoves;
  template <typename Member>
  friend class Group;

  std::weak_ptr<Box> up_;
  Place last_place_;
};

template <typename Member>
class Group : public Box {
 public:
  using MemberPtr = std::shared_ptr<Member>;

  const QList<MemberPtr>& list0() const { return list0_; }
  int index_of(const Box& member) const override {
    // Near the one that was looked for last, since they mostly come and go in order.
    const int size = int(list0_.size());
    for (int distance = 0; distance < size; ++distance) {
      for (const int i : {(found_ + distance) % size, (found_ + size - distance) % size})
        if (list0_[i].get() == &member) return found_ = i;
    }
    return -2;
  }
  BoxPtr member_at(int index) const override { return list0_.value(index); }

  // What the next layout has to look at: members that have come or changed, and what is between.
  // While it is set, it is so in all boxes around this one, too.
  LineRange to_lay_out{0, 0};
  bool may_be_narrower = false;  // the widest member may have gone

  void members_changed(int at, int removed, int added) override {
    const bool is_noted = to_lay_out.is_set();
    to_lay_out.splice(at, removed, added);
    if (!is_noted) needs_layout();
  }

 private:
  friend class CanvasDocument;
  friend class ColumnMoves;
  friend class HouseSorter;
  friend class HouseGrid;

  void insert(qsizetype index, const MemberPtr& member) {
    member->up_ = weak_from_this();
    list0_.insert(index, member);
    members_changed(int(index), 0, 1);
  }
  void remove(qsizetype index) {
    const Box& member = *list0_[index];
    may_be_narrower |= member.x + member.w >= w;
    list0_[index]->up_.reset();
    list0_.removeAt(index);
    members_changed(int(index), 1, 0);
  }

  QList<MemberPtr> list0_;
  mutable int found_ = 0;
};

enum class LineEnd : quint8 { None, Lf, CrLf, Cr };

// What a canvas keeps with a line beside its text, such as graphics items.
class LineExtras {
 public:
  virtual ~LineExtras() = default;
};

// Neighbouring lines of a file.
struct LineRun {
  int first = 0;         // place of the first one, from 0
  int first_number = 0;  // its line number, which it gets later
  bool is_numbered = false;
};

// One line of a Python file. The header of a function or class is shown twice: by an ordinary line
// at its place, and by the name line above the house that it opens.
class CodeLine : public Box {
 public:
  enum class Kind : quint8 {
    Ordinary,
    Name,
    Placeholder,  // stands in a house without lines and in no file
  };

  explicit CodeLine(QString source, Kind kind = Kind::Ordinary);

  // Without the indentation.
  QStringView text_find() const { return QStringView(source_).sliced(text_start_); }
  // The indentation as the file has it, which a block of Python must not mix.
  QStringView white_space() const { return QStringView(source_).first(text_start_); }
  const QString& source() const { return source_; }
  int indent() const { return indent_; }  // a tab counts as 4
  // From 1, the same for both lines of a header; 0 for the canvas's name line, -1 for a line that
  // has never been in a file.
  int codelineno_with_comment() const;
  // Where it stands in the file now, from 0; -1 for what is not in it. Numbers follow later.
  int place() const { return run_ ? run_->first + place_in_run_ : -1; }

  Kind kind() const { return kind_; }
  // 1 for a name line, -1 for the first code of a function or class, otherwise 0.
  int linetype() const;
  // On both lines of a header the house that it opens, none on all others.
  HousePtr house() const;
  // On a name line the line at the header's place, none on all others.
  LinePtr line_mapping() const;

  // How the lexer enters the line; with it tokenize_line() gives its tokens.
  LexerState lexer_state() const { return start_; }
  // What it is in a talk with an AI.
  TalkLine talk_line() const { return talk_line_; }

  std::unique_ptr<LineExtras> extras;

  double top() const override;  // a name stands above its house

  int index_of(const Box&) const override { return -2; }
  BoxPtr member_at(int) const override { return nullptr; }

 protected:
  using Box::x;  // others want left() and top()
  using Box::y;

 private:
  friend class CanvasDocument;
  friend class FileLines;
  friend class House;
  friend class HouseGrid;
  friend class HouseSorter;
  friend class LineEndings;
  friend class TokenFollower;

  // What the houses of a file depend on.
  struct Role {
    int column = 0;          // as Python counts it
    bool continues = false;  // belongs to the line above
    bool has_code = false;
    bool begins_header = false;
    bool ends_with_colon = false;

    bool operator==(const Role&) const = default;
  };

  enum class Mark : quint8 { None, Added, Changed, Leaving };  // since the document was settled

  void set_source(QString source, int text_start);
  Role role(const LineShape& shape) const;
  bool begins_statement() const { return role_.has_code && !role_.continues; }
  int number() const { return run_ ? run_->first_number + number_ : number_; }
  void join_run(const std::shared_ptr<LineRun>& run, int place_in_run);
  void leave_run();

  QString source_;
  int text_start_ = 0;
  int indent_ = 0;
  std::shared_ptr<LineRun> run_;
  int place_in_run_ = 0;
  int number_ = -1;  // from the first one's
  Kind kind_;
  LineEnd line_end_ = LineEnd::None;
  Mark mark_ = Mark::None;
  TalkLine talk_line_ = TalkLine::None;
  bool opens_house_ = false;
  Role role_;
  LexerState start_;
  LexerState plain_start_;  // the same as long as no header line has to end a string
  HousePtr house_;          // waits here while the line is no header
};

class LineColumn : public Group<CodeLine> {
 public:
  // The indentation of the house's code.
  int indent() const;
  // Moved up or down by hand, from where the layout puts it.
  double shift() const { return shift_; }

  int index_of(const Box& member) const override;

  int edge = 0;  // the indentation at its left edge, written by the layout

 private:
  friend class CanvasDocument;
  friend class ColumnMoves;
  friend class House;
  friend class HouseSorter;

  double shift_ = 0;

  std::weak_ptr<CodeLine> first_line_;  // with which it comes back after its house was closed
};

// A function or class, or all that stands in none.
class House : public Group<LineColumn> {
 public:
  const LinePtr& name_line() const { return name_line_; }
  int indent() const;       // the header's; -4 for the structure house
  int code_indent() const;  // that of its lines
  bool placed_by_hand() const { return placed_by_hand_; }

  int index_of(const Box& member) const override;
  BoxPtr member_at(int index) const override;

 private:
  friend class CanvasDocument;
  friend class HouseSorter;
  friend class HouseGrid;
  friend class CodeLine;

  // For when its header comes back.
  void remember_columns();

  LinePtr name_line_;
  LinePtr placeholder_;
  std::weak_ptr<CodeLine> header_;
  int column_ = -1;  // of the header, as Python counts
  int depth_ = 0;    // houses around it, without the structure house
  bool placed_by_hand_ = false;
  int lost_boxes_ = 0;  // around it that went when it left the grid
};

class HouseStrip : public Group<House> {
 public:
  double house_start_h = 0;  // of the band for the name lines
};
class GridCell : public Group<HouseStrip> {};
class GridRow : public Group<GridCell> {};
class CanvasGrid : public Group<GridRow> {};
