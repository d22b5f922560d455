#pragma once

#include <QList>
#include <QStringView>

// Where the characters of a very long text of code stand, without a layout of it all, which takes
// seconds. The text consists of pieces that are laid out when they come in sight; the widths that
// letters have by themselves tell where each piece begins.
class LongText {
 public:
  static constexpr qsizetype least_size = 10'000;

  // Looks at the text of the caller.
  explicit LongText(QStringView text);

  struct Piece {
    int start;
    double x;
  };
  // All that reach into a part of the text's width.
  QList<Piece> pieces_between(double left, double right) const;
  QStringView text_of(const Piece& piece) const;

  double width() const { return places_.width; }
  double height() const { return places_.height; }
  // The left edge of a character.
  double x_of(qsizetype index) const;
  // The place between two characters that is nearest.
  qsizetype index_at(double x) const;

 private:
  struct Places {
    QList<Piece> pieces;
    double width = 0;
    double height = 0;
  };
  const Piece& piece_at(double x) const;
  static Places plain_places(qsizetype size);
  static Places find_places(QStringView text);

  QStringView text_;
  Places places_;  // with at least one piece
};
