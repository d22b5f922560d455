#include "shell/canvases/picture_alias_pattern.h"

#include <QDir>

#include "base/python_text.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/items/picture_item.h"

QStringList picture_aliases(const QStringList& file_names) {
  QStringList aliases;
  for (const QString& name : file_names)
    if (QDir::match(picture_files + QStringList("*.tiff"), name)) aliases += picture_name(name);
  return aliases;
}

QRegularExpression picture_alias_pattern(QStringList aliases) {
  std::ranges::stable_sort(aliases, std::ranges::greater(), character_count);
  for (QString& alias : aliases) alias = QRegularExpression::escape(alias);
  // An empty pattern would match everywhere.
  return QRegularExpression(aliases.isEmpty() ? "(?!)" : aliases.join('|'));
}
