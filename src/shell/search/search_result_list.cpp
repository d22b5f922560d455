#include "shell/search/search_result_list.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

#include "canvas/document/canvas_boxes.h"
#include "canvas/drawing/canvas_colors.h"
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

QListWidgetItem* make_title(const QString& text) {
  QListWidgetItem* title = make_row(text, text);
  title->setFlags(Qt::NoItemFlags);  // keys pass it by
  return title;
}

int number_of(const QListWidgetItem* row) { return row ? row->data(Qt::UserRole).toInt() : 0; }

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
  lines_.clear();
  tips_.clear();
  int number = 0;
  for (const FoundLine& found : lines) {
    if (number == 0 || found.title != lines[number - 1].title)
      addItem(make_title(found.title + ":  "));
    const LinePtr line = found.line.lock();
    const QString text = line ? line->text_find().left(longest_shown).toString() : QString();
    QListWidgetItem* row = make_row(QString(8 * found.level + 4, ' ') + text, found.title);
    row->setData(Qt::UserRole, ++number);
    addItem(row);
  }
}

void SearchResultList::show_tips(const QString& title, const QList<FoundLine>& lines,
                                 const QList<SyntaxTip>& tips) {
  const bool had_tips = !tips_.isEmpty();
  const int scrolled = verticalScrollBar()->value();
  const bool chosen_by_voice = selected_item;
  // The same tip, or when it is gone the one that has its place now.
  int chosen = had_tips ? std::min(number_of(currentItem()), int(tips.size())) : 0;
  if (chosen > 0) {
    const int before = number_of(currentItem()) - 1;
    const LinePtr line = lines_[before].line.lock();
    for (int i = 0; i < tips.size(); ++i)
      if (tips[i].text == tips_[before].text && lines[i].line.lock() == line) chosen = i + 1;
  }
  show_matched_item_lines({}, {});
  lines_ = lines;
  tips_ = tips;
  addItem(make_title(title));
  for (int i = 0; i < tips.size(); ++i) {
    QListWidgetItem* row = make_row(tips[i].text, tool_tip_text({tips[i].text}));
    row->setData(Qt::UserRole, i + 1);
    addItem(row);
  }
  if (!had_tips) return;
  if (chosen > 0) setCurrentRow(chosen);
  if (chosen_by_voice) selected_item = currentItem();
  executeDelayedItemsLayout();
  verticalScrollBar()->setValue(scrolled);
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

double SearchResultList::paint_line_number(QPainter& painter, const QRect& place, int tip) const {
  constexpr int right = 64;
  const LinePtr line = lines_[tip].line.lock();
  const int number = line ? line->place() + 1 : tips_[tip].line_number;
  painter.setFont(font());
  painter.drawText(QRect(place.left(), place.top(), right, place.height()),
                   Qt::AlignRight | Qt::AlignVCenter, QString::number(number));
  const double x = place.left() + right;
  const double y = place.center().y() + 1;
  draw_tip_mark(painter, {x + 14, y, x + 32, y}, 2, tips_[tip].is_error);
  return x + 43;
}

void SearchResultList::paint_row(QPainter& painter, const QListWidgetItem& row) const {
  const bool is_title = row.data(Qt::UserRole).isNull();
  QColor letters_color = is_title ? strong_text_color : text_color;
  const QRect place = visualItemRect(&row);
  if (&row == selected_item) {
    painter.fillRect(place, Qt::yellow);
    letters_color = ink_color;
  } else if (&row == currentItem() && !is_title) {
    painter.fillRect(place, QColor(current_row_color));
    painter.fillRect(place.left(), place.top(), 2, place.height(), QColor(accent_color));
    letters_color = strong_text_color;
  }
  double x = place.left() + 6;
  if (!is_title && !tips_.isEmpty()) {
    painter.setPen(&row == selected_item ? letters_color : QColor(muted_text_color));
    x = paint_line_number(painter, place, number_of(&row) - 1);
  }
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
    draw(text.sliced(end, match.capturedStart() - end), letters_color, false);
    draw(match.captured(), Qt::red, true);  // red alone is hard to read
    end = match.capturedEnd();
  }
  draw(text.sliced(end), letters_color, false);
}
