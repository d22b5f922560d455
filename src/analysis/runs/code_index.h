#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <utility>

#include "base/ordered_json.h"

// What is known of the functions and classes in the file that is being debugged. Lines count
// from 1.
struct CodeIndexHolder {
  // The name that a definition on this line has, in the order in which they became known.
  QList<std::pair<int, QString>> defined_func_and_class_name_lineno;
  // First and last lines in groups; what stands inside another definition comes behind it.
  QList<QList<std::pair<int, int>>> all_functions;
  QHash<int, int> defined_func_start_end_dict;
  // Each a line and those connected with it.
  QList<QList<int>> from_start_to_connect_list;
};

// As the agent tells it.
CodeIndexHolder code_index(const JsonObject& answer);
