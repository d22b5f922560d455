#pragma once

#include "analysis/runs/code_index.h"

// Paths through a program that is traced, with what is known of their lines.

struct PathStep {
  int line = 0;
  QList<int> connected_lines;
  // Of the function or class that begins here. With a connect list there is one for each time that
  // a path comes by.
  QStringList names;

  bool operator==(const PathStep&) const = default;
};

// As in "[[2, 'check'], [4], [8, 'load']]".
QString path_text(const QList<PathStep>& path);

struct AnnotatedPaths {
  QList<QList<PathStep>> rows;  // repeated paths are left out
  QHash<int, QString> names_by_line;
  QList<QStringList> names_per_path;
};

// `name_dict1` has the names of definitions by their first line, `Alist_dict` the lines connected
// with another.
AnnotatedPaths annotate_paths_with_names(const QList<QList<int>>& paths,
                                         const QHash<int, QString>& name_dict1,
                                         const QHash<int, QList<int>>& Alist_dict = {});

struct ConnectLists {
  // All that the steps hold, each once.
  QList<int> lines;
  QStringList names;

  QList<QList<PathStep>> rows;
  QHash<int, QString> names_by_line;
};
ConnectLists build_connect_lists(const CodeIndexHolder& analyzer, const QList<QList<int>>& paths);
