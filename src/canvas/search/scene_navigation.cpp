#include "canvas/search/scene_navigation.h"

#include <QScopedValueRollback>

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_places.h"
#include "canvas/search/scene_words.h"

namespace {

QString word_at(QStringView text, qsizetype index) {
  const auto is_in_word = [](QChar c) { return c.isLetterOrNumber() || c == u'_'; };
  qsizetype start = index;
  while (start > 0 && is_in_word(text[start - 1])) --start;
  while (index < text.size() && is_in_word(text[index])) ++index;
  return text.sliced(start, index - start).toString();
}

int place_of_name(const CodeLine& line, const QString& name) {
  const QStringView text = line.text_find();
  for (const PythonToken& token : tokenize_line(text, line.lexer_state()).tokens)
    if (text.sliced(token.start, token.end - token.start) == name) return token.start;
  return 0;
}

// Those of the canvas that still stand on it, the newest last.
QList<LinePtr> visited_lines(const CanvasScene& scene) {
  QList<LinePtr> lines;
  for (const FoundLine& visited : scene.main_window().past_line_list) {
    if (visited.scene != &scene) continue;
    const Result<LinePtr> line = line_on_canvas(visited);
    if (line && (lines.isEmpty() || lines.last() != *line)) lines += *line;
  }
  return lines;
}

}  // namespace

bool SceneNavigation::jump_to_pylineno(int number) {
  const LinePtr line = scene_.document().get_item_line_by_lineno_in_pyfile(number);
  if (!can_be_edited(line)) return false;
  jump_to_line(line);
  return true;
}

void SceneNavigation::jump_to_line(const LinePtr& line) {
  matched_item_need_show = line_with_body(line);
  scene_.view_in_use().jump_to_item_line(matched_item_need_show);
}

void SceneNavigation::search_item_line_items_has_define() {
  if (scene_.kind() == CanvasKind::AiArea) return;
  std::optional<LineCursor> cursor = scene_.edit().text_cursor();
  if (!cursor) cursor = scene_.edit().get_cursor_info_of_moving(0);
  show_definition_at(cursor.value_or(LineCursor()));
}

void SceneNavigation::show_definition_at(const LineCursor& cursor) {
  scene_.follow_typing();  // what is typed counts at once
  const LinePtr line = present_line(cursor.line);
  if (!can_be_edited(line)) return tell_nothing_found();
  const PointedName pointed{.file_path = scene_.pyfile_path,
                            .text = scene_.document().text(),
                            .line_no = line->codelineno_with_comment(),
                            .column = line->white_space().size() + cursor.index,
                            .folder_path = scene_.main_window().state.folder_path};
  find(word_at(line->text_find(), cursor.index), line,
       [pointed] { return find_pointed_definition(pointed); });
}

void SceneNavigation::get_and_show_define_position(const SoughtName& sought) {
  find(sought.name, scene_.posline, [sought] { return find_definition(sought); });
}

void SceneNavigation::find(const QString& name, const LinePtr& asked_in, const Search& search) {
  search_ = std::make_unique<QObject>();
  const auto asked_at = scene_.edit().text_cursor();
  const auto take = [this, name, asked_in, asked_at](const DefinitionResult& found) {
    if (scene_.edit().text_cursor() != asked_at) return;  // the user has gone on
    if (!found) return scene_.main_window().message_box(found.error());
    if (!*found) return tell_nothing_found();
    add_line_to_past_line_list(asked_in);  // from there the way leads back
    show(name, **found);
  };
  in_background(search_.get(), search, take);
}

void SceneNavigation::show(const QString& name, const DefinitionPlace& place) {
  if (place.file_path == scene_.pyfile_path) {
    go_to(place.line, name);  // unless the file has changed meanwhile
    return;
  }
  const FoundLine start =
      scene_.main_window().past_line_list.value(scene_.main_window().past_line_list.size() - 1);
  scene_.main_window().open_py_file(place.file_path, [place, name, start](CanvasWidget* canvas) {
    canvas->show_in_main_window();
    SceneNavigation& there = canvas->canvas_scene()->navigation();
    there.go_to(place.line, name);
    there.set_jump_from(start);
  });
}

