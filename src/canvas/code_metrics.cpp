#include "canvas/code_metrics.h"

#include <QGlyphRun>
#include <QRawFont>
#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// What an item has around its text and counts as its own.
constexpr double width_margin = 1.5;
constexpr double height_margin = 4;

// The most that the toolkit can count. Any less, and text that runs to the left begins far away.
constexpr double unlimited_width = std::numeric_limits<int>::max() / 256;

bool is_printable_ascii(QStringView text) {
  // Without an early end the compiler tests many letters at once.
  bool is_other = false;
  for (const QChar letter : text) is_other |= letter < u' ' || letter > u'~';
  return !is_other;
}

// Whether its room doesn't depend on its neighbours, as that of joined letters, signs above letters
// and tabs does.
bool stands_alone(QChar letter) {
  switch (letter.script()) {
    case QChar::Script_Common:
    case QChar::Script_Latin:
    case QChar::Script_Greek:
    case QChar::Script_Cyrillic:
    case QChar::Script_Han:
      return letter == u' ' || letter.isLetterOrNumber() || letter.isPunct() || letter.isSymbol();
    default:
      return false;
  }
}

// Fonts for programmers may draw "->" as an arrow.
bool draws_letters_alone(CodeFont font, double advance) {
  QString sample =
      " -> => <- == != === !== <= >= := :: ** // /* ... ++ -- && || |> www fi fl ffi 0x0";
  for (char letter = ' '; letter <= '~'; ++letter) sample += QLatin1Char(letter);
  const std::unique_ptr<QTextLayout> layout = lay_out(sample, font);
  const QList<QGlyphRun> runs = layout->glyphRuns();
  return runs.size() == 1 &&
         runs[0].glyphIndexes() == runs[0].rawFont().glyphIndexesForString(sample) &&
         layout->lineAt(0).naturalTextWidth() == sample.size() * advance;
}

}  // namespace

QFont code_font(CodeFont font) {
  QFont result("Menlo", font == CodeFont::Code ? 12 : 8);
  result.setStyleHint(QFont::Monospace);
  return result;
}

std::unique_ptr<QTextLayout> lay_out(QStringView text, CodeFont font) {
  QString content = text.toString();
  content.replace(QChar::ParagraphSeparator, QChar::LineSeparator);
  auto layout = std::make_unique<QTextLayout>(content, code_font(font));
  QTextOption option;
  option.setFlags(QTextOption::IncludeTrailingSpaces);
  option.setTabStopDistance(80);
  option.setTextDirection(Qt::LeftToRight);  // code with Arabic names is still code
  layout->setTextOption(option);
  layout->beginLayout();
  double y = 0;
  for (QTextLine line = layout->createLine(); line.isValid(); line = layout->createLine()) {
    line.setLeadingIncluded(true);
    line.setLineWidth(unlimited_width);
    line.setPosition({0, y});
    y += line.height();
  }
  layout->endLayout();
  return layout;
}

CodeMetrics::CodeMetrics(CodeFont font) : font_(font), plain_(laid_out_room(u" ")) {
  ascent_ = lay_out(u" ", font)->lineAt(0).ascent();
  has_plain_letters_ = draws_letters_alone(font, plain_.width);
}

const CodeMetrics& CodeMetrics::of(CodeFont font) {
  static const CodeMetrics code(CodeFont::Code);
  static const CodeMetrics small(CodeFont::Small);
  return font == CodeFont::Code ? code : small;
}

bool CodeMetrics::is_plain(QStringView text) const {
  return has_plain_letters_ && is_printable_ascii(text);
}

qsizetype CodeMetrics::next_cut(QStringView text, qsizetype index) {
  // Signs between Arabic words run to the left with them.
  const auto can_cut = [text](qsizetype place) {
    return text[place - 1].direction() == QChar::DirL && stands_alone(text[place - 1]) &&
           stands_alone(text[place]);
  };
  while (index < text.size() && !can_cut(index)) ++index;
  return std::min(index, text.size());
}

QSize CodeMetrics::size(QStringView text) const {
  const Room taken = room(text);
  return {text.isEmpty() ? 0 : int(std::nearbyint(taken.width + width_margin)),
          int(std::nearbyint(std::ceil(taken.above + taken.below) + height_margin))};
}

double CodeMetrics::x_of(QStringView text, qsizetype index) const {
  if (is_plain(text)) return index * advance();
  return lay_out(text, font_)->lineAt(0).cursorToX(int(index));
}

CodeMetrics::Room CodeMetrics::room(QStringView text) const {
  Room result = plain_;
  result.width = text.size() * advance();
  if (is_plain(text)) return result;
  if (!has_plain_letters_) return laid_out_room(text);
  // A layout takes twenty times as long.
  for (const QChar letter : text) {
    auto found = letters_.constFind(letter);
    if (found == letters_.constEnd()) {
      if (!stands_alone(letter)) return laid_out_room(text);
      found = letters_.insert(letter, laid_out_room(QStringView(&letter, 1)));
    }
    result.width += found->width - advance();
    result.above = std::max(result.above, found->above);
    result.below = std::max(result.below, found->below);
  }
  return result;
}

CodeMetrics::Room CodeMetrics::laid_out_room(QStringView text) const {
  const QString key = text.toString();
  if (const Room* found = texts_.object(key)) return *found;
  const std::unique_ptr<QTextLayout> layout = lay_out(text, font_);
  const QTextLine first = layout->lineAt(0);
  Room result{0, first.leading() + first.ascent(), first.descent()};
  for (int index = 0; index < layout->lineCount(); ++index) {
    const QTextLine line = layout->lineAt(index);
    result.width = std::max(result.width, line.naturalTextWidth());
    if (index > 0) result.below += line.height();
  }
  texts_.insert(key, new Room(result), text.size());
  return result;
}
