#include "canvas/drawing/code_painter.h"

#include <QCache>
#include <algorithm>

#include "canvas/drawing/letter_pictures.h"
#include "canvas/drawing/long_text.h"

namespace {

constexpr double least_scale_for_letters = 0.45;
constexpr double least_scale_for_words = 0.15;
constexpr double least_small_size = 9;  // in device pixels
constexpr double bar_opacity = 0.62;
constexpr double bar_height = 9;   // that of most letters
constexpr double text_margin = 4;  // above the text of an item
constexpr int long_line = 1000;    // generated code can have a million characters in one

// The letters from ' ' to '~'.
struct PlainLetters {
  explicit PlainLetters(CodeFont name) : font(QRawFont::fromFont(code_font(name))) {
    QString text;
    for (char letter = ' '; letter <= '~'; ++letter) text += QLatin1Char(letter);
    glyphs = font.glyphIndexesForString(text);
  }
  static const PlainLetters& of(CodeFont name) {
    static const PlainLetters code(CodeFont::Code);
    static const PlainLetters small(CodeFont::Small);
    return name == CodeFont::Code ? code : small;
  }
  quint32 glyph(QChar letter) const { return glyphs[letter.unicode() - ' ']; }

  QRawFont font;
  QList<quint32> glyphs;
};

void draw_glyphs(QPainter& painter, const QRawFont& font, const QList<quint32>& glyphs,
                 const QList<QPointF>& places) {
  QGlyphRun run;
  run.setRawFont(font);
  run.setRawData(glyphs.data(), places.data(), int(glyphs.size()));
  painter.drawGlyphRun({}, run);
}

double growth_at(double scale, CodeFont font) {
  if (font == CodeFont::Code) return 1;
  return std::max(1.0, least_small_size / (PlainLetters::of(font).font.pixelSize() * scale));
}

// Where the ground line of a code's letters begins, also for small text beside it.
QPointF ground_of(QPointF place) {
  return place + QPointF(0, text_margin + CodeMetrics::of().ascent());
}

// With the plain text between them.
ColorSpans color_spans(QStringView text, LexerState start) {
  ColorSpans spans;
  int end = 0;
  const auto add_plain_until = [&](int next) {
    if (end < next) spans.append({code_color(CodeKind::Plain), end, next});
  };
  for (const CodeSpan& span : code_spans(text, start)) {
    add_plain_until(span.start);
    spans.append({code_color(span.kind), span.start, span.end});
    end = span.end;
  }
  add_plain_until(int(text.size()));
  return spans;
}

// For the next repaints. The text is not kept, since it would be slow to copy and to compare.
const ColorSpans& kept_spans(QStringView text, LexerState start) {
  static QCache<size_t, ColorSpans> lines(1'000'000);  // bytes
  static QCache<size_t, ColorSpans> long_lines(64'000'000);
  QCache<size_t, ColorSpans>& kept = text.size() < long_line ? lines : long_lines;
  const size_t key = qHashMulti(0, text, start);
  if (const ColorSpans* found = kept.object(key)) return *found;
  auto* spans = new ColorSpans(color_spans(text, start));
  const qsizetype bytes = sizeof(ColorSpans) + spans->size() * sizeof(ColorSpan);
  kept.insert(key, spans, std::min(bytes, kept.maxCost()));
  return *spans;
}

// The first that reaches behind a character.
const ColorSpan* span_behind(const ColorSpans& spans, int column) {
  return std::ranges::upper_bound(spans, column, {}, &ColorSpan::end);
}

ColorSpans part_of(const ColorSpans& spans, int start, int end) {
  ColorSpans part;
  for (auto span = span_behind(spans, start); span != spans.end() && span->start < end; ++span)
    part.append(
        {span->color, std::max(span->start, start) - start, std::min(span->end, end) - start});
  return part;
}

// The toolkit makes a letter when it is drawn first, and keeps it.
void make_letters(double device_scale) {
  if (device_scale < least_scale_for_letters) return;
  QImage image(8, 8, QImage::Format_RGB32);
  QPainter painter(&image);
  for (const CodeFont font : {CodeFont::Code, CodeFont::Small}) {
    const PlainLetters& plain = PlainLetters::of(font);
    if (needs_letter_pictures(plain.font, device_scale)) continue;
    const QList<quint32> glyphs =
        font == CodeFont::Code ? plain.glyphs : plain.glyphs.sliced('0' - ' ', 10);
    const double growth = growth_at(device_scale, font);
    painter.resetTransform();
    painter.scale(device_scale, device_scale);
    painter.scale(growth, growth);
    for (const double shift : {0.0, 0.25, 0.5, 0.75}) {  // each is a letter of its own
      const QPointF place(shift / (device_scale * growth), 0);
      draw_glyphs(painter, plain.font, glyphs, QList<QPointF>(glyphs.size(), place));
    }
  }
}

}  // namespace

