#include <QClipboard>

#include "base/text_difference.h"
#include "canvas/document/document_check.h"
#include "canvas/items/line_places.h"
#include "canvas/typing.h"
#include "pointer.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

struct MarkedFile {
  explicit MarkedFile(const QString& content) : text(content), canvas(content) { show(canvas); }

  CanvasScene& scene() { return canvas.scene(); }
  const CanvasDocument& document() { return scene().document(); }
  int below(int limit) { return int(random.bounded(limit)); }

  LineCursor any_place(const LinePtr& line) {
    const int size = int(line->text_find().size());
    return {line, QList{0, 0, size, below(size + 1)}[below(4)]};
  }
  // From a place in any of these lines to one close by.
  void mark(const QList<LinePtr>& lines) {
    const int first = below(int(lines.size()));
    const int last = std::clamp(first + below(25) - 12, 0, int(lines.size()) - 1);
    from = any_place(lines[first]);
    to = any_place(lines[last]);
    scene().highlighted_text().select(from, to);
  }
  // Gives what is marked then.
  QString mark_anywhere() {
    mark(document().get_all_item_lines_from_canvas_scene(true));
    return scene().highlighted_text().text();
  }

  // What is wrong with the text after these keys.
  QString fault(const QString& keys, const QString& expected) {
    type(canvas.view(), keys);
    return fault_after(keys, expected);
  }
  QString fault_after(const QString& keys, const QString& expected) {
    scene().edit().leave();
    const QString now = document().text();
    if (now == expected) return fault_of(document());
    const auto [start, old_end, end] = difference_of(expected, now);
    return keys + " gives \"" + now.sliced(start, end - start) + "\" instead of \"" +
           expected.sliced(start, old_end - start) + '"';
  }

  const QString text;
  TestCanvas canvas;
  QRandomGenerator random{quint32(qEnvironmentVariableIntValue("SEED"))};
  LineCursor from;
  LineCursor to;
};

// The first one that is found in files that nobody here wrote, where something is marked again and
// again, and undone.
QString fault_in_files(const std::function<QString(MarkedFile& file)>& fault_of_mark) {
  int number = 0;
  for (const QString& path : python_files()) {
    const Result<QString> content = PyFileStore(path, {}).read();
    if (!content || content->size() < 1000 || content->size() > 40000) continue;
    MarkedFile file(variants(content->toUtf8())[++number % 5].content);
    for (int i = 0; i < 12; ++i) {
      QString fault = fault_of_mark(file);
      file.scene().edit().leave();
      while (file.canvas.widget.undo_stack.canUndo()) file.scene().undo().undo();
      if (fault.isEmpty() && file.document().text() != file.text) fault = "undo changes the text";
      if (fault.isEmpty()) continue;
      const auto name = [](const LineCursor& place) {
        const int line = line_in_file(place.line)->codelineno_with_comment();
        return QString("%1:%2").arg(line).arg(place.index);
      };
      return QString("%1, %2 to %3: %4").arg(path, name(file.from), name(file.to), fault);
    }
  }
  return {};
}

// Somebody who clicks, drags and types, beside the text that any editor would have then.
class PlainUser {
 public:
  explicit PlainUser(MarkedFile& file) : file_(file), text_(file.document().text()) {}

  QString use(int marks) {
    QStringList done;
    while (marks-- > 0) {
      if (!mark()) continue;
      for (int steps = 1 + file_.below(3); steps > 0; --steps) {
        done += step();
        if (file_.document().text() != text_) return file_.fault_after(done.join(' '), text_);
      }
    }
    return {};
  }

 private:
  qsizetype offset_of(const LineCursor& place) {
    const LinePtr line = line_in_file(place.line);
    return file_.document().text(0, line->place()).size() + line->white_space().size() +
           place.index;
  }

  // Whole lines, and those that become empty, have rules of their own.
  bool leaves_text_in_line() const {
    const QStringView before = QStringView(text_).first(start_);
    const QStringView behind = QStringView(text_).sliced(end_);
    return !is_blank(before.sliced(before.lastIndexOf(u'\n') + 1)) ||
           !is_blank(behind.first(behind.indexOf(u'\n') + 1));
  }

