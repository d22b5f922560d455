#pragma once

#include <QStringList>
#include <optional>

#include "base/result.h"

// Finds where a name is defined, without running any code: in its own file, in another file of the
// project, or in an installed module. Waits for Python and the disk, so the window calls it on
// another thread. Files that have been looked at are kept until they change.

struct DefinitionPlace {
  QString file_path;
  int line = 0;  // from 1

  bool operator==(const DefinitionPlace&) const = default;
};
// An Error says that Python can't be run or does not answer.
using DefinitionResult = Result<std::optional<DefinitionPlace>>;

struct SoughtName {
  QString file_path;  // where the name is used
  QString name;
  int line_no = 0;          // from 1
  QStringList parent_list;  // os and path in os.path.join
  QString folder_path;      // the project
};
DefinitionResult find_definition(const SoughtName& sought);

// The same for the name at a place of a file, as someone points at it.
struct PointedName {
  QString file_path;
  QString text;  // of the file, which may not be on disk yet
  int line_no = 0;
  qsizetype column = 0;
  QString folder_path;
};
DefinitionResult find_pointed_definition(const PointedName& pointed);
