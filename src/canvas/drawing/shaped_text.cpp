#include "canvas/drawing/shaped_text.h"

#include <QCache>

namespace {

constexpr int kept_characters = 200'000;

struct ShapedText {
  ColorSpans spans;
  QList<ColorGlyphs> glyphs;
};

}  // namespace

QList<ColorGlyphs> shape_text(QStringView text, const ColorSpans& spans, CodeFont font) {
  static QCache<std::pair<QString, int>, ShapedText> kept(kept_characters);
  const std::pair<QString, int> key(text.toString(), int(font));
  if (const ShapedText* found = kept.object(key); found && found->spans == spans)
    return found->glyphs;

  const std::unique_ptr<QTextLayout> layout = lay_out(text, font);
  QList<ColorGlyphs> glyphs;
  for (const ColorSpan& span : spans)
    for (const QGlyphRun& run : layout->glyphRuns(span.start, span.end - span.start))
      glyphs.append({span.color, run});
  kept.insert(key, new ShapedText{spans, glyphs}, text.size());
  return glyphs;
}