CodePainter::CodePainter(QPainter& painter, const QRectF& exposed)
    : painter_(painter),
      pixel_ratio_(painter.device()->devicePixelRatioF()),
      scale_(painter.worldTransform().m11() * pixel_ratio_),
      reach_(exposed.marginsAdded(QMarginsF(1, 1, 1, 1) * (3 + 2 / scale_))) {}

bool CodePainter::shows_bars(double scale) { return scale < least_scale_for_letters; }

void CodePainter::add_code(QPointF place, QStringView text, LexerState start) {
  add(place, text, kept_spans(text, start), CodeFont::Code);
}

void CodePainter::add_text(QPointF place, QStringView text, QRgb color, CodeFont font) {
  add(place, text, {{color, 0, int(text.size())}}, font);
}

QRectF CodePainter::text_rect(QPointF place, QStringView text, CodeFont font) const {
  const CodeMetrics& metrics = CodeMetrics::of(font);
  const double growth = growth_at(scale_, font);
  const QSizeF size(metrics.width(text), metrics.ascent() + metrics.descent());
  return {ground_of(place) - QPointF(0, metrics.ascent() * growth), size * growth};
}

void CodePainter::add(QPointF place, QStringView text, const ColorSpans& spans, CodeFont font) {
  if (shows_bars()) {
    if (font == CodeFont::Code) add_bars(place, text, spans);
  } else if (CodeMetrics::of(font).is_plain(text)) {
    add_plain(place, text, spans, font);
  } else if (text.size() < long_line) {
    add_shaped(place, text, spans, font);
  } else {
    add_shaped_parts(place, text, spans, font);
  }
}

CodePainter::Columns CodePainter::columns_in_reach(QPointF place, QStringView text,
                                                   CodeFont font) const {
  const double width = CodeMetrics::of(font).advance() * growth_at(scale_, font);
  const auto column = [&](double x) {
    return int(std::clamp((x - place.x()) / width, 0.0, double(text.size())));
  };
  return {column(reach_.left()), column(reach_.right() + width)};
}

void CodePainter::add_plain(QPointF place, QStringView text, const ColorSpans& spans,
                            CodeFont font) {
  const double growth = growth_at(scale_, font);
  const QPointF start = ground_of(place) / growth;
  const PlainLetters& plain = PlainLetters::of(font);
  const double advance = CodeMetrics::of(font).advance();
  const Columns seen = columns_in_reach(place, text, font);
  for (auto span = span_behind(spans, seen.first); span != spans.end(); ++span) {
    if (span->start >= seen.end) break;
    Letters& letters = letters_of(plain.font, span->color, growth);
    const int end = std::min(span->end, seen.end);
    for (int index = std::max(span->start, seen.first); index < end; ++index) {
      if (text[index] == u' ') continue;
      letters.glyphs += plain.glyph(text[index]);
      letters.places += QPointF(start.x() + index * advance, start.y());
    }
  }
}

void CodePainter::add_shaped(QPointF place, QStringView text, const ColorSpans& spans,
                             CodeFont font) {
  const double growth = growth_at(scale_, font);
  const QPointF corner = ground_of(place) / growth - QPointF(0, CodeMetrics::of(font).ascent());
  for (const auto& [color, run] : shape_text(text, spans, font)) {
    Letters& letters = letters_of(run.rawFont(), color, growth);
    letters.glyphs += run.glyphIndexes();
    for (const QPointF& position : run.positions()) letters.places += corner + position;
  }
}

// Those in sight, because a long line takes long to shape.
void CodePainter::add_shaped_parts(QPointF place, QStringView text, const ColorSpans& spans,
                                   CodeFont font) {
  if (text.size() >= LongText::least_size) {
    const LongText places(text);
    for (const auto& piece :
         places.pieces_between(reach_.left() - place.x(), reach_.right() - place.x())) {
      const QStringView part = places.text_of(piece);
      add_shaped(place + QPointF(piece.x, 0), part,
                 part_of(spans, piece.start, piece.start + int(part.size())), font);
    }
    return;
  }
  constexpr int part_size = 200;
  for (qsizetype start = 0, end; start < text.size() && place.x() < reach_.right(); start = end) {
    end = CodeMetrics::next_cut(text, start + part_size);
    const QStringView part = text.sliced(start, end - start);
    const double width = CodeMetrics::of(font).width(part) * growth_at(scale_, font);
    if (place.x() + width > reach_.left())
      add_shaped(place, part, part_of(spans, int(start), int(end)), font);
    place.rx() += width;
  }
}

