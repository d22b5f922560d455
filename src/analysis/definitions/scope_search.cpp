#include "analysis/definitions/scope_search.h"

#include <QRegularExpression>
#include <algorithm>

#include "analysis/definitions/module_lookup.h"

namespace {

using Place = std::optional<DefinitionPlace>;

// What a line calls or names to give a variable its value or a parameter its type.
QString value_of(const QString& name, int line_no, const SourceDefinitions& source) {
  for (const BindingRecord& record : source.records.assign_list) {
    if (record.line != line_no || record.values.size() < 2) continue;
    const auto target = std::ranges::find(record.targets, name, &DefinedName::name);
    return record.values.value(target - record.targets.begin());
  }
  const QRegularExpression value("\\b" + name + R"(\s*[:=]+\s*["']?([\w.]+))",
                                 QRegularExpression::UseUnicodePropertiesOption);
  return value.match(source.text.section('\n', line_no - 1, line_no - 1)).captured(1);
}

class ScopeSearch {
 public:
  ScopeSearch(const QString& file_path, DefinitionSearch& search)
      : file_path_(file_path), search_(search), source_(search.source_of(file_path)) {}

  Place find(const UsedName& use) {
    const QStringList names = use.attr_parent_list + QStringList{use.name};
    const QList<BlockRecord> classes = source_->records.locate_class(use.lineno);
    if (use.name == "self" && !classes.isEmpty()) return here(classes.first().first_line);
    UsedName whole_name = use;
    whole_name.name = names.join('.');
    if (const std::optional<int> line = source_->records.find_in_scope(whole_name))
      return here(*line);
    if (names.size() > 1)
      if (const Place place = find_in_class(names, classes)) return place;

    for (const ImportRecord& import : source_->records.import_list) {
      const bool is_pointed = import.line == use.lineno && import.name == use.name;
      if (import.bound_name() != names.first() && import.name != "*" && !is_pointed) continue;
      if (const Place place = find_imported(import, names)) return place;
      // From a module without source this is all that there is to see.
      if (names.size() == 1 && import.name != "*") return here(import.line);
    }
    return names.size() > 1 ? find_by_value(use, classes) : std::nullopt;
  }

 private:
  Place here(int line) const { return DefinitionPlace{file_path_, line}; }

  // In the class around the use or that of the owner's name, and in what these inherit.
  Place find_in_class(const QStringList& names, const QList<BlockRecord>& classes_around) {
    const QString& owner = names.first();
    const bool is_own = owner == "self" || owner == "cls" || owner == "super";
    QList<BlockRecord> classes = is_own ? classes_around : source_->records.class_list;
    if (!is_own) classes.removeIf([&](const BlockRecord& each) { return each.name != owner; });
    if (classes.isEmpty()) return std::nullopt;
    const BlockRecord& found = classes.first();
    const QString member = names.sliced(1).join('.');
    for (const ScopeRecord& record : source_->records.scope_list) {
      if (owner == "super" || !found.contains(record.line)) continue;
      const bool is_inside = record.name == member && record.block_line == found.first_line;
      if (is_inside || record.name == "self." + member) return here(record.line);
    }
    for (const QString& base : found.bases)
      if (const Place place = find_attribute(*here(found.first_line), base, member)) return place;
    return std::nullopt;
  }

  // In the class of an object.
  Place find_by_value(const UsedName& use, const QList<BlockRecord>& classes_around) {
    QStringList owners = use.attr_parent_list;
    const QString object = owners.join('.');
    const QString name = owners.takeLast();
    QList<DefinitionPlace> places;
    if (!owners.isEmpty() && !classes_around.isEmpty())  // any method can give it its value
      for (const ScopeRecord& record : source_->records.scope_list)
        if (record.name == object && classes_around.first().contains(record.line))
          places += *here(record.line);
    if (places.isEmpty())
      if (const Place place = find_in(
              file_path_,
              {.name = name, .lineno = use.lineno, .attr_parent_list = owners, .is_read = true}))
        places += *place;
    for (const DefinitionPlace& place : places) {
      const QString value = value_of(name, place.line, *search_.source_of(place.file_path));
      if (const Place found = find_attribute(place, value, use.name)) return found;
      // Functions of a class mostly make an object of it.
      const QString maker = value.section('.', 0, -2);
      if (!maker.section('.', -1).left(1).isUpper()) continue;
      if (const Place found = find_attribute(place, maker, use.name)) return found;
    }
    return std::nullopt;
  }

  Place find_attribute(const DefinitionPlace& from, const QString& owner, const QString& name) {
    if (owner.isEmpty()) return std::nullopt;
    return find_in(from.file_path,
                   {.name = name, .lineno = from.line, .attr_parent_list = owner.split('.')});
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
    return find_in(*file, {.name = name,
                           .lineno = int(search_.source_of(*file)->line_count) + 1,
                           .attr_parent_list = names});
  }

  std::optional<QString> file_of(const QString& module, int level) const {
    return find_imported_file(module, level, file_path_, search_.folder_path);
  }

  // Once for each question, or rings of imports would not end.
  Place find_in(const QString& file_path, const UsedName& use) {
    const QStringList question = QStringList{file_path, "scope", use.name} + use.attr_parent_list;
    if (search_.searched.contains(question)) return std::nullopt;
    search_.searched += question;
    return ScopeSearch(file_path, search_).find(use);
  }

  const QString file_path_;
  DefinitionSearch& search_;
  const SourceDefinitionsPtr source_;
};

}  // namespace

std::optional<DefinitionPlace> search_everywhere(const QString& file_path, const UsedName& use,
                                                 DefinitionSearch& search) {
  return ScopeSearch(file_path, search).find(use);
}
