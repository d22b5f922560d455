#include "canvas/folders/folder_painter.h"

#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_painter.h"

namespace {

constexpr double margin = 8;
constexpr double level_width = 18;
constexpr double icon_size = 17;
constexpr double name_start = 2 * icon_size + 6;  // from the arrow's left edge

QString icon_of(const FolderRow& row) {
  static const QStringList pictures{"bmp", "gif", "ico", "jpeg", "jpg", "png", "svg", "webp"};
  if (row.is_folder) return row.icon_is_right ? "folder" : "folder-open";
  const QString ending = row.source().section('.', -1).toLower();
  if (ending == "py") return "python-file";
  return pictures.contains(ending) ? "picture" : "text-file";
}

// On whole pixels, or the thin lines would blur.
void draw_icon(QPainter& painter, const QIcon& icon, const QPointF& center) {
  const QTransform scene = painter.worldTransform();
  const int size = qRound(icon_size * scene.m11());
  QRect place(0, 0, size, size);
  place.moveCenter(scene.map(center).toPoint());
  painter.resetTransform();
  icon.paint(&painter, place);
  painter.setWorldTransform(scene);
}

void draw_ground(QPainter& painter, const QRectF& ground, bool is_chosen, bool is_in_front) {
  constexpr double edge_width = 3;
  if (is_chosen || is_in_front)
    painter.fillRect(ground, QColor(is_chosen ? chosen_row_color : front_row_color));
  if (is_in_front)
    painter.fillRect(QRectF(0, ground.y(), edge_width, ground.height()), QColor(accent_color));
}

}  // namespace

QSizeF FolderPainter::place(const QList<FolderRowPtr>& rows) {
  const CodeMetrics& metrics = CodeMetrics::of();
  double width = 0;
  double y = margin;
  for (const FolderRowPtr& row : rows) {
    row->x = margin + row->level * level_width;
    row->y = y;
    row->w = name_start + metrics.width(row->source());
    row->h = metrics.line_height() + 1;
    width = std::max(width, row->right());
    y = row->bottom();
  }
  return {width + margin, y + margin};
}

void FolderPainter::draw(QPainter& painter, const QRectF& exposed, const QList<FolderRowPtr>& rows,
                         const CodeLine* chosen, const QString& file_in_front) {
  painter.fillRect(exposed, QColor(desk_color));
  CodePainter names(painter, exposed);
  auto place = std::ranges::lower_bound(rows, names.reach().top(), {}, &FolderRow::bottom);
  for (; place != rows.end() && (*place)->y < names.reach().bottom(); ++place) {
    const FolderRow& row = **place;
    const bool is_chosen = &row == chosen;
    draw_ground(painter, {exposed.x(), row.y, exposed.width(), row.h}, is_chosen,
                row.folder_path == file_in_front);
    names.add_text({row.x + name_start, row.y}, row.source(),
                   is_chosen ? chosen_text_color : text_color);
    if (names.shows_bars()) continue;
    QPointF center(row.x + icon_size / 2, row.y + row.h / 2);
    if (row.is_folder)
      draw_icon(painter, icon(row.icon_is_right ? "chevron-right" : "chevron-down"), center);
    center.rx() += icon_size;
    draw_icon(painter, icon(icon_of(row)), center);
  }
  names.draw();
}

const QIcon& FolderPainter::icon(const QString& name) {
  QIcon& icon = icons_[name];
  if (icon.isNull()) icon = QIcon(":/icons/" + name + ".svg");
  return icon;
}
