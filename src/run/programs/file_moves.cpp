#include "run/programs/file_moves.h"

#include <ranges>

#include "base/paths.h"

QString FileMoves::present_path(QString path) const {
  for (const auto& [from, to] : moves_) path = path_after_move(path, from, to);
  return path;
}

QString FileMoves::path_at_start(QString path) const {
  for (const auto& [from, to] : moves_ | std::views::reverse)
    if (!to.isEmpty()) path = path_after_move(path, to, from);
  return path;
}
