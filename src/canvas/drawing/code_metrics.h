#pragma once

#include <QCache>
#include <QFont>
#include <QHash>
#include <QSize>
#include <QTextLayout>
#include <memory>

// The two sizes of text on a canvas.
enum class CodeFont {
  Code,
  Small,  // line numbers and labels
};

QFont code_font(CodeFont font = CodeFont::Code);

// With a few characters the toolkit begins a new paragraph. It gets second halves of characters in
// their place, which no text has without the first, and so the line stays one.
QString as_one_paragraph(QString text);
QString text_of_paragraph(QString text);

// A text laid out in the way of an item.
std::unique_ptr<QTextLayout> lay_out(QStringView text, CodeFont font);

// How much room code takes, without an item: the same numbers as those of an item with that text.
class CodeMetrics {
 public:
  static const CodeMetrics& of(CodeFont font = CodeFont::Code);

  // Whether the text is nothing but letters side by side, each as wide as a blank.
  bool is_plain(QStringView text) const;
  // The first place from `index` on where a text can be cut without a change to its letters.
  static qsizetype next_cut(QStringView text, qsizetype index);
  double advance() const { return plain_.width; }
  double ascent() const { return ascent_; }
  double descent() const { return plain_.below; }
  // Of a line of plain text, with the margins of an item.
  int line_height() const { return size(u"x").height(); }

  QSize size(QStringView text) const;
  // Tabs ask for the place in the line where the text starts.
  double width(QStringView text, double start = 0) const;
  // The left edge of a character, from the left edge of the text.
  double x_of(QStringView text, qsizetype index) const;

 private:
  struct Room {
    double width = 0;
    double above = 0;  // of the line on which the letters stand
    double below = 0;
  };

  explicit CodeMetrics(CodeFont font);
  Room room(QStringView text) const;
  Room room_of_parts(QStringView text) const;
  Room laid_out_room(QStringView text) const;

  const CodeFont font_;
  mutable QCache<QString, Room> texts_{100'000};  // that needed a layout
  Room plain_;                                    // of a blank
  double ascent_ = 0;
  bool has_plain_letters_ = false;
  mutable QHash<QChar, Room> letters_;  // that stand alone
};
