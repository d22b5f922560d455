#include "run/file_moves.h"

#include "base/paths.h"

QString FileMoves::present_path(QString path) const {
  for (const auto& [from, to] : moves_) path = path_after_move(path, from, to);
  return path;
}
