#include "analysis/definitions/scope_search.h"

#include <QRegularExpression>
#include <QSet>
#include <algorithm>

#include "analysis/definitions/module_lookup.h"
#include "base/python_text.h"

namespace {

using Place = std::optional<DefinitionPlace>;

// What a line calls or names to give a variable its value or a parameter its type.
QString value_of(const QString& name, int line_no, const SourceDefinitions& source) {
  for (const AssignmentRecord& record : source.records.assign_list) {
    if (record.line != line_no) continue;
    const auto target = std::ranges::find(record.targets, name, &DefinedName::name);
    const QString value = record.values.value(target - record.targets.begin());
    if (record.values.size() > 1 || !value.isEmpty()) return value;
  }
  const QRegularExpression value("\\b" + name + R"(\s*[:=]+\s*["']?([\w.]+))",
                                 QRegularExpression::UseUnicodePropertiesOption);
  return value.match(source.line(line_no)).captured(1);
}

// What the searches for one question share.
struct Search {
  QString folder_path;
  QHash<QString, SourceDefinitionsPtr> sources;  // by path, each read once
  QSet<QStringList> searched = {};               // file, line and name: rings of imports end
  std::optional<Error> failure = {};             // Python can't be asked

  SourceDefinitionsPtr source_of(const QString& file_path) {
    SourceDefinitionsPtr& source = sources[file_path];
    if (source) return source;
    const Result<SourceDefinitionsPtr> read = definitions_in_file(file_path);
    if (!read) failure = Error{read.error()};
    return source = read.value_or(std::make_shared<SourceDefinitions>());
  }
};

class ScopeSearch {
 public:
  ScopeSearch(const QString& file_path, Search& search)
      : file_path_(file_path),
        search_(search),
        source_(search.source_of(file_path)),
        records_(source_->records) {}

  Place find(const UsedName& use) {
    const QStringList& names = use.names;
    const QList<BlockRecord> classes = records_.locate_class(use.lineno);
    if (names.last() == "self" && !classes.isEmpty()) return here(classes.first().first_line);
    if (const std::optional<int> line = records_.find_in_scope(names.join('.'), use.place()))
      return here(*line);
    if (names.size() > 1)
      if (const Place place = find_in_class(names, classes)) return place;

    for (const ScopePart& scope : records_.scopes_around(use.place())) {
      for (const ImportRecord& import : records_.import_list) {
        const bool is_pointed = import.line == use.lineno && import.name == names.last();
        const bool is_known = import.bound_name() == names.first() || import.name == "*";
        if (import.scope != scope.scope || !(is_known || is_pointed)) continue;
        if (const Place place = find_imported(import, names)) return place;
        // From a module without source this is all that there is to see.
        if (names.size() == 1 && import.name != "*") return here(import.line);
      }
    }
    return names.size() > 1 ? find_by_object(use, classes) : std::nullopt;
  }

  // Where the called function takes it.
  Place find_parameter(const ArgumentRecord& argument) {
    const QStringList& names = argument.function;
    if (names.isEmpty()) return std::nullopt;
    const UsedName use{names, argument.start.first, argument.start.second};
    const QList<BlockRecord> classes = records_.locate_class(use.lineno);
    if (names == QStringList("cls") && !classes.isEmpty())
      return parameter_of(classes.first().first_line, argument.name);
    Place function = find(use);
    if (!function) function = guess(use);
    // What a function is given to call can be anything.
    if (!function || is_parameter(names.join('.'), function->line)) return std::nullopt;
    return ScopeSearch(function->file_path, search_).parameter_of(function->line, argument.name);
  }

  // What only the running program would tell for certain.
  Place guess(const UsedName& use) {
    const QString name = use.names.join('.');
    const QList<BlockRecord> classes = records_.locate_class(use.lineno);
    if (use.names.size() > 1)  // methods can set attributes of what others get, too
      for (const ScopeRecord& record : records_.scope_list)
        if (record.name == name && is_inside(classes, record.line) && record.line < use.lineno)
          return here(record.line);
    if (use.names.size() != 2) return std::nullopt;
    const QString& object = use.names[0];
    if (object == "other") return find_in_class({"self", use.names[1]}, classes);
    // What a method is given or goes through is often another object of its class.
    const int line = records_.find_in_scope(object, use.place()).value_or(0);
    if (!is_parameter(object, line) && !strip_left(source_->line(line)).startsWith("for "))
      return std::nullopt;
    for (const BlockRecord& function : records_.function_list)
      if (function.name == use.names[1] &&
          is_inside(records_.locate_class(line), function.first_line))
        return here(function.first_line);
    return std::nullopt;
  }

 private:
  Place here(int line) const { return DefinitionPlace{file_path_, line}; }

  // In the first of the blocks.
  static bool is_inside(const QList<BlockRecord>& blocks, int line) {
    return !blocks.isEmpty() && blocks.first().contains(line);
  }

