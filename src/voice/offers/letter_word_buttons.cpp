#include "voice/offers/letter_word_buttons.h"

#include <QIcon>
#include <QPushButton>

LetterWordButtons::LetterWordButtons(QWidget* parent) : QWidget(parent) {
  setFocusPolicy(Qt::NoFocus);
}

void LetterWordButtons::show_cells(const QList<Cell>& cells) {
  QList<QPushButton*> unused = buttons_;
  QList<QPushButton*> used;
  cells_.clear();
  constexpr int widest = 150;  // four long words have room in a small window
  int width = row_height;
  for (const Cell& cell : cells) {
    const auto known = std::ranges::find_if(unused, [&cell](const QPushButton* button) {
      return button->property("part") == QLatin1String(cell.part);
    });
    QPushButton* button = known == unused.end() ? make_button(cell) : *known;
    unused.removeOne(button);
    button->ensurePolished();  // has its font from the theme
    const QString text = button->fontMetrics().elidedText(cell.word, Qt::ElideMiddle, widest);
    if (cell.act != Act::DeleteWord)
      button->setText(text == " " ? "␣" : QString(text).replace('&', "&&"));
    button->setToolTip(text == cell.word ? cell.tip : cell.word);
    width = std::max(width, button->sizeHint().width());
    cells_[button] = cell;
    used += button;
  }
  for (QPushButton* button : unused) button->hide();
  for (QPushButton* button : used) {
    button->setGeometry(0, cells_[button].row * row_height, width, row_height);
    button->show();
  }
  resize(width, cells.isEmpty() ? 0 : (cells.last().row + 1) * row_height);
}

QPushButton* LetterWordButtons::make_button(const Cell& cell) {
  auto* button = new QPushButton(this);
  button->setProperty("part", QLatin1String(cell.part));
  button->setFocusPolicy(Qt::NoFocus);
  if (cell.act == Act::DeleteWord) {
    button->setIcon(QIcon(":/icons/close.svg"));
    button->setIconSize({12, 12});
  }
  connect(button, &QPushButton::clicked, this, [this, button] {
    const Cell clicked_cell = cells_[button];
    emit clicked(clicked_cell.act, clicked_cell.word);
  });
  buttons_ += button;
  return button;
}