void CodePainter::add_bars(QPointF place, QStringView text, const ColorSpans& spans) {
  const CodeMetrics& metrics = CodeMetrics::of();
  if (scale_ < least_scale_for_words) {
    if (!text.isEmpty()) add_bar(place, metrics.width(text), spans.first().color);
    return;
  }
  auto span = spans.begin();
  if (metrics.is_plain(text)) {
    span = span_behind(spans, columns_in_reach(place, text, CodeFont::Code).first);
    if (span != spans.end()) place.rx() += span->start * metrics.advance();
  } else if (text.size() >= LongText::least_size) {
    const LongText places(text);
    span = span_behind(spans, int(places.index_at(reach_.left() - place.x())));
    if (span != spans.end()) place.rx() += places.x_of(span->start);
  }
  for (; span != spans.end() && place.x() <= reach_.right(); ++span) {
    const QStringView part = text.sliced(span->start, span->end - span->start);
    const QStringView word = part.trimmed();
    const double blanks = (word.begin() - part.begin()) * metrics.advance();
    if (!word.isEmpty()) add_bar(place + QPointF(blanks, 0), metrics.width(word), span->color);
    place.rx() += metrics.width(part);
  }
}

void CodePainter::add_bar(QPointF place, double width, QRgb color) {
  if (place.x() > reach_.right() || place.x() + width < reach_.left()) return;
  const QPointF top_left = ground_of(place) - QPointF(0, bar_height);
  const QPoint corner = to_pixels(top_left).toPoint();
  const int right = to_pixels(top_left + QPointF(width, 0)).toPoint().x();
  const QSize size(std::max(1, right - corner.x()), std::max(1, qRound(bar_height * scale_)));
  const auto same_color = [color](const Bars& bars) { return bars.color == color; };
  const auto found = std::ranges::find_if(bars_, same_color);
  Bars& bars = found == bars_.end() ? bars_.emplace_back(color) : *found;
  bars.rects += QRect(corner, size);
}

CodePainter::Letters& CodePainter::letters_of(const QRawFont& font, QRgb color, double growth) {
  const auto matches = [&](const Letters& letters) {
    return letters.color == color && letters.growth == growth && letters.font == font;
  };
  const auto found = std::ranges::find_if(letters_, matches);
  return found == letters_.end() ? letters_.emplace_back(font, color, growth) : *found;
}

QPointF CodePainter::to_pixels(QPointF place) const {
  return painter_.worldTransform().map(place) * pixel_ratio_;
}

void CodePainter::draw() {
  painter_.save();
  const QTransform scene = painter_.worldTransform();
  const QTransform pixels = QTransform::fromScale(1 / pixel_ratio_, 1 / pixel_ratio_);
  for (Letters& letters : letters_) {
    if (needs_letter_pictures(letters.font, scale_)) {
      painter_.setWorldTransform(scene);
      for (QPointF& place : letters.places) place = to_pixels(place);
      painter_.setWorldTransform(pixels);
      draw_letter_pictures(painter_, letters.font, scale_, letters.color, letters.glyphs,
                           letters.places);
      continue;
    }
    painter_.setWorldTransform(scene);
    painter_.scale(letters.growth, letters.growth);
    painter_.setPen(QColor(letters.color));
    draw_glyphs(painter_, letters.font, letters.glyphs, letters.places);
  }
  painter_.setWorldTransform(pixels);
  painter_.setRenderHint(QPainter::Antialiasing, false);
  painter_.setPen(Qt::NoPen);
  for (const Bars& bars : bars_) {
    QColor color(bars.color);
    color.setAlphaF(bar_opacity);
    painter_.setBrush(color);
    painter_.drawRects(bars.rects);
  }
  painter_.restore();
  letters_.clear();
  bars_.clear();
}

void prepare_letters(double scale, double device_pixel_ratio) {
  static double prepared_scale = 0;
  const double device_scale = scale * device_pixel_ratio;
  if (std::exchange(prepared_scale, device_scale) == device_scale) return;
  for (const double step : {1.1, 1 / 1.1}) make_letters(device_scale * step);
}