  // Of the function or class that begins there.
  Place parameter_of(int line, const QString& name) {
    for (const ScopeRecord& record : records_.scope_list)
      if (record.is_parameter && record.name == name && record.scope.first == line)
        return here(record.line);
    const auto found = std::ranges::find(records_.class_list, line, &BlockRecord::first_line);
    if (found == records_.class_list.end()) return std::nullopt;
    const Place maker = find_in_class({found->name, "__init__"}, {});
    if (!maker) return find_in_class({found->name, name}, {});  // as dataclasses take it
    if (maker == here(line)) return std::nullopt;               // class A: __init__ = f
    return ScopeSearch(maker->file_path, search_).parameter_of(maker->line, name);
  }

  bool is_parameter(const QString& name, int line) const {
    return std::ranges::any_of(records_.scope_list, [&](const ScopeRecord& record) {
      return record.is_parameter && record.line == line && record.name == name;
    });
  }

  // In the class around the use or that of the owner's name, and in what these inherit.
  Place find_in_class(const QStringList& names, const QList<BlockRecord>& classes_around) {
    const QString& owner = names.first();
    const bool is_own = owner == "self" || owner == "cls" || owner == "super";
    const QString member = names.sliced(1).join('.');
    const QStringList set_by_methods{"self." + member, names.join('.')};
    for (const BlockRecord& found : is_own ? classes_around : records_.class_list) {
      if (!is_own && found.name != owner) continue;
      for (const ScopeRecord& record : records_.scope_list) {
        if (owner == "super" || record.is_change || !found.contains(record.line)) continue;
        const bool is_in_body = record.name == member && record.scope == found.start();
        if (is_in_body || set_by_methods.contains(record.name)) return here(record.line);
      }
      if (names.size() > 2) continue;  // what is inherited is looked for name by name
      for (const QString& base : found.bases)
        if (const Place place = find_attribute(*here(found.first_line), base, member)) return place;
    }
    return std::nullopt;
  }

  // By what is known of the object that has it.
  Place find_by_object(const UsedName& use, const QList<BlockRecord>& classes_around) {
    const QStringList object = use.names.first(use.names.size() - 1);
    const QString whole_name = object.join('.');
    const bool is_attribute = object.size() > 1;
    // Any line of the function, or any method, can give it its value.
    const QList<BlockRecord> blocks =
        is_attribute ? classes_around : records_.locate_function(use.lineno);
    QList<DefinitionPlace> places;
    for (const ScopeRecord& record : records_.scope_list)
      if (record.name == whole_name && is_inside(blocks, record.line)) places += *here(record.line);
    if (const Place place = find_in(file_path_, {object, use.lineno, use.column}))
      places.insert(is_attribute ? places.size() : 0, *place);
    for (const DefinitionPlace& place : places) {
      const QString value =
          value_of(object.last(), place.line, *search_.source_of(place.file_path));
      if (const Place found = find_attribute(place, value, use.names.last())) return found;
      // Functions of a class mostly make an object of it.
      const QString maker = value.section('.', 0, -2);
      if (!maker.section('.', -1).left(1).isUpper()) continue;
      if (const Place found = find_attribute(place, maker, use.names.last())) return found;
    }
    return std::nullopt;
  }

  Place find_attribute(const DefinitionPlace& from, const QString& owner, const QString& name) {
    if (owner.isEmpty()) return std::nullopt;
    return find_in(from.file_path, {owner.split('.') + QStringList{name}, from.line});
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
    return find_in(*file, {names, int(search_.source_of(*file)->line_count) + 1});
  }

  std::optional<QString> file_of(const QString& module, int level) const {
    return find_imported_file(module, level, file_path_, search_.folder_path);
  }

  // Once for each question, or rings of imports would not end.
  Place find_in(const QString& file_path, const UsedName& use) {
    const QStringList question = QStringList{file_path, QString::number(use.lineno)} + use.names;
    if (search_.searched.contains(question)) return std::nullopt;
    search_.searched += question;
    return ScopeSearch(file_path, search_).find(use);
  }

  const QString file_path_;
  Search& search_;
  const SourceDefinitionsPtr source_;
  const DefinitionRecords& records_;
};

}  // namespace

DefinitionResult search_everywhere(const UsedName& use, const QString& file_path,
                                   const SourceDefinitionsPtr& source, const QString& folder_path) {
  Search search{.folder_path = folder_path, .sources = {{file_path, source}}};
  ScopeSearch scopes(file_path, search);
  const QList<ArgumentRecord>& arguments = source->records.argument_list;
  const auto argument = std::ranges::find(arguments, use.place(), &ArgumentRecord::start);
  const bool is_argument = argument != arguments.end();
  Place place = is_argument ? scopes.find_parameter(*argument) : scopes.find(use);
  if (!place && !is_argument) place = scopes.guess(use);
  if (!place && search.failure) return *search.failure;
  return place;
}
