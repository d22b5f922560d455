#pragma once

#include <QHash>
#include <QWidget>

class QPushButton;

// A column of the bar: buttons below each other, as wide as the longest text. It keeps them for the
// next words, because new ones take long.
class LetterWordButtons : public QWidget {
  Q_OBJECT
 public:
  enum class Act { ChangeHead, DeleteWord, Pick, Add };
  struct Cell {
    int row;
    Act act;
    QString word;
    const char* part = "";  // how the theme draws it
    QString tip = {};
  };
  static constexpr int row_height = 24;

  explicit LetterWordButtons(QWidget* parent);
  void show_cells(const QList<Cell>& cells);

 signals:
  void clicked(LetterWordButtons::Act act, const QString& word);

 private:
  QPushButton* make_button(const Cell& cell);

  QList<QPushButton*> buttons_;
  QHash<const QPushButton*, Cell> cells_;  // of those that are shown
};