  bool mark() {
    file_.scene().edit().leave();
    const QList<LinePtr> lines = file_.document().get_all_item_lines_from_canvas_scene(true);
    const int number = file_.below(int(lines.size()));
    const int other = std::clamp(number + file_.below(9) - 4, 0, int(lines.size()) - 1);
    const LineCursor from = file_.from = file_.any_place(lines[number]);
    const LineCursor to = file_.to = file_.any_place(lines[other]);
    const auto is_plain = [](const LinePtr& line) {
      const QStringView text = line->text_find();
      return std::ranges::all_of(text, [](QChar c) { return c.unicode() < 128; });
    };
    const bool has_whole_lines = from.line != to.line && from.index == 0 && to.index == 0;
    if (!is_plain(from.line) || !is_plain(to.line) || has_whole_lines) return false;
    std::tie(start_, end_) = std::minmax({offset_of(from), offset_of(to)});
    if (!leaves_text_in_line()) return false;

    CanvasView& view = file_.canvas.view();
    view.centerOn(from.line->left(), from.line->top());
    const auto point = [&view](const LineCursor& place) {
      return view.mapFromScene(
          QPointF(x_in_line(*place.line, place.index) + 1, row_of(*place.line).center().y()));
    };
    const QRect room = view.viewport()->rect();
    if (!room.contains(point(from)) || !room.contains(point(to))) return false;
    constexpr int shortest_drag = 10;
    if (file_.below(2) && (point(from) - point(to)).manhattanLength() >= shortest_drag) {
      drag(view, point(from), point(to));
    } else {
      QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, point(from));
      QTest::mouseClick(view.viewport(), Qt::LeftButton, Qt::ShiftModifier, point(to));
    }
    return from.line == to.line || is_one_piece();
  }

  // The canvas can show lines in another order. A header that is marked whole brings its function.
  bool is_one_piece() {
    QSet<int> marked;
    for (const auto& range : file_.scene().highlighted_text().ranges()) {
      marked += line_in_file(range.line)->place();
      if (range.line->kind() == CodeLine::Kind::Name || !range.line->house()) continue;
      if (range.line == file_.from.line || range.line == file_.to.line) return false;
      for (const LinePtr& line : lines_in_file_order(*range.line->house())) marked += line->place();
    }
    const auto [first, last] =
        std::minmax({line_in_file(file_.from.line)->place(), line_in_file(file_.to.line)->place()});
    for (const LinePtr& line : file_.document().item_line_list_as_codelineno()) {
      const bool is_between = first <= line->place() && line->place() <= last;
      if (!line->text_find().isEmpty() && is_between != marked.contains(line->place()))
        return false;
    }
    return true;
  }

  QString step() {
    QGuiApplication::clipboard()->setText("word");
    const QStringList keys{"x", " ", "<Ctrl+V>", "<Ctrl+X>", "<Delete>", "<Backspace>"};
    const int kind = file_.below(start_ == end_ ? 3 : 6);
    type(file_.canvas.view(), keys[kind]);
    const QString typed = QStringList{"x", " ", "word"}.value(kind);
    text_.replace(start_, end_ - start_, typed);
    start_ = end_ = start_ + typed.size();
    return keys[kind];
  }

  MarkedFile& file_;
  QString text_;
  qsizetype start_ = 0;
  qsizetype end_ = 0;
};

}  // namespace

class MarkedTextTest : public QObject {
  Q_OBJECT

 private slots:
  void text_goes_back_as_it_was() {
    const auto fault = [](MarkedFile& file) {
      if (file.mark_anywhere().isEmpty()) return QString();
      const QStringList keys{"<Ctrl+C><Ctrl+V>", "<Ctrl+X><Ctrl+V>", "<Ctrl+C><Delete><Ctrl+V>"};
      return file.fault(keys[file.below(3)], file.text);
    };
    QCOMPARE(fault_in_files(fault), "");
  }

