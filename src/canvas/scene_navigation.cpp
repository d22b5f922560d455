#include "canvas/scene_navigation.h"

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/line_places.h"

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

}  // namespace

void SceneNavigation::search_item_line_items_has_define() {
  if (scene_.folder_canvas_scene) return;
  scene_.follow_typing();  // what is typed counts at once
  std::optional<SceneEdit::Cursor> cursor = scene_.edit().text_cursor();
  if (!cursor) cursor = scene_.get_cursor_info_of_moving(0);
  const LinePtr line = cursor ? present_line(cursor->line) : nullptr;
  if (!can_be_edited(line)) return tell_nothing_found();
  const PointedName pointed{.file_path = scene_.pyfile_path,
                            .text = scene_.document().text(),
                            .line_no = line->codelineno_with_comment(),
                            .column = line->white_space().size() + cursor->index,
                            .folder_path = scene_.main_window().state.folder_path};
  find(word_at(line->text_find(), cursor->index),
       [pointed] { return find_pointed_definition(pointed); });
}

void SceneNavigation::get_and_show_define_position(const SoughtName& sought) {
  find(sought.name, [sought] { return find_definition(sought); });
}

void SceneNavigation::find(const QString& name, const Search& search) {
  search_ = std::make_unique<QObject>();
  const auto asked_at = scene_.edit().text_cursor();
  in_background(search_.get(), search, [this, name, asked_at](const DefinitionResult& found) {
    if (scene_.edit().text_cursor() != asked_at) return;  // the user has gone on
    if (!found) return scene_.main_window().message_box(found.error());
    *found ? show(name, **found) : tell_nothing_found();
  });
}

void SceneNavigation::show(const QString& name, const DefinitionPlace& place) {
  if (place.file_path == scene_.pyfile_path) return go_to(place.line, name);
  scene_.main_window().open_py_file(place.file_path, [place, name](CanvasWidget* canvas) {
    canvas->canvas_scene()->navigation().go_to(place.line, name);
  });
}

// The user can read and type on there. A function is shown with its body.
void SceneNavigation::go_to(int line_number, const QString& name) {
  scene_.edit().leave();  // houses may open or close
  LinePtr line = scene_.document().get_item_line_by_lineno_in_pyfile(line_number);
  if (!can_be_edited(line)) return;  // the file has changed meanwhile
  if (const HousePtr house = line->house()) line = house->name_line();
  scene_.matched_item_need_show = line;
  scene_.first_canvas_view()->jump_to_item_line(line);
  scene_.edit().enter({line, place_of_name(*line, name)});
}

void SceneNavigation::tell_nothing_found() {
  scene_.main_window().show_message(scene_.canvas_widget(),
                                    ui_text("No definition found.", "没有找到定义。"));
}
