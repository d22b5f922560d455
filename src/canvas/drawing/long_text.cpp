#include "canvas/drawing/long_text.h"

#include <QCache>
#include <algorithm>

#include "canvas/drawing/code_metrics.h"

namespace {

constexpr qsizetype piece_size = 200;
constexpr qsizetype longest_piece = 1000;

struct Letter {
  double width;
  int height;
};

// Signs above others, and those that only join, take no room.
Letter measure(char32_t letter) {
  const QString text = QString::fromUcs4(&letter, 1);
  const CodeMetrics& metrics = CodeMetrics::of();
  const QChar::Category category = QChar::category(letter);
  if (category == QChar::Mark_NonSpacing || category == QChar::Mark_Enclosing ||
      category == QChar::Other_Format)
    return {0, metrics.line_height()};
  return {metrics.width(text), metrics.size(text).height()};
}

Letter letter_at(QStringView text, qsizetype index) {
  static QHash<char32_t, Letter> known;
  const bool is_pair =
      index + 1 < text.size() && text[index].isHighSurrogate() && text[index + 1].isLowSurrogate();
  const char32_t letter =
      is_pair ? QChar::surrogateToUcs4(text[index], text[index + 1]) : text[index].unicode();
  const auto found = known.constFind(letter);
  return found != known.cend() ? *found : *known.insert(letter, measure(letter));
}

bool ends_piece(QChar letter) { return letter == u'\t' || letter == QChar::LineSeparator; }

// Where the letters of neighbours don't change when they are parted.
qsizetype end_of_piece(QStringView text, qsizetype start) {
  const QStringView reach = text.sliced(start, std::min(longest_piece, text.size() - start));
  const auto end = std::find_if(reach.begin(), reach.end(), ends_piece);
  if (end != reach.end()) return start + (end - reach.begin()) + 1;
  const qsizetype cut = start + CodeMetrics::next_cut(reach, std::min(piece_size, reach.size()));
  return cut < text.size() && text[cut].isLowSurrogate() ? cut - 1 : cut;
}

}  // namespace

LongText::LongText(QStringView text) : text_(text) {
  if (CodeMetrics::of().is_plain(text)) {
    places_ = plain_places(text.size());
    return;
  }
  // The texts are not kept, since they would be slow to compare.
  constexpr int kept_texts = 8;
  static QCache<size_t, Places> kept(kept_texts);
  const size_t key = qHash(text);
  if (!kept.contains(key)) kept.insert(key, new Places(find_places(text)));
  places_ = *kept.object(key);
}

LongText::Places LongText::plain_places(qsizetype size) {
  const CodeMetrics& metrics = CodeMetrics::of();
  Places places{{}, size * metrics.advance(), double(metrics.line_height())};
  places.pieces = {{0, 0}};
  for (qsizetype start = piece_size; start < size; start += piece_size)
    places.pieces += {int(start), start * metrics.advance()};
  return places;
}

LongText::Places LongText::find_places(QStringView text) {
  const CodeMetrics& metrics = CodeMetrics::of();
  Places places{{}, 0, double(metrics.line_height())};
  qsizetype start = 0;
  do {
    places.pieces += {int(start), places.width};
    const qsizetype end = end_of_piece(text, start);
    for (qsizetype index = start; index < end; ++index) {
      const char16_t letter = text[index].unicode();
      if (letter >= u' ' && letter <= u'~') {
        places.width += metrics.advance();
      } else if (letter == u'\t') {
        places.width += metrics.width(u"\t", places.width);
      } else if (!text[index].isLowSurrogate()) {
        const auto [width, height] = letter_at(text, index);
        places.width += width;
        places.height = std::max(places.height, double(height));
      }
    }
    start = end;
  } while (start < text.size());
  return places;
}

const LongText::Piece& LongText::piece_at(double x) const {
  const auto behind = std::ranges::upper_bound(places_.pieces, x, {}, &Piece::x);
  return behind == places_.pieces.begin() ? *behind : behind[-1];
}

QList<LongText::Piece> LongText::pieces_between(double left, double right) const {
  const Piece* first = &piece_at(left);
  const Piece* end = places_.pieces.constData() + places_.pieces.size();
  return {first, std::ranges::upper_bound(first, end, right, {}, &Piece::x)};
}

QStringView LongText::text_of(const Piece& piece) const {
  const auto next = std::ranges::upper_bound(places_.pieces, piece.start, {}, &Piece::start);
  const qsizetype end = next == places_.pieces.end() ? text_.size() : next->start;
  return text_.sliced(piece.start, end - piece.start);
}

double LongText::x_of(qsizetype index) const {
  if (index >= text_.size()) return places_.width;
  const auto behind = std::ranges::upper_bound(places_.pieces, index, {}, &Piece::start);
  const Piece& piece = behind[-1];
  return piece.x + CodeMetrics::of().x_of(text_of(piece), index - piece.start);
}

qsizetype LongText::index_at(double x) const {
  const Piece& piece = piece_at(x);
  return piece.start + lay_out(text_of(piece), CodeFont::Code)->lineAt(0).xToCursor(x - piece.x);
}
