#include <QPainter>
#include <QStyleOptionGraphicsItem>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "canvas/canvas_scene.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/long_line_layout.h"

namespace {

struct CharAdvance {
  double width;
  const char* characters;
};
constexpr CharAdvance char_advance_widths[] = {
    {2, "'"},        {2.65, "i"},       {2.66, "l"},
    {3, "!/:;I]j|"}, {3.18, "."},       {3.3, ",[\\"},
    {3.32, " "},     {3.33, "f"},       {3.34, "t"},
    {3.98, "("},     {4, ")-r{}`"},     {4.23, "\""},
    {5, "*"},        {6, "J^cksvxyz"},  {6.67, "0123456789LTbdeopu_"},
    {6.68, "aghn"},  {7, "#$+=?Zq~<>"}, {7.3, "F"},
    {7.67, "V"},     {7.87, "A"},       {8, "&BEKPSXY"},
    {8.56, "w"},     {8.67, "CDR"},     {9, "HNOU"},
    {9.3, "G"},      {9.33, "Q"},       {9.99, "M"},
    {10, "m"},       {11, "%"},         {11.31, "W"},
    {12, "@"}};

double advance_of(QChar character, const QFontMetricsF& metrics) {
  for (const CharAdvance& advance : char_advance_widths) {
    if (QLatin1String(advance.characters).contains(character)) return advance.width;
  }
  return metrics.horizontalAdvance(character);
}

}  // namespace

void CanvasCodeLineItem::set_lexer_state(LexerState state) {
  if (std::exchange(lexer_state_, state) != state) colour_tokens();
}

// None when the colour of the text was chosen.
QList<CodeSpan> CanvasCodeLineItem::spans() const {
  return fix_color.isValid() ? QList<CodeSpan>() : code_spans(real_text(), lexer_state_);
}

void CanvasCodeLineItem::colour_tokens() {
  if (LongLineLayout::of(*this)) return update();  // which finds them when it paints
  const QTextBlock line = document()->firstBlock();
  QTextLayout* layout = line.layout();
  // What an input method is composing stands in the layout only and moves the text behind it.
  const int composed = layout->preeditAreaText().size();
  const int composed_start = composed ? layout->preeditAreaPosition() : INT_MAX;
  QList<QTextLayout::FormatRange> formats;
  for (const CodeSpan& span : spans()) {
    const int start = span.start < composed_start ? span.start : span.start + composed;
    const int end = span.end <= composed_start ? span.end : span.end + composed;
    QTextCharFormat format;
    format.setForeground(QColor(code_color(span.kind)));
    formats += {start, end - start, format};
  }
  for (const QTextLayout::FormatRange& old : layout->formats()) {
    if (old.start >= composed_start && old.start + old.length <= composed_start + composed)
      formats += old;  // the input method's own
  }
  if (formats == layout->formats()) return;
  layout->setFormats(formats);
  document()->markContentsDirty(0, line.length());
}

void CanvasCodeLineItem::set_color(const QColor& color) {
  if (std::exchange(fix_color, color) == color) return;
  setDefaultTextColor(color.isValid() ? color : QColor(code_color(CodeKind::Plain)));
  colour_tokens();
}

QList<std::pair<int, QColor>> CanvasCodeLineItem::token_colors() const {
  QList<std::pair<int, QColor>> runs;
  int end = 0;
  const auto add_plain_until = [&](int next) {
    if (next > end) runs.emplaceBack(next - end, defaultTextColor());
  };
  for (const CodeSpan& span : spans()) {
    add_plain_until(span.start);
    runs.emplaceBack(span.end - span.start, QColor(code_color(span.kind)));
    end = span.end;
  }
  add_plain_until(real_text().size());
  return runs;
}

QString CanvasCodeLineItem::generate_html_text() const {
  const QString text = real_text();
  QString html = "<p>";
  int start = 0;
  for (const auto& [length, color] : token_colors()) {
    QString run = text.mid(start, length);
    run.replace('&', "&amp;").replace(' ', "&nbsp;").replace('<', "&lt;").replace('>', "&gt;");
    html += "<span style=\"color:" + color.name() + ";\">" + run + "</span>";
    start += length;
  }
  return html + "</p>";
}

void CanvasCodeLineItem::paint_color_text(QPainter& painter, double x_offset,
                                          double y_offset) const {
  const QString text = real_text();
  const QFontMetricsF metrics(font());
  painter.setFont(font());
  double x = x_offset + left_and_right_backspace;
  int index = 0;
  for (const auto& [length, color] : token_colors()) {
    painter.setPen(color);
    for (const int end = index + length; index < end; ++index) {
      const double advance = advance_of(text[index], metrics);
      painter.drawText(QRectF(x, y_offset + up_backspace, advance, 15), text[index]);
      x += advance;
    }
  }
}

void CanvasCodeLineItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option,
                               QWidget* widget) {
  const CanvasScene* scene = canvas_scene();
  if (effect.paint_method && !(scene && scene->kind() == CanvasKind::AiArea))
    return drawTextMethod(*painter);
  const LinePtr line = line_belongto.lock();
  if (scene && (CodePainter(*painter, {}).shows_bars() || (line && !LineItems::shows_text(*line))))
    return;  // drawn by the scene, like all others
  QStyleOptionGraphicsItem text_option(*option);
  text_option.state &= ~QStyle::State_HasFocus;                 // draws a frame
  text_option.exposedRect = QGraphicsTextItem::boundingRect();  // letters reach out of ours
  QGraphicsTextItem::paint(painter, &text_option, widget);
}

void CanvasCodeLineItem::drawTextMethod(QPainter& painter) const {
  const QFontMetricsF metrics(font());
  const QString text = real_text();
  const QRectF place(boundingRect().topLeft(),
                     QSizeF(metrics.horizontalAdvance(text), metrics.height()));
  painter.setClipRect(place.adjusted(0, place.height() - effect.current_height, 0, 0));
  painter.setPen(Qt::red);
  painter.setFont(font());
  painter.drawText(place, Qt::TextSingleLine, text);
}

void CanvasCodeLineItem::highlight_itself(const QColor& color) {
  highlight_characters_after_index(0, color);
}

void CanvasCodeLineItem::dis_high_light_itself() { remove_highlight_after_index(0); }

void CanvasCodeLineItem::highlight_characters_after_index(int index, const QColor& color) {
  highlight_between_indices(index, INT_MAX, color);
}

void CanvasCodeLineItem::remove_highlight_after_index(int index) {
  highlight_characters_after_index(index, Qt::transparent);
}

void CanvasCodeLineItem::highlight_characters_before_index(int index, const QColor& color) {
  highlight_between_indices(0, index, color);
}

void CanvasCodeLineItem::highlight_between_indices(int index1, int index2, const QColor& color) {
  QTextCharFormat ground;
  ground.setBackground(color.isValid() ? color : highlight_color);
  cursor_over(index1, index2).mergeCharFormat(ground);
}

void CanvasCodeLineItem::highlight_next_character() {
  highlight_characters_after_index(textCursor().position(), QColor(match_color));
}
