#include "canvas/search/import_search.h"

#include <algorithm>

#include "analysis/definitions/module_lookup.h"
#include "base/list_tools.h"
#include "canvas/document/canvas_document.h"
#include "canvas/document/canvas_tree.h"

namespace {

using Answer = SearchAim::Answer;

bool is_method(const CreatedFunction& function) { return function.parameters.value(0) == "self"; }

// Only the first kind of names that a line has is looked at.
Answer check_definitions(const LineNames& names, const QString& name) {
  const auto has_name = [&name](const auto& created) { return created.name == name; };
  const auto& [functions, classes, variables, imports] = names;
  if (!functions.isEmpty()) {
    const bool found = std::any_of(functions.begin(), functions.end(), [&](const auto& function) {
      return has_name(function) && !is_method(function);
    });
    return found ? Answer::Hit : Answer::Miss;
  }
  if (classes.isEmpty()) return Answer::SeeImports;
  return std::any_of(classes.begin(), classes.end(), has_name) ? Answer::Hit : Answer::Miss;
}

QList<LinePtr> lines_from_below(const House& house) {
  QList<LinePtr> lines;
  for (const ColumnPtr& column : house.list0()) lines += column->list0();
  std::reverse(lines.begin(), lines.end());
  return lines;
}

}  // namespace

SearchAim for_name(const QString& name) {
  return {name, [name](const LineNames& names) {
            const Answer answer = check_definitions(names, name);
            if (answer != Answer::SeeImports || names.defind_args.isEmpty()) return answer;
            const DefinedName variable{name, DefinedName::Kind::Var, {}};
            return names.defind_args.contains(variable) ? Answer::Hit : Answer::Miss;
          }};
}

SearchAim for_def(const QString& name) {
  return {name, [name](const LineNames& names) { return check_definitions(names, name); }};
}

SearchAim for_content(const DefinedName& aim_content) {
  return {aim_content.name, [aim_content](const LineNames& names) {
            if (names.defind_args.isEmpty()) return Answer::Miss;
            return names.defind_args.contains(aim_content) ? Answer::Hit : Answer::SeeImports;
          }};
}

std::optional<DefiningLine> ImportSearch::search_canvas(const FileCanvas& canvas_scene) {
  const QList<LinePtr> lines = lines_from_below(*canvas_scene.document->structure_house());
  if (const auto found = search_lines(lines, canvas_scene)) return found;
  for (const LinePtr& line : lines) {  // now also those that define something else
    if (const auto found = scan_imported_files(line, canvas_scene)) return found;
  }
  return std::nullopt;
}

std::optional<DefiningLine> ImportSearch::search_lines(const QList<LinePtr>& line_list,
                                                       const FileCanvas& canvas_scene) {
  for (const LinePtr& line : line_list) {
    const Answer answer = aim_.check(names_of_line(*canvas_scene.document, *line));
    if (answer == Answer::Hit) return DefiningLine{canvas_scene.pyfile_path, line};
    if (answer == Answer::Miss) continue;
    if (const auto found = scan_imported_files(line, canvas_scene)) return found;
  }
  return std::nullopt;
}

std::optional<DefiningLine> ImportSearch::scan_imported_files(const LinePtr& lineA,
                                                              const FileCanvas& canvas_scene) {
  QList<ImportedName> imports = names_of_line(*canvas_scene.document, *lineA).import_creat;
  std::reverse(imports.begin(), imports.end());  // the last one that binds a name wins
  for (const ImportedName& import : std::as_const(imports)) {
    if (import.name == aim_.name || import.bound_name == aim_.name)
      return DefiningLine{canvas_scene.pyfile_path, lineA};
    if (import.name != "*") continue;
    if (const auto found = search_module(import.module, canvas_scene)) return found;
  }
  return std::nullopt;
}

std::optional<DefiningLine> ImportSearch::search_module(const QString& module,
                                                        const FileCanvas& importing) {
  const std::optional<QString> file = file_of(module, importing);
  if (!file) {
    if (append_unique_value(module, missing_modules_))
      project_.message_box(ui_text("not find_module:%1", "找不到模块：%1").arg(module));
    return std::nullopt;
  }
  if (!project_.pyfile_list_inside.contains(*file) ||
      !append_unique_value(*file, already_checked_file_list_))
    return std::nullopt;
  const CanvasDocument* document = project_.document_of(*file);
  return document ? search_canvas({*file, document}) : std::nullopt;
}

std::optional<QString> ImportSearch::file_of(const QString& module,
                                             const FileCanvas& importing) const {
  const auto name = std::find_if(module.begin(), module.end(), [](QChar c) { return c != u'.'; });
  const qsizetype level = name - module.begin();
  return find_imported_file(module.sliced(level), int(level), importing.pyfile_path,
                            project_.folder_path);
}

QList<DefiningLine> collect_method_lines(const QList<LinePtr>& line_list, const QString& name,
                                         const FileCanvas& canvas_scene) {
  QList<DefiningLine> found;
  for (const LinePtr& line : line_list) {
    const LineNames names = names_of_line(*canvas_scene.document, *line);
    for (const CreatedFunction& function : names.func_creat) {
      if (function.name == name && is_method(function)) found += {canvas_scene.pyfile_path, line};
    }
  }
  return found;
}

QList<DefiningLine> collect_content_lines(const QList<LinePtr>& line_list,
                                          const DefinedName& aim_content,
                                          const FileCanvas& canvas_scene) {
  QList<DefiningLine> found;
  for (const LinePtr& line : line_list) {
    const LineNames names = names_of_line(*canvas_scene.document, *line);
    if (!names.func_creat.isEmpty() || !names.class_creat.isEmpty()) continue;
    found +=
        QList<DefiningLine>(names.defind_args.count(aim_content), {canvas_scene.pyfile_path, line});
  }
  return found;
}

std::optional<DefiningLine> find_first_content_line(const QList<LinePtr>& line_list,
                                                    const DefinedName& aim_content,
                                                    const FileCanvas& canvas_scene) {
  const QList<DefiningLine> found = collect_content_lines(line_list, aim_content, canvas_scene);
  return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

std::optional<DefiningLine> find_content_in_class(const DefinedName& aim_content,
                                                  const House& classhouse,
                                                  const FileCanvas& canvas_scene) {
  if (const HousePtr init = get_init_def_for_class(classhouse)) {
    const auto found = find_first_content_line(lines_from_below(*init), aim_content, canvas_scene);
    if (found) return found;
  }
  return find_first_content_line(lines_from_below(classhouse), aim_content, canvas_scene);
}
