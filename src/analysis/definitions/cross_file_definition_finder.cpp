#include "analysis/definitions/cross_file_definition_finder.h"

#include <algorithm>

#include "analysis/definitions/module_lookup.h"

namespace {

using Kind = DefinedName::Kind;

UsedName variable_at(const QString& name, const UsedName& use) {
  return {name, use.lineno, use.col_offset, Kind::Var, {}};
}

const BlockRecord* last_of_name(const QList<BlockRecord>& blocks, const QString& name) {
  const auto found = std::find_if(blocks.rbegin(), blocks.rend(),
                                  [&](const BlockRecord& block) { return block.name == name; });
  return found == blocks.rend() ? nullptr : &*found;
}

}  // namespace

SourceDefinitionsPtr DefinitionSearch::source_of(const QString& file_path) {
  SourceDefinitionsPtr& source = sources[file_path];
  if (source) return source;
  const Result<SourceDefinitionsPtr> read = definitions_in_file(file_path);
  if (!read) failure = Error{read.error()};
  return source = read.value_or(std::make_shared<SourceDefinitions>());
}

CrossFileDefinitionFinder::CrossFileDefinitionFinder(const QString& file_path,
                                                     DefinitionSearch& search)
    : file_path_(file_path), search_(search), source_(search.source_of(file_path)) {}

std::optional<DefinitionPlace> CrossFileDefinitionFinder::search_var_attr(const UsedName& use) {
  if (const std::optional<int> line = search_in_file(use))
    return DefinitionPlace{file_path_, *line};
  const ImportRecord* import =
      use.attr_parent_list.isEmpty() ? check_import(use.name) : import_of_root_owner(use);
  if (!import) return std::nullopt;
  return search_imported(*import, use, &CrossFileDefinitionFinder::search_var_attr);
}

std::optional<int> CrossFileDefinitionFinder::search_in_file(const UsedName& use) {
  ++search_depth_level_;
  if (const std::optional<int> line = search_in_functions(use)) return line;
  if (const std::optional<int> line = search_in_classes(use)) return line;
  if (const std::optional<BlockRecord> owner = locate_class_with_same_name(use)) {
    const QList<BindingRecord> found = check_assign_in_class_with_same_name(*owner, use);
    if (!found.isEmpty()) return latest_line(found);
  }
  const DefinitionRecords& records = source_->records;
  if (const std::optional<int> line = latest_line(records.check_global_assign(use))) return line;
  return latest_line(records.check_global_for(use));
}

std::optional<int> CrossFileDefinitionFinder::search_in_functions(const UsedName& use) const {
  const DefinitionRecords& records = source_->records;
  for (const BlockRecord& function : records.locate_function(use.lineno)) {
    if (const std::optional<int> line = latest_line(records.check_assign_in_func(function, use) +
                                                    records.check_for_in_func(function, use)))
      return line;
    // Parameters count only as the owner of what is looked for.
    if (search_depth_level_ > 1 && check_func_arg(function, use)) return function.first_line;
  }
  return std::nullopt;
}

std::optional<int> CrossFileDefinitionFinder::search_in_classes(const UsedName& use) const {
  const QList<BlockRecord> classes = source_->records.locate_class(use.lineno);
  if (!classes.isEmpty() && use.name == "self") return classes.first().first_line;
  for (const BlockRecord& around : classes) {
    const QList<BindingRecord> found = check_assign_in_class_contain_target(around, use);
    const auto last = std::find_if(found.rbegin(), found.rend(), [&](const BindingRecord& record) {
      return is_in_reach(record.line, use.lineno);
    });
    if (last != found.rend()) return last->line;
  }
  return std::nullopt;
}

// Whether a line stands directly in a block around the other one, or in the __init__ of a class
// around it.
bool CrossFileDefinitionFinder::is_in_reach(int line, int lineno) const {
  const DefinitionRecords& records = source_->records;
  QList<BlockRecord> blocks = records.locate_function(line) + records.locate_class(line);
  std::ranges::sort(blocks, std::ranges::greater(), &BlockRecord::first_line);
  if (blocks.isEmpty() || blocks[0].contains(lineno)) return true;
  return blocks.size() > 1 && blocks[0].name == "__init__" && blocks[1].contains(lineno) &&
         records.class_list.contains(blocks[1]);
}

