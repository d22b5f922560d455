#include "video/subtitle_overlay.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainter>
#include <QRawFont>
#include <QTextBoundaryFinder>
#include <cmath>

#include "base/python_text.h"
#include "video/picture_tools.h"

namespace {

constexpr int margin = 20;
constexpr int line_spacing = 5;

// What a reader takes for one character, such as an emoji with all its signs.
QStringList letters_of(const QString& text) {
  QStringList letters;
  QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
  for (qsizetype start = 0, end; (end = finder.toNextBoundary()) > 0; start = end)
    letters.append(text.sliced(start, end - start));
  return letters;
}

// From the pen's way and the ink, as each can be the longer one. Letters of several fonts in a line
// have more ink than the toolkit tells.
QRectF line_extent(const QFontMetricsF& metrics, const QString& line) {
  return metrics.tightBoundingRect(line).united(QRectF(0, -1, metrics.horizontalAdvance(line), 1));
}

QStringList wrap_subtitle(const QString& text, int max_line_chars, int font_size, int box_width,
                          const QFontMetricsF& metrics) {
  if (max_line_chars <= 0) max_line_chars = std::max(1, int(box_width / (font_size * 0.6)));
  return wrap_words(text, max_line_chars, [&](const QString& line) {
    return line_extent(metrics, line).width() <= box_width;
  });
}

void draw_lines(QImage& box, const QStringList& lines, int line_distance, double h_pos,
                const QFont& font, const QColor& color) {
  if (lines.isEmpty()) return;
  const QFontMetricsF metrics(font);
  // Some fonts leave much room above their letters, which would push the last line out of the box.
  const double lowest = box.height() - (lines.size() - 1) * line_distance -
                        line_extent(metrics, lines.last()).bottom();
  double base_line = std::max(std::ceil(-line_extent(metrics, lines.first()).top()),
                              std::floor(std::min(metrics.ascent(), lowest)));
  QPainter painter(&box);
  painter.setFont(font);
  painter.setPen(QColor(color.rgb()));
  for (const QString& line : lines) {
    const QRectF extent = line_extent(metrics, line);
    const double x = (box.width() - extent.width()) * h_pos - extent.left();
    painter.drawText(QPointF(x, base_line), line);
    base_line += line_distance;
  }
}

}  // namespace

SubtitleFont::SubtitleFont(const QString& font_path, int font_size)
    : families_(QGuiApplication::font().families()), font_size_(std::max(font_size, 1)) {
  if (font_path.isEmpty()) return;
  const QRawFont file(font_path, font_size_);
  if (!file.isValid()) return;
  QStringList families = {file.familyName()};
  // A loaded font stays: taking one out makes the toolkit read all fonts again, under the window.
  if (!QFontDatabase::styles(file.familyName()).contains(file.styleName()))
    families = QFontDatabase::applicationFontFamilies(QFontDatabase::addApplicationFont(font_path));
  if (families.isEmpty()) return;
  families_ = families.first(1);
  style_ = file.styleName();
}

QFont SubtitleFont::font() const {
  QFont font(families_);
  font.setStyleName(style_);
  font.setPixelSize(font_size_);
  font.setStyleStrategy(QFont::NoSubpixelAntialias);  // its coloured edges are for screens
  return font;
}

QStringList wrap_words(const QString& text, int max_letters,
                       const std::function<bool(const QString& line)>& fits) {
  const auto is_line = [&](const QString& line) {
    const QString seen = strip_right(line);
    return letters_of(seen).size() <= max_letters && fits(seen);
  };
  // A word, or its part up to a hyphen, with the white space behind it.
  static const QRegularExpression word_pattern(R"(\S+?((?<=\p{L}-)(?=\p{L})|\s+|$))",
                                               QRegularExpression::UseUnicodePropertiesOption);
  QStringList lines;
  QString line;
  for (const QRegularExpressionMatch& match : word_pattern.globalMatch(text)) {
    const QString word = match.captured().replace(QRegularExpression("\\s"), " ");
    for (const QString& piece : is_line(word) ? QStringList(word) : letters_of(word)) {
      if (!line.isEmpty() && !is_line(line + piece))
        lines.append(strip_right(std::exchange(line, {})));
      line += piece;
    }
  }
  if (!line.isEmpty()) lines.append(strip_right(line));
  return lines;
}

SubtitleMoment subtitle_moment(SubtitleAnimation animation, double current_time,
                               double total_duration, const SubtitlePosition& position,
                               QSize frame_size, int box_height) {
  const double phase =
      total_duration < 0.6 ? total_duration / 4 : 0.3;  // seconds to come, and to go
  const bool is_coming = current_time < phase;
  const double left = total_duration - current_time;
  const double shown = is_coming ? current_time / phase : std::min(left / phase, 1.0);

  const int room = frame_size.width() - 2 * margin;
  QSize size(room, box_height);
  int top = std::max(0, std::min(int(frame_size.height() * position.v_pos - box_height / 2.0),
                                 frame_size.height() - box_height));
  int alpha = 255;
  if (animation == SubtitleAnimation::Zoom) {
    const double scale = 0.1 + 0.9 * shown;
    size = QSize(int(room * scale), int(box_height * scale));
  } else if (animation == SubtitleAnimation::SlideIn) {
    const int distance = int(box_height * (1 - shown));
    top += is_coming ? distance : -distance;
  } else if (animation == SubtitleAnimation::FadeInOut) {
    alpha = int(255 * shown);
  }
  const int x = margin + int((room - size.width()) * position.h_pos);
  return {QRect(QPoint(x, top), size), alpha};
}

SubtitleOverlay::SubtitleOverlay(const DialogueEntry& clause, double total_duration,
                                 const RenderJobParams& params, const SubtitleFont& subtitle_font,
                                 QSize frame_size)
    : position_(params.subtitle_position_of(clause.speaker)),
      total_duration_(total_duration),
      animation_(params.subtitle_animation) {
  const int width = frame_size.width() - 2 * margin;
  if (width <= 0) return;  // a tiny picture has no room for words

  const QFont font = subtitle_font.font();
  const QFontMetricsF metrics(font);
  const int letter_height = int(std::ceil(metrics.tightBoundingRect("Tg").height()));
  const int line_distance =
      (letter_height > 0 ? letter_height : int(font.pixelSize() * 1.2)) + line_spacing;
  QStringList lines =
      wrap_subtitle(clause.text, params.max_line_chars, font.pixelSize(), width, metrics);
  // What begins below the frame is never read, and a box for all of a long text could be huge.
  lines = lines.first(std::min(int(lines.size()), frame_size.height() / line_distance + 1));

  const int text_height = int(lines.size()) * line_distance - line_spacing;
  box_ = QImage(width, text_height + 2 * margin, QImage::Format_ARGB32_Premultiplied);
  box_.fill(params.bg_color);
  draw_lines(box_, lines, line_distance, position_.h_pos, font, params.text_color);
}

void SubtitleOverlay::render_subtitle_frame(QImage& frame, double current_time) const {
  if (box_.isNull() || current_time >= total_duration_) return;
  const SubtitleMoment moment = subtitle_moment(animation_, current_time, total_duration_,
                                                position_, frame.size(), box_.height());
  if (moment.box.isEmpty()) return;
  const QImage box = moment.box.size() == box_.size()
                         ? box_
                         : resize_lanczos(box_, moment.box.size(), never_stopped);
  QPainter painter(&frame);
  painter.setOpacity(moment.alpha / 255.0);
  painter.drawImage(moment.box.topLeft(), box);
}
