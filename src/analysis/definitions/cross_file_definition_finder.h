#pragma once

#include <QSet>

#include "analysis/definitions/find_definition.h"
#include "analysis/definitions/source_definitions.h"

// What the finders of one question share.
struct DefinitionSearch {
  QString folder_path;
  QHash<QString, SourceDefinitionsPtr> sources = {};  // by path, each read once
  QSet<QStringList> searched = {};                    // file and name: rings of imports end
  std::optional<Error> failure = {};                  // Python can't be asked

  SourceDefinitionsPtr source_of(const QString& file_path);
};

// Finds names that are used in one file. What the file does not define itself is looked for in
// those that it imports from, by further finders.
class CrossFileDefinitionFinder {
 public:
  CrossFileDefinitionFinder(const QString& file_path, DefinitionSearch& search);

  // A variable or an attribute.
  std::optional<DefinitionPlace> search_var_attr(const UsedName& use);
  // A function, a class or, with owners, a method.
  std::optional<DefinitionPlace> search_func_class(const UsedName& use);

 private:
  std::optional<int> search_in_file(const UsedName& use);
  std::optional<int> search_in_functions(const UsedName& use) const;
  std::optional<int> search_in_classes(const UsedName& use) const;
  bool is_in_reach(int line, int lineno) const;
  QList<BindingRecord> check_assign_in_class_contain_target(const BlockRecord& class_info,
                                                            const UsedName& use) const;
  QList<BindingRecord> check_assign_in_class_with_same_name(const BlockRecord& class_info,
                                                            const UsedName& use) const;
  std::optional<BlockRecord> locate_class_with_same_name(const UsedName& use);
  QString get_target_right_value(int lineno, const QString& name) const;

  std::optional<int> check_func_class_without_attr(const UsedName& use) const;
  std::optional<int> search_method(const UsedName& use);
  std::optional<BlockRecord> check_class_with_attr(const UsedName& use);

  // The outermost owner, as a variable of this file.
  std::optional<int> search_root_owner(const UsedName& use);
  const ImportRecord* check_import(const QString& name) const;
  const ImportRecord* import_of_root_owner(const UsedName& use);
  QList<ImportRecord> check_star_import() const;
  std::optional<QString> file_of(const ImportRecord& import) const;

  using Search = std::optional<DefinitionPlace> (CrossFileDefinitionFinder::*)(const UsedName&);
  std::optional<DefinitionPlace> search_imported(const ImportRecord& import, UsedName use,
                                                 Search search);

  const QString file_path_;
  DefinitionSearch& search_;
  const SourceDefinitionsPtr source_;
  int search_depth_level_ = 0;
};
