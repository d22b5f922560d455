#include "other_version.h"

#include <QRandomGenerator>

#include "base/python_text.h"
#include "canvas/document/canvas_document.h"
#include "canvas/document/canvas_tree.h"

namespace {

class OtherVersion {
 public:
  OtherVersion(const QString& text, quint32 seed) : document_(text), random_(seed) {
    static constexpr void (OtherVersion::*edits[])() = {
        &OtherVersion::remove_function,      &OtherVersion::move_function,
        &OtherVersion::add_similar_function, &OtherVersion::add_similar_function,
        &OtherVersion::add_statement,        &OtherVersion::add_statement,
        &OtherVersion::change_statement,     &OtherVersion::change_statement,
        &OtherVersion::drop_blank_lines,     &OtherVersion::add_blank_lines,
        &OtherVersion::add_blanks_at_ends};
    for (int i = below(10); i >= 0; --i) {
      (this->*edits[below(std::size(edits))])();
      document_.settle();
    }
  }

  QString text() const { return document_.text(); }

 private:
  int below(qsizetype limit) { return int(random_.bounded(int(qMax(limit, 1)))); }
  const QList<LinePtr>& lines() const { return document_.item_line_list_as_codelineno(); }

  LinePtr any_header() {
    const QList<HousePtr> houses = document_.get_all_flow_house_from_canvas_scene();
    return houses.isEmpty() ? nullptr : houses[below(houses.size())]->name_line()->line_mapping();
  }
  LinePtr any_statement() {
    for (int i = below(lines().size()); i < lines().size(); ++i) {
      const LexerState state = lines()[i]->lexer_state();
      if (!state.is_open() && line_shape(lines()[i]->source(), state).has_code) return lines()[i];
    }
    return nullptr;
  }
  // Above another function that is indented like it, if there is one.
  int place_for(const LinePtr& header) {
    for (int i = 0; i < 10; ++i) {
      const LinePtr other = any_header();
      if (other && other->white_space() == header->white_space()) return other->place();
    }
    return int(lines().size());
  }

  void remove_function() {
    if (const LinePtr header = any_header()) document_.take_line(header);
  }
  void move_function() {
    const LinePtr header = any_header();
    if (!header) return;
    document_.take_line(header);
    document_.settle();
    document_.insert_line(place_for(header), header);
  }
  void add_similar_function() {
    const LinePtr header = any_header();
    if (!header) return;
    QList<LinePtr> copy = {
        std::make_shared<CodeLine>(QString(header->source()).replace("def ", "def new_"))};
    for (const LinePtr& line : lines_in_file_order(*header->house()))
      copy += std::make_shared<CodeLine>(line->source());
    document_.insert_lines({{place_for(header), copy}});
  }
  void add_statement() {
    static const QStringList statements = {
        "added = 1", "# Why.", "text = '''a  \n\n \n  b\t\n\n'''",
        "if added:\n    pass\nelse:\n    added = (1,\n\n  2)", "added = 1 + \\\n  2"};
    const LinePtr line = any_statement();
    if (!line) return;
    QList<LinePtr> added;
    for (const QString& text : statements[below(statements.size())].split('\n'))
      added +=
          std::make_shared<CodeLine>(text.isEmpty() ? text : line->white_space().toString() + text);
    document_.insert_lines({{line->place(), added}});
  }
  void change_statement() {
    const LinePtr line = any_statement();
    if (!line) return;
    if (below(2))
      document_.take_line(line, CanvasDocument::HouseLines::Stay);
    else
      document_.set_text(line, line->text_find().toString().replace('s', "_s"));
  }
  // In a text over several lines, too: that is a change of the program.
  void drop_blank_lines() {
    QList<LinePtr> blank = lines().mid(below(lines().size()), 200);
    blank.removeIf([](const LinePtr& line) { return !is_blank(line->source()); });
    document_.take_lines(blank);
  }
  void add_blank_lines() {
    for (int i = below(20); i >= 0; --i)
      document_.insert_line(below(lines().size()),
                            std::make_shared<CodeLine>(QString(below(3), ' ')));
  }
  void add_blanks_at_ends() {
    for (const LinePtr& line : lines().mid(below(lines().size()), 100))
      document_.set_text(line, line->text_find().toString() + QString(below(3), ' '));
  }

  CanvasDocument document_;
  QRandomGenerator random_;
};

}  // namespace

QString other_version(const QString& text, quint32 seed) { return OtherVersion(text, seed).text(); }
