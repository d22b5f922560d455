#include "canvas/drawing/code_metrics.h"

#include <QGlyphRun>
#include <QRawFont>
#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "canvas/drawing/long_text.h"

namespace {

// What an item has around its text and counts as its own.
constexpr double width_margin = 1.5;
constexpr double height_margin = 4;
constexpr double tab_stop_distance = 80;

constexpr char16_t paragraph_ends[] = {0x2029, 0xfdd0, 0xfdd1};
constexpr char16_t first_stand_in = 0xdc00;

constexpr int long_text = 1000;  // that is better not laid out as a whole

// The most that the toolkit can count. Any less, and text that runs to the left begins far away.
constexpr double unlimited_width = std::numeric_limits<int>::max() / 256;

bool is_printable_ascii(QStringView text) {
  // Without an early end the compiler tests many letters at once. What is below ' ' becomes large.
  quint16 farthest = 0;
  for (const QChar letter : text) farthest = std::max(farthest, quint16(letter.unicode() - u' '));
  return farthest <= u'~' - u' ';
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

// Unlike the signs between words, which are drawn in the direction and with the font of these.
bool is_of_word(QChar letter) { return !stands_alone(letter) || letter.direction() == QChar::DirL; }

// The next letters that depend on others, from the word before them to the one behind.
QStringView next_joined(QStringView text) {
  const auto joined = std::find_if_not(text.begin(), text.end(), stands_alone);
  const auto word_before = std::find_if(std::reverse_iterator(joined), text.rend(), is_of_word);
  const auto word_behind = std::find_if(
      joined, text.end(), [](QChar letter) { return stands_alone(letter) && is_of_word(letter); });
  if (joined == text.end()) return text.last(0);
  const auto start = word_before == text.rend() ? text.begin() : word_before.base() - 1;
  return {start, word_behind};
}

// A tab is as wide as its place asks for, and some signs begin another line.
bool can_be_cut(QStringView text) {
  return std::ranges::none_of(text, [](QChar letter) {
    return letter == u'\t' || letter == QChar::LineSeparator || letter == QChar::ParagraphSeparator;
  });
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
  const auto make = [](int size) {
    QFont result("Menlo", size);
    result.setStyleHint(QFont::Monospace);
    return result;
  };
  static const QFont code = make(12);  // copies are equal at first sight
  static const QFont small = make(8);
  return font == CodeFont::Code ? code : small;
}

QString as_one_paragraph(QString text) {
  char16_t stand_in = first_stand_in;
  for (const char16_t character : paragraph_ends) text.replace(QChar(character), QChar(stand_in++));
  return text;
}

QString text_of_paragraph(QString text) {
  for (qsizetype i = 0; i < text.size(); ++i) {
    const size_t index = text.at(i).unicode() - first_stand_in;
    const bool is_alone = i == 0 || !text.at(i - 1).isHighSurrogate();
    if (index < std::size(paragraph_ends) && is_alone) text[i] = paragraph_ends[index];
  }
  return text;
}

std::unique_ptr<QTextLayout> lay_out(QStringView text, CodeFont font) {
  auto layout = std::make_unique<QTextLayout>(as_one_paragraph(text.toString()), code_font(font));
  QTextOption option;
  option.setFlags(QTextOption::IncludeTrailingSpaces);
  option.setTabStopDistance(tab_stop_distance);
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
  const qsizetype tab = text.indexOf(u'\t', index - 1);
  if (tab >= 0) return tab + 1;      // the next one is right only behind a stop
  constexpr qsizetype reach = 1000;  // there are long lists of numbers
  const auto can_cut = [&](qsizetype place) {
    const QStringView before = text.first(place).last(std::min(place, reach));
    const QStringView behind = text.sliced(place, std::min(text.size() - place, reach));
    const auto last = std::find_if(before.rbegin(), before.rend(), is_of_word);
    const auto next = std::find_if(behind.begin(), behind.end(), is_of_word);
    return (last == before.rend() || stands_alone(*last)) &&
           (next == behind.end() || stands_alone(*next));
  };
  while (index < text.size() && !can_cut(index)) {
    // Up to the next letter of a word it is always the same.
    const QStringView behind = text.sliced(index, std::min(text.size() - index, reach));
    index += std::find_if(behind.begin(), behind.end(), is_of_word) - behind.begin() + 1;
  }
  return std::min(index, text.size());
}

QSize CodeMetrics::size(QStringView text) const {
  if (text.size() >= LongText::least_size) {
    const LongText places(text);
    return {int(std::nearbyint(places.width() + width_margin)), int(places.height())};
  }
  const Room taken = room(text);
  return {text.isEmpty() ? 0 : int(std::nearbyint(taken.width + width_margin)),
          int(std::nearbyint(std::ceil(taken.above + taken.below) + height_margin))};
}

double CodeMetrics::width(QStringView text, double start) const {
  if (start == 0 && text.size() >= LongText::least_size) return LongText(text).width();
  if (start == 0 && text.size() < long_text) return room(text).width;
  double end = start;
  for (qsizetype tab; (tab = text.indexOf(u'\t')) >= 0; text = text.sliced(tab + 1)) {
    end += room(text.first(tab)).width;
    end = (std::floor(end / tab_stop_distance) + 1) * tab_stop_distance;
  }
  return end + room(text).width - start;
}

double CodeMetrics::x_of(QStringView text, qsizetype index) const {
  if (is_plain(text)) return index * advance();
  if (text.size() >= LongText::least_size) return LongText(text).x_of(index);
  if (text.size() >= long_text) {
    if (const qsizetype tab = text.first(index).lastIndexOf(u'\t'); tab >= 0)
      return width(text.first(tab + 1)) + x_of(text.sliced(tab + 1), index - tab - 1);
    if (const qsizetype tab = text.indexOf(u'\t', index); tab >= 0) text = text.first(tab);
  }
  if (index == text.size()) return width(text);
  QStringView joined = text;
  if (has_plain_letters_ && can_be_cut(text)) {
    const auto letter = text.begin() + index;
    joined = next_joined(text);
    while (joined.end() <= letter) joined = next_joined({joined.end(), text.end()});
    if (letter < joined.begin()) return width(text.first(index));
  }
  const qsizetype start = joined.begin() - text.begin();
  return width(text.first(start)) + lay_out(joined, font_)->lineAt(0).cursorToX(int(index - start));
}

CodeMetrics::Room CodeMetrics::room(QStringView text) const {
  Room result = plain_;
  result.width = text.size() * advance();
  if (is_plain(text)) return result;
  if (!has_plain_letters_) return laid_out_room(text);
  for (const QChar letter : text) {
    auto found = letters_.constFind(letter);
    if (found == letters_.constEnd()) {
      if (!stands_alone(letter)) return room_of_parts(text);
      found = letters_.insert(letter, laid_out_room(QStringView(&letter, 1)));
    }
    result.width += found->width - advance();
    result.above = std::max(result.above, found->above);
    result.below = std::max(result.below, found->below);
  }
  return result;
}

// Only letters that depend on others are laid out: a layout takes long.
CodeMetrics::Room CodeMetrics::room_of_parts(QStringView text) const {
  if (!can_be_cut(text)) return laid_out_room(text);
  Room result;
  const auto add = [&result](const Room& part) {
    result.width += part.width;
    result.above = std::max(result.above, part.above);
    result.below = std::max(result.below, part.below);
  };
  while (!text.isEmpty()) {  // as is no part, for that would have a height
    const QStringView joined = next_joined(text);
    if (joined.begin() != text.begin()) add(room({text.begin(), joined.begin()}));
    if (!joined.isEmpty()) add(laid_out_room(joined));
    text = {joined.end(), text.end()};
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
