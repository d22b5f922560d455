#include "canvas/document/canvas_boxes.h"

#include "canvas/document/line_indentation.h"

double Box::left() const {
  const BoxPtr up = upitem();
  return up ? up->left() + x : x;
}

double Box::top() const {
  const BoxPtr up = upitem();
  return up ? up->top() + up->top_of(*this) : y;
}

void Box::needs_layout() const {
  if (const BoxPtr up = upitem()) up->members_changed(up->index_of(*this), 1, 1);
}

double CodeLine::top() const {
  const HousePtr named = kind_ == Kind::Name ? house() : nullptr;
  return named ? named->top() - h : Box::top();
}

CodeLine::CodeLine(QString source, Kind kind) : kind_(kind) {
  const qsizetype text_start = indentation_length(source);
  set_source(std::move(source), text_start);
}

void CodeLine::set_source(QString source, int text_start) {
  source_ = std::move(source);
  text_start_ = text_start;
  indent_ = indent_width(white_space());
}

// `start_` says how the line begins, `shape` how it goes on. Typed blanks may stand in the text.
CodeLine::Role CodeLine::role(const LineShape& shape) const {
  if (start_.is_open()) return {0, true, true, false, shape.ends_with_colon};
  return {python_column(source_), false, shape.has_code, begins_like_header(source_),
          shape.ends_with_colon};
}

int CodeLine::codelineno_with_comment() const {
  const LinePtr header = kind_ == Kind::Name ? line_mapping() : nullptr;
  return header ? header->number() : number();
}

void CodeLine::join_run(const std::shared_ptr<LineRun>& run, int place_in_run) {
  place_in_run_ = place_in_run;
  if (run_ == run) return;
  number_ = number() - run->first_number;
  run_ = run;
}

void CodeLine::leave_run() {
  number_ = number();
  run_.reset();
}

int CodeLine::linetype() const {
  if (kind_ == Kind::Name) return 1;
  const BoxPtr column = upitem();
  const auto house = std::dynamic_pointer_cast<House>(column ? column->upitem() : nullptr);
  if (!house || !house->header_.lock() || role_.continues || !role_.has_code) return 0;
  bool docstring_allowed = true;
  for (const ColumnPtr& other : house->list0()) {
    for (const LinePtr& line : other->list0()) {
      if (line->role_.continues || !line->role_.has_code) continue;
      const bool is_docstring = std::exchange(docstring_allowed, false) &&
                                line_shape(line->source_, line->start_).only_string;
      if (!is_docstring) return line.get() == this ? -1 : 0;
    }
  }
  return 0;
}

HousePtr CodeLine::house() const {
  if (kind_ == Kind::Name) return std::dynamic_pointer_cast<House>(upitem());
  return opens_house_ ? house_ : nullptr;
}

LinePtr CodeLine::line_mapping() const {
  const HousePtr house = kind_ == Kind::Name ? this->house() : nullptr;
  return house ? house->header_.lock() : nullptr;
}

int LineColumn::indent() const {
  const auto house = std::dynamic_pointer_cast<House>(upitem());
  if (!house) return 0;
  return house->code_indent();
}

// Its lines stand in the order of the file.
int LineColumn::index_of(const Box& member) const {
  const auto* line = dynamic_cast<const CodeLine*>(&member);
  if (!line) return -2;
  const auto found = std::ranges::lower_bound(list0(), line->place(), {}, &CodeLine::place);
  const bool is_here = found != list0().end() && found->get() == line;
  return is_here ? int(found - list0().begin()) : Group::index_of(member);
}

int House::indent() const {
  const LinePtr header = header_.lock();
  return header ? header->indent() : -4;
}

int House::code_indent() const {
  if (!header_.lock()) return 0;
  for (const ColumnPtr& column : list0()) {
    for (const LinePtr& line : column->list0()) {
      if (line->role_.has_code && !line->role_.continues) return line->indent();
    }
  }
  return indent() + 4;
}

int House::index_of(const Box& member) const {
  return &member == name_line_.get() ? -1 : Group::index_of(member);
}

BoxPtr House::member_at(int index) const {
  return index == -1 ? BoxPtr(name_line_) : Group::member_at(index);
}

void House::remember_columns() {
  for (const ColumnPtr& column : list0()) column->first_line_ = column->list0().value(0);
}
