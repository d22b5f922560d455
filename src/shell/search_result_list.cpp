#include "shell/search_result_list.h"

#include <QKeyEvent>
#include <QPainter>

#include "canvas/document/canvas_boxes.h"
#include "canvas/drawing/code_metrics.h"

namespace {

// Where several words fit, the longest one.
QRegularExpression any_of(QStringList words) {
  words.removeAll({});
  std::ranges::stable_sort(words, std::ranges::greater(), &QString::size);
  for (QString& word : words) word = QRegularExpression::escape(word);
  const QString nothing = "(?!)";
  return QRegularExpression(words.isEmpty() ? nothing : words.join('|'),
                            QRegularExpression::CaseInsensitiveOption);
}

QListWidgetItem* make_row(const QString& text, const QString& title) {
  auto* row = new QListWidgetItem(text);
  row->setToolTip(title);
  return row;
}

}  // namespace

SearchResultList::SearchResultList() {
  setFont(code_font());
  setUniformItemSizes(true);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

void SearchResultList::show_matched_item_lines(const QList<FoundLine>& lines,
                                               const QStringList& words) {
  constexpr int longest_shown = 1000;
  clear();
  selected_item = nullptr;
  words_ = any_of(words);
  int number = 0;
  for (const FoundLine& found : lines) {
    if (number == 0 || found.title != lines[number - 1].title) {
      QListWidgetItem* title = make_row(found.title + ":  ", found.title);
      title->setFlags(Qt::NoItemFlags);  // keys pass it by
      addItem(title);
    }
    const LinePtr line = found.line.lock();
    const QString text = line ? line->text_find().left(longest_shown).toString() : QString();
    QListWidgetItem* row = make_row(QString(8 * found.level + 4, ' ') + text, found.title);
    row->setData(Qt::UserRole, ++number);
    addItem(row);
  }
}

QListWidgetItem* SearchResultList::get_result_item_by_index(int number) const {
  for (int row = 0; row < count(); ++row)
    if (item(row)->data(Qt::UserRole) == number) return item(row);
  return nullptr;
}

// A step to another line does as a click on it, and Return as a double click.
void SearchResultList::keyPressEvent(QKeyEvent* event) {
  QListWidgetItem* before = currentItem();
  if (before && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) {
    emit itemDoubleClicked(before);
    return;
  }
  QListWidget::keyPressEvent(event);
  if (currentItem() && currentItem() != before) emit itemClicked(currentItem());
}

void SearchResultList::paintEvent(QPaintEvent*) {
  QPainter painter(viewport());
  for (int row = std::max(0, indexAt({}).row()); row < count(); ++row) {
    if (visualItemRect(item(row)).top() > viewport()->height()) break;
    paint_row(painter, *item(row));
  }
}

void SearchResultList::paint_row(QPainter& painter, const QListWidgetItem& row) const {
  const bool is_title = row.data(Qt::UserRole).isNull();
  QColor text_color = is_title ? "#e6eaed" : "#acb7c4";
  const QRect place = visualItemRect(&row);
  if (&row == selected_item) {
    painter.fillRect(place, Qt::yellow);
    text_color = "#151617";
  } else if (&row == currentItem() && !is_title) {
    painter.fillRect(place, "#2c2f33");
    painter.fillRect(place.left(), place.top(), 2, place.height(), "#ffaa00");
  }
  double x = place.left() + 6;
  const auto draw = [&](const QString& text, const QColor& color, bool is_bold) {
    QFont letters = font();
    letters.setBold(is_bold);
    painter.setFont(letters);
    painter.setPen(color);
    const QFontMetricsF metrics(letters);
    painter.drawText(QPointF(x, place.center().y() + (metrics.ascent() - metrics.descent()) / 2),
                     text);
    x += metrics.horizontalAdvance(text);
  };
  const QString text = row.text();
  qsizetype end = 0;
  for (const QRegularExpressionMatch& match : words_.globalMatch(text)) {
    draw(text.sliced(end, match.capturedStart() - end), text_color, false);
    draw(match.captured(), Qt::red, true);  // red alone is hard to read
    end = match.capturedEnd();
  }
  draw(text.sliced(end), text_color, false);
}
