#pragma once

#include <functional>
#include <optional>

#include "base/ui_text.h"
#include "canvas/document/canvas_boxes.h"
#include "canvas/document/line_names.h"

// Finds the line of a canvas that defines a name, without parsing any source.

struct FileCanvas {
  QString pyfile_path;
  const CanvasDocument* document;
};

struct DefiningLine {
  QString pyfile_path;
  LinePtr line;

  bool operator==(const DefiningLine&) const = default;
};

// What a search looks for, and how it tells from the names of a line whether the line has it.
struct SearchAim {
  enum class Answer { Hit, Miss, SeeImports };

  QString name;
  std::function<Answer(const LineNames&)> check;
};
SearchAim for_name(const QString& name);  // a function, class or plain variable, but no method
SearchAim for_def(const QString& name);   // no variable either
SearchAim for_content(const DefinedName& aim_content);

// What a search has to know of the project.
struct ProjectCanvases {
  QString folder_path;
  QStringList pyfile_list_inside;
  std::function<const CanvasDocument*(const QString& path)> document_of;  // null when not open
  std::function<void(const UiText&)> message_box;
};

// One search, which enters each file once. The last lines of a file come first. Where a line
// imports all that a module has, the search goes on in the canvas of that module, if it belongs to
// the project and is open. A name that is imported by itself is found at the import.
class ImportSearch {
 public:
  ImportSearch(SearchAim aim, ProjectCanvases project)
      : aim_(std::move(aim)), project_(std::move(project)) {}

  std::optional<DefiningLine> search_canvas(const FileCanvas& canvas_scene);
  std::optional<DefiningLine> search_lines(const QList<LinePtr>& line_list,
                                           const FileCanvas& canvas_scene);
  std::optional<DefiningLine> scan_imported_files(const LinePtr& lineA,
                                                  const FileCanvas& canvas_scene);

 private:
  std::optional<DefiningLine> search_module(const QString& module, const FileCanvas& importing);
  std::optional<QString> file_of(const QString& module, const FileCanvas& importing) const;

  const SearchAim aim_;
  const ProjectCanvases project_;
  QStringList already_checked_file_list_;
  QStringList missing_modules_;
};

// The functions below follow no imports. A line that defines the name twice is listed twice.
QList<DefiningLine> collect_method_lines(const QList<LinePtr>& line_list, const QString& name,
                                         const FileCanvas& canvas_scene);
// Lines of functions and classes do not count.
QList<DefiningLine> collect_content_lines(const QList<LinePtr>& line_list,
                                          const DefinedName& aim_content,
                                          const FileCanvas& canvas_scene);
std::optional<DefiningLine> find_first_content_line(const QList<LinePtr>& line_list,
                                                    const DefinedName& aim_content,
                                                    const FileCanvas& canvas_scene);
// The last such line in the class's __init__, otherwise in the class itself.
std::optional<DefiningLine> find_content_in_class(const DefinedName& aim_content,
                                                  const House& classhouse,
                                                  const FileCanvas& canvas_scene);