  void what_is_copied_is_what_would_go() {
    const auto letters = [](QString text) {
      text.removeIf([](QChar c) { return c.isSpace(); });
      std::ranges::sort(text);
      return text;
    };
    const auto fault = [&letters](MarkedFile& file) {
      if (file.mark_anywhere().isEmpty()) return QString();
      type(file.canvas.view(), "<Ctrl+C><Delete>");
      const QString copied = QGuiApplication::clipboard()->text();
      const bool is_all = letters(file.document().text() + copied) == letters(file.text);
      return is_all ? QString() : "these were copied: " + copied;
    };
    QCOMPARE(fault_in_files(fault), "");
  }

  void text_gives_way_as_in_any_editor() {
    const auto fault = [](MarkedFile& file) {
      const QList<LinePtr>& lines = file.document().item_line_list_as_codelineno();
      const LinePtr any_line = lines[file.below(int(lines.size()))];
      file.mark(std::static_pointer_cast<LineColumn>(any_line->upitem())->list0());
      const auto place = [](const LineCursor& cursor) {
        return std::pair(cursor.line->place(), cursor.index);
      };
      const auto [from, to] = std::ranges::minmax(QList{file.from, file.to}, {}, place);
      // A function goes along with its header, and an empty line gets an indentation.
      const auto is_plain = [](const CodeLine& line) {
        return !line.house() && !line.text_find().isEmpty();
      };
      const bool has_line_feeds = file.text.endsWith('\n') && !file.text.contains('\r');
      if (from == to || !has_line_feeds || !is_plain(*from.line) || !is_plain(*to.line))
        return QString();

      const bool has_lines = from.line != to.line && from.index == 0 && to.index == 0;
      const auto offset = [&file, has_lines](const LineCursor& cursor) {
        const qsizetype in_line = cursor.line->white_space().size() + cursor.index;
        return file.document().text(0, cursor.line->place()).size() + (has_lines ? 0 : in_line);
      };
      const QString before = file.text.first(offset(from));
      const QString behind = file.text.sliced(offset(to));
      const bool fits = is_plain(*any_line) && any_line->indent() == from.line->indent();
      if (file.below(2) || (has_lines && !fits)) return file.fault("<Delete>", before + behind);
      const QString pasted = has_lines ? any_line->source() + '\n' : "while x:";
      QGuiApplication::clipboard()->setText(pasted);
      return file.fault("<Ctrl+V>", before + pasted + behind);
    };
    QCOMPARE(fault_in_files(fault), "");
  }

  void lines_are_pasted_as_deep_as_the_one_above() {
    const auto fault = [](MarkedFile& file) {
      const QList<LinePtr>& lines = file.document().item_line_list_as_codelineno();
      const LinePtr line = lines[file.below(int(lines.size()))];
      const LineShape shape = line_shape(line->source(), line->lexer_state());
      const bool is_statement = shape.has_code && !shape.end.is_open() &&
                                !line->lexer_state().is_open() && !shape.ends_with_colon;
      if (!is_statement || file.text.contains('\r')) return QString();
      const QString deeper = file.text.count("\n\t") > file.text.count("\n  ") ? "\t" : "    ";
      const QString start = '\n' + line->white_space().toString();
      QGuiApplication::clipboard()->setText("        if a:\n            b");
      file.from = file.to = {line, int(line->text_find().size())};
      file.scene().edit().enter(file.from);
      const qsizetype end = file.document().text(0, line->place()).size() + line->source().size();
      const QString pasted = start + "if a:" + start + deeper + "b";
      return file.fault("<Return><Ctrl+V>", QString(file.text).insert(end, pasted));
    };
    QCOMPARE(fault_in_files(fault), "");
  }

  void each_step_gives_what_any_editor_gives() {
    const auto fault = [](MarkedFile& file) {
      return file.text.contains('\r') ? QString() : PlainUser(file).use(4);
    };
    QCOMPARE(fault_in_files(fault), "");
  }
};

const AddTest<MarkedTextTest> add("marked_text_test");
#include "marked_text_test.moc"
