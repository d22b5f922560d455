#include "analysis/scope_search.h"

#include <algorithm>

#include "analysis/module_lookup.h"

namespace {

using Place = std::optional<DefinitionPlace>;

class ScopeSearch {
 public:
  ScopeSearch(const QString& file_path, bool is_called, DefinitionSearch& search)
      : file_path_(file_path),
        is_called_(is_called),
        search_(search),
        source_(search.source_of(file_path)) {}

  Place find(const UsedName& use) {
    const DefinitionRecords& records = source_->records;
    if (use.attr_parent_list.isEmpty()) {
      if (const std::optional<int> line = records.find_in_scope(use.name, use.lineno))
        return DefinitionPlace{file_path_, *line};
    } else if (const Place place = find_in_class(use)) {
      return place;
    }
    const QStringList names = use.attr_parent_list + QStringList{use.name};
    for (const ImportRecord& import : records.import_list) {
      const QString bound_name = import.asname.value_or(import.name.section('.', 0, 0));
      if (bound_name != names.first() && import.name != "*") continue;
      if (const Place place = find_imported(import, names)) return place;
      // From a module without source this is all that there is to see.
      if (names.size() == 1 && import.name != "*") return DefinitionPlace{file_path_, import.line};
    }
    return std::nullopt;
  }

 private:
  // In the class around the use or, for others than self, in that of the owner's name.
  Place find_in_class(const UsedName& use) {
    const DefinitionRecords& records = source_->records;
    const QString owner = use.attr_parent_list.first();
    QList<BlockRecord> classes =
        owner == "self" ? records.locate_class(use.lineno) : records.class_list;
    if (owner != "self")
      classes.removeIf([&](const BlockRecord& each) { return each.name != owner; });
    if (classes.isEmpty() || use.attr_parent_list.size() > 1) return std::nullopt;
    const BlockRecord& found = classes.first();
    for (const ScopeRecord& record : records.scope_list)
      if (record.name == use.name && record.block_line == found.first_line)
        return DefinitionPlace{file_path_, record.line};
    for (const QString& base : found.bases) {
      const UsedName inherited{use.name, found.first_line, found.column, DefinedName::Kind::Attr,
                               base.split('.')};
      if (const Place place = find_in(file_path_, inherited)) return place;
    }
    return std::nullopt;
  }

  // The first name is the one that the import has made known.
  Place find_imported(const ImportRecord& import, QStringList names) {
    if (import.name != "*") names.removeFirst();
    const bool is_module = import.module.isEmpty() && import.level == 0;
    QString module = import.module;
    if (is_module)
      module = import.asname ? import.name : import.name.section('.', 0, 0);
    else if (import.name != "*")
      names.prepend(import.name);
    std::optional<QString> file = file_of(module, import.level);
    while (!names.isEmpty()) {
      const QString inner = module.isEmpty() ? names.first() : module + '.' + names.first();
      const std::optional<QString> inner_file = file_of(inner, import.level);
      if (!inner_file || inner_file->isEmpty()) break;
      module = inner;
      file = inner_file;
      names.removeFirst();
    }
    if (!file || file->isEmpty()) return std::nullopt;
    if (names.isEmpty()) return DefinitionPlace{*file, 1};
    const QString name = names.takeLast();
    return find_in(*file,
                   {name, int(search_.source_of(*file)->line_count) + 1, 0,
                    names.isEmpty() ? DefinedName::Kind::Var : DefinedName::Kind::Attr, names});
  }

  std::optional<QString> file_of(const QString& module, int level) const {
    return find_imported_file(module, level, file_path_, search_.folder_path);
  }

  // Once for each question, or rings of imports would not end.
  Place find_in(const QString& file_path, const UsedName& use) {
    const QStringList question =
        QStringList{file_path, "everywhere", use.name} + use.attr_parent_list;
    if (search_.searched.contains(question)) return std::nullopt;
    search_.searched += question;
    return search_everywhere(file_path, use, is_called_, search_);
  }

  const QString file_path_;
  const bool is_called_;
  DefinitionSearch& search_;
  const SourceDefinitionsPtr source_;
};

}  // namespace

std::optional<DefinitionPlace> search_everywhere(const QString& file_path, const UsedName& use,
                                                 bool is_called, DefinitionSearch& search) {
  CrossFileDefinitionFinder finder(file_path, search);
  if (!is_called)
    if (const Place place = finder.search_var_attr(use)) return place;
  // What is not called can be a function, too.
  if (const Place place = finder.search_func_class(use)) return place;
  return ScopeSearch(file_path, is_called, search).find(use);
}
