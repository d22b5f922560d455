#include "canvas/drawing/letter_pictures.h"

#include <QCache>

namespace {

constexpr double toolkit_limit = 64;
constexpr int kept_bytes = 64'000'000;

struct LetterPicture {
  QImage image;
  QPoint corner;  // from the place of the letter
};

LetterPicture make_picture(const QRawFont& font, quint32 glyph, QRgb color) {
  QImage image = font.alphaMapForGlyph(glyph, QRawFont::PixelAntialiasing);
  const QPoint corner = font.boundingRect(glyph).topLeft().toPoint();
  if (image.isNull() || image.depth() == 32)
    return {image, corner};  // an emoji has its own colours
  QList<QRgb> shades;
  for (int alpha = 0; alpha < 256; ++alpha)
    shades += qRgba(qRed(color), qGreen(color), qBlue(color), alpha);
  image.reinterpretAsFormat(QImage::Format_Indexed8);
  image.setColorTable(shades);
  image.convertTo(QImage::Format_ARGB32_Premultiplied);
  return {image, corner};
}

// The letters of one scale.
class LetterStore {
 public:
  void set_scale(double scale) {
    if (std::exchange(scale_, scale) == scale) return;
    fonts_.clear();
    pictures_.clear();
  }

  LetterPicture picture(const QRawFont& font, quint32 glyph, QRgb color) {
    const Key key(font, {glyph, color});
    if (const LetterPicture* kept = pictures_.object(key)) return *kept;
    const LetterPicture picture = make_picture(sized(font), glyph, color);
    pictures_.insert(key, new LetterPicture(picture), picture.image.sizeInBytes());
    return picture;
  }

 private:
  using Key = std::pair<QRawFont, std::pair<quint32, QRgb>>;

  const QRawFont& sized(const QRawFont& font) {
    QRawFont& result = fonts_[font];
    if (!result.isValid()) {
      result = font;
      result.setPixelSize(font.pixelSize() * scale_);
    }
    return result;
  }

  double scale_ = 0;
  QHash<QRawFont, QRawFont> fonts_;
  QCache<Key, LetterPicture> pictures_{kept_bytes};
};

}  // namespace

bool needs_letter_pictures(const QRawFont& font, double device_scale) {
  return font.pixelSize() * device_scale >= toolkit_limit;  // its size is -1 if it draws boxes
}

void draw_letter_pictures(QPainter& painter, const QRawFont& font, double device_scale, QRgb color,
                          const QList<quint32>& glyphs, const QList<QPointF>& places) {
  static LetterStore store;
  store.set_scale(device_scale);
  for (qsizetype index = 0; index < glyphs.size(); ++index) {
    const LetterPicture picture = store.picture(font, glyphs[index], color);
    painter.drawImage(places[index].toPoint() + picture.corner, picture.image);
  }
}