QList<BindingRecord> CrossFileDefinitionFinder::check_assign_in_class_contain_target(
    const BlockRecord& class_info, const UsedName& use) const {
  const QStringList& owners = use.attr_parent_list;
  QList<BindingRecord> found;
  for (const BindingRecord& record : source_->records.assign_list) {
    if (!class_info.contains(record.line) || record.line > use.lineno) continue;
    if (record.targets.isEmpty() || record.targets.first().name != use.name) continue;
    // Before the use, the self in front of it may also be missing, as in the body of the class.
    const bool is_without_self =
        record.line < use.lineno && owners.value(0) == "self" &&
        (owners.size() == 1 || has_owners(record, Kind::Attr, owners.sliced(1)));
    if (is_without_self || has_owners(record, use.target_type, owners)) found += record;
  }
  return found;
}

QList<BindingRecord> CrossFileDefinitionFinder::check_assign_in_class_with_same_name(
    const BlockRecord& class_info, const UsedName& use) const {
  const QStringList inner_owners = use.attr_parent_list.sliced(1);
  QList<BindingRecord> found;
  for (const BindingRecord& record : source_->records.assign_list) {
    if (class_info.first_line < record.line && record.line <= class_info.last_line &&
        has_name(record, use.name) &&
        (inner_owners.isEmpty() || has_owners(record, Kind::Attr, inner_owners) ||
         has_owners(record, Kind::Attr, QStringList{"self"} + inner_owners)))
      found += record;
  }
  return found;
}

// The class that the outermost owner is, or the one that makes its value.
std::optional<BlockRecord> CrossFileDefinitionFinder::locate_class_with_same_name(
    const UsedName& use) {
  if (use.attr_parent_list.isEmpty()) return std::nullopt;
  const auto last_ending = [this](const QString& name, int lineno) -> std::optional<BlockRecord> {
    std::optional<BlockRecord> last;
    for (const BlockRecord& each : source_->records.class_list) {
      if (each.name == name && each.first_line <= lineno &&
          (!last || each.last_line > last->last_line))
        last = each;
    }
    return last;
  };
  const QString& root = use.attr_parent_list.first();
  if (const std::optional<BlockRecord> named = last_ending(root, use.lineno)) return named;
  const std::optional<int> line = search_root_owner(use);
  return line ? last_ending(get_target_right_value(*line, root), *line) : std::nullopt;
}

// What stands before the first bracket of the value that an assignment gives to a name. Values are
// told apart by their commas alone.
QString CrossFileDefinitionFinder::get_target_right_value(int lineno, const QString& name) const {
  const QStringList sides = source_->text.section('\n', lineno - 1, lineno - 1).split('=');
  QStringList targets = sides[0].split(',');
  const QStringList values = sides.value(1).split(',');
  for (QString& target : targets) target = target.trimmed();
  const qsizetype from_right = targets.size() - targets.lastIndexOf(name);
  if (!targets.contains(name) || from_right > values.size()) return {};
  return values[values.size() - from_right].section('(', 0, 0).trimmed();
}

std::optional<DefinitionPlace> CrossFileDefinitionFinder::search_func_class(const UsedName& use) {
  ++search_depth_level_;
  constexpr Search search = &CrossFileDefinitionFinder::search_func_class;
  if (!use.attr_parent_list.isEmpty()) {
    if (const std::optional<int> line = search_method(use))
      return DefinitionPlace{file_path_, *line};
    const ImportRecord* import = import_of_root_owner(use);
    return import ? search_imported(*import, use, search) : std::nullopt;
  }

  if (const std::optional<int> line = check_func_class_without_attr(use))
    return DefinitionPlace{file_path_, *line};
  QList<ImportRecord> imports = check_star_import();
  if (const ImportRecord* import = check_import(use.name)) imports.prepend(*import);
  for (const ImportRecord& import : imports) {
    if (import.module.isEmpty()) continue;
    if (!file_of(import)) return std::nullopt;  // what is missing may have brought the name
    if (const std::optional<DefinitionPlace> place = search_imported(import, use, search))
      return place;
  }
  return std::nullopt;
}

// The last function or class above the use that a plain name can mean there.
std::optional<int> CrossFileDefinitionFinder::check_func_class_without_attr(
    const UsedName& use) const {
  const QList<BlockRecord>& functions = source_->records.function_list;
  QList<BlockRecord> found;
  const auto outer = std::ranges::find_if(functions, [&](const BlockRecord& function) {
    return function.first_line < use.lineno && use.lineno <= function.last_line;
  });
  if (outer != functions.end()) {
    std::ranges::copy_if(functions, std::back_inserter(found), [&](const BlockRecord& function) {
      const bool is_nested = outer->first_line < function.first_line &&
                             function.first_line < outer->last_line &&
                             function.column == use.col_offset && function.first_line < use.lineno;
      const bool is_above = function.last_line < outer->first_line && function.column == 0;
      return function.name == use.name && (is_nested || is_above);
    });
  }
  const auto add_above = [&](const QList<BlockRecord>& blocks, bool top_level_only) {
    std::ranges::copy_if(blocks, std::back_inserter(found), [&](const BlockRecord& block) {
      if (block.first_line == use.lineno) return true;
      return block.last_line < use.lineno && block.name == use.name &&
             (block.column == 0 || !top_level_only);
    });
  };
  if (found.isEmpty()) add_above(functions, true);
  add_above(source_->records.class_list, false);
  if (found.isEmpty()) return std::nullopt;
  return std::ranges::max(found, {}, &BlockRecord::first_line).first_line;
}