bool SceneNavigation::go_to(int line_number, const QString& name) {
  const LinePtr line = scene_.document().get_item_line_by_lineno_in_pyfile(line_number);
  if (!can_be_edited(line)) return false;
  scene_.edit().leave();  // houses may open or close
  jump_to_line(line);
  const LinePtr shown = matched_item_need_show;
  scene_.edit().enter({shown, name.isEmpty() ? 0 : place_of_name(*shown, name)});
  return true;
}

void SceneNavigation::tell_nothing_found() {
  scene_.main_window().show_message(scene_.canvas_widget(),
                                    ui_text("No definition found.", "没有找到定义。"));
}

void SceneNavigation::show_users_of_pos_func() {
  CanvasHost& host = scene_.main_window();
  const HousePtr house = scene_.function_at_posline();
  if (!house || house->indent() < 0)
    return host.show_message(scene_.canvas_widget(),
                             ui_text("Right-click in the function whose usages you look for.",
                                     "请在要查找使用处的函数内右键单击。"));
  const QString name = header_name(*house->name_line());
  QList<FoundLine> users;
  for (CanvasWidget* canvas : host.canvas_widgets()) {
    CanvasScene& other = *canvas->canvas_scene();
    for (const LinePtr& user : lines_that_use(other.document(), name))
      users += found_line(other, user);
  }
  if (!users.isEmpty())
    return host.show_matched_info(
        ui_text("Usages of %1 in the open files", "已打开的文件中 %1 的使用处").arg(name), users);
  host.show_message(scene_.canvas_widget(), ui_text("No usages of %1 in the open files.",
                                                    "在已打开的文件中没有找到 %1 的使用处。")
                                                .arg(name));
}

void SceneNavigation::add_line_to_past_line_list(const LinePtr& line) {
  constexpr int most_visited = 200;
  if (!line || jumped_to_past_edit_line_ || scene_.kind() == CanvasKind::AiArea) return;
  steps_back_ = 0;
  QList<FoundLine>& visited = scene_.main_window().past_line_list;
  if (!visited.isEmpty() && visited.last().line.lock() == line) return;
  visited += found_line(scene_, line);
  visited.last().level = int(get_houses_line_belongto(*line).size()) - 1;
  if (visited.size() > most_visited) visited.removeFirst();
}

bool SceneNavigation::jump_to_past_edit_line(int direction) {
  scene_.undo().record_typing();  // its line is one of them
  const bool is_back = direction > 0;
  if (is_back && steps_back_ == 0 && go_back_to_start()) return true;
  const QList<LinePtr> lines = visited_lines(scene_);
  if (lines.isEmpty()) return false;
  // The way back begins at the line of the last step, and leads there when it is out of sight.
  const int present = std::clamp(steps_back_, 1, int(lines.size()));
  const CodeLine& line = *lines[lines.size() - present];
  const bool is_there = scene_.view_in_use().visible_scene_rect().contains(line.left(), line.top());
  const int steps = is_back ? present + int(is_there) : steps_back_ - 1;
  if (steps < 1 || steps > lines.size()) return false;
  steps_back_ = steps;
  const QScopedValueRollback jumps(jumped_to_past_edit_line_, true);
  jump_to_line(lines[lines.size() - steps]);
  const LinePtr shown = matched_item_need_show;
  const auto cursor = scene_.edit().text_cursor();
  if (cursor && cursor->line != shown) scene_.edit().enter({shown});  // what is typed goes there
  return true;
}

bool SceneNavigation::go_back_to_start() {
  const FoundLine start = std::exchange(jump_from_, {});
  if (!start.scene || start.scene == &scene_) return false;
  start.scene->canvas_widget()->show_in_main_window();
  if (const Result<LinePtr> line = line_on_canvas(start))
    start.scene->navigation().jump_to_line(*line);
  return true;
}