std::optional<int> CrossFileDefinitionFinder::search_method(const UsedName& use) {
  const std::optional<BlockRecord> owner = check_class_with_attr(use);
  if (!owner) return std::nullopt;
  for (const BlockRecord& function : source_->records.function_list) {
    if (owner->first_line < function.first_line && function.first_line <= owner->last_line &&
        function.name == use.name)
      return function.first_line;
  }
  return std::nullopt;
}

// The class of the last owner.
std::optional<BlockRecord> CrossFileDefinitionFinder::check_class_with_attr(const UsedName& use) {
  const DefinitionRecords& records = source_->records;
  const QString& owner = use.attr_parent_list.last();
  UsedName owner_use = variable_at(owner, use);
  owner_use.attr_parent_list = use.attr_parent_list.first(use.attr_parent_list.size() - 1);
  if (!owner_use.attr_parent_list.isEmpty()) owner_use.target_type = Kind::Attr;
  const std::optional<int> line = search_in_file(owner_use);
  if (!line) {
    const BlockRecord* named = last_of_name(records.class_list, use.attr_parent_list.first());
    return named ? std::optional(*named) : std::nullopt;
  }

  const auto assignment = std::ranges::find_if(records.assign_list, [&](const auto& record) {
    return record.line == *line && has_name(record, owner);
  });
  // A parameter, of which nothing is known but the class that it is used in.
  if (assignment == records.assign_list.end()) {
    const QList<BlockRecord> classes = records.locate_class(*line);
    return classes.isEmpty() ? std::nullopt : std::optional(classes.first());
  }
  const auto& targets = assignment->targets;
  const auto target = std::find_if(targets.rbegin(), targets.rend(),
                                   [&](const DefinedName& each) { return each.name == owner; });
  const QString made_by = assignment->values.value(targets.rend() - target - 1);
  std::optional<BlockRecord> last;
  for (const BlockRecord& each : records.class_list)
    if (each.name == made_by && each.first_line < *line) last = each;
  return last;
}

std::optional<int> CrossFileDefinitionFinder::search_root_owner(const UsedName& use) {
  return search_in_file(variable_at(use.attr_parent_list.first(), use));
}

const ImportRecord* CrossFileDefinitionFinder::check_import(const QString& name) const {
  const QList<ImportRecord>& imports = source_->records.import_list;
  const auto found = std::ranges::find_if(imports, [&](const ImportRecord& import) {
    return import.name == name || import.asname == name;
  });
  return found == imports.end() ? nullptr : &*found;
}

const ImportRecord* CrossFileDefinitionFinder::import_of_root_owner(const UsedName& use) {
  const QString& root = use.attr_parent_list.first();
  const std::optional<int> line = search_root_owner(use);
  return check_import(line ? get_target_right_value(*line, root) : root);
}

QList<ImportRecord> CrossFileDefinitionFinder::check_star_import() const {
  QList<ImportRecord> imports = source_->records.import_list;
  imports.removeIf([](const ImportRecord& import) { return import.name != "*"; });
  return imports;
}

std::optional<QString> CrossFileDefinitionFinder::file_of(const ImportRecord& import) const {
  return find_imported_file(import.module, import.level, file_path_, search_.folder_path);
}

std::optional<DefinitionPlace> CrossFileDefinitionFinder::search_imported(
    const ImportRecord& import, UsedName use, Search search) {
  if (import.module.isEmpty()) return std::nullopt;
  const QString file = file_of(import).value_or(QString());
  if (file.isEmpty()) return std::nullopt;
  QString& imported = use.attr_parent_list.isEmpty() ? use.name : use.attr_parent_list.first();
  if (import.name != "*") imported = import.name;

  const bool is_function = search == &CrossFileDefinitionFinder::search_func_class;
  const QStringList question =
      QStringList{file, is_function ? "function" : "variable", use.name} + use.attr_parent_list;
  if (search_.searched.contains(question)) return std::nullopt;
  search_.searched += question;
  CrossFileDefinitionFinder finder(file, search_);
  use.lineno = int(finder.source_->line_count) + 1;  // everything stands above it
  use.col_offset = 0;
  return (finder.*search)(use);
}
