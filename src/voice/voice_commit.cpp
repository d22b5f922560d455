#include "voice/voice_commit.h"

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/indent_lines.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_places.h"
#include "voice/fields/cursor_edits.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/voice_window.h"

namespace {

using Kind = SceneUndo::Kind;
using Range = HighlightedText::Range;

Error no_line() {
  return {ui_text("There is no current code line. Choose one first.",
                  "没有当前代码行，请先选择一行。")};
}
Error no_line_to_edit() {
  return {ui_text("Edit command! No current Code Line to edit.",
                  "编辑命令：没有可以编辑的当前代码行。")};
}
Error no_text() { return {ui_text("The voice field is empty.", "语音输入框里没有内容。")}; }

// Lines of a file, one below another. Places count from the beginning of a source, which stays when
// blanks that were typed there become indentation.
struct CodePart {
  LinePtr shown;  // the first one as the user sees it
  QList<LinePtr> lines;
  qsizetype start = 0;   // in the first one; 0 with its indentation
  qsizetype behind = 0;  // how much follows in the last one
};

CodePart whole(const LinePtr& line) { return {line, {line_in_file(line)}}; }

// None when the text is in several places of the file: houses stand elsewhere on the canvas.
std::optional<CodePart> marked_part(const CanvasScene& scene) {
  QList<Range> ranges = scene.highlighted_text().all_ranges();
  if (ranges.size() > 1 && ranges.last().end == 0) ranges.removeLast();  // nothing of it is marked
  const auto place = [](const Range& range) { return line_in_file(range.line)->place(); };
  if (ranges.isEmpty() || place(ranges.first()) < 0 ||
      std::ranges::adjacent_find(ranges, std::greater_equal(), place) != ranges.end())
    return {};
  const Range& first = ranges.first();
  const Range& last = ranges.last();
  // Another program may have made a line shorter.
  const qsizetype start = std::min<qsizetype>(first.start, first.line->text_find().size());
  const qsizetype behind = std::max<qsizetype>(last.line->text_find().size() - last.end, 0);
  const QList<LinePtr>& lines = scene.document().item_line_list_as_codelineno();
  return CodePart{first.line, lines.sliced(place(first), place(last) - place(first) + 1),
                  start > 0 ? first.line->white_space().size() + start : 0, behind};
}

// The text as the field shows it, and what all lines have in front of it.
struct FieldText {
  QString text;
  QString gongyou_space;
};

FieldText field_text(const CodePart& part) {
  QStringList sources;
  for (const LinePtr& line : part.lines) sources += line->source();
  sources.last().chop(part.behind);
  const LineBlock block(part.lines);
  bool has_string = false;  // which would get another text
  for (qsizetype i = 0; i < sources.size(); ++i) has_string |= block.is_text(i);
  QString space;
  if (sources.size() == 1)
    space = part.lines.first()->white_space().toString();
  else if (!has_string)
    space = gongyou_space_before_lines(sources);
  for (QString& source : sources) {
    const bool is_cut = part.start > 0 && &source == &sources.first();
    source.remove(0, is_cut ? part.start : std::min(space.size(), indentation_length(source)));
  }
  return {sources.join('\n'), space};
}

// The first line stays the same one, with its marks. Gives the place behind the new text in it.
qsizetype tihuan_neirong_hang(CanvasDocument& document, const CodePart& part, const QString& text) {
  const LinePtr& first = part.lines.first();
  const LexerState state = first->lexer_state();
  const auto [old_text, space] = field_text(part);
  const QString before = part.start > 0 ? first->source().first(part.start) : space;
  const QString behind = part.lines.last()->source().last(part.behind);
  // Tabs that stand within the old lines stay.
  QStringList sources =
      old_text.contains(u'\t') ? text.split('\n') : lines_of_text(text, before, behind, state);
  sources.first().prepend(before);
  const qsizetype end = sources.first().size();
  sources.last() += behind;
  if (text == old_text) return end;

  QList<LinePtr> added;
  if (sources.size() > 1) {
    const LineBlock block(sources, state);
    const auto below = place_below(document, first, sources.first());
    const bool ends_statement =
        state.is_open() && !line_shape(sources.first(), state).end.is_open();
    const QString start = ends_statement ? below->white_space : space;
    for (qsizetype i = 1; i < sources.size(); ++i) {
      QString source = sources[i];
      if (!is_blank(source) && !block.is_text(i)) {
        const int width = indent_width(start) + indent_width(source);
        source = below ? with_indent_width(start, width, below->uses_tabs) +
                             source.sliced(indentation_length(source))
                       : start + source;
      }
      added += std::make_shared<CodeLine>(source);
    }
  }
  document.take_lines(part.lines.sliced(1));
  set_contents(document, {{first, sources.first()}});
  if (added.isEmpty()) return end;
  const HousePtr house = first->house();
  const auto column =
      house ? house->list0().first() : std::static_pointer_cast<LineColumn>(first->upitem());
  document.insert_lines(column, house ? 0 : column->index_of(*first) + 1, added);
  return end;
}

// Also while the voice field has the keyboard: the voice's cursor still stands in it.
LinePtr current_line(CanvasScene& scene) {
  scene.edit().make_sure_posline();
  const LinePtr line = present_line(scene.posline);
  return can_be_edited(line) ? line : nullptr;
}

// From the voice field or the canvas's search, too.
void take_keys(CanvasScene& scene) {
  scene.canvas_widget()->show_in_main_window();
  scene.view_in_use().setFocus();
}

// Ends the edit of a line, and what is marked in it stays marked.
void leave_marked(CanvasScene& scene) {
  const std::optional<Range> marked = scene.highlighted_text().selection_in_line();
  const qsizetype old_size = marked ? marked->line->text_find().size() : 0;
  scene.edit().leave();
  const LinePtr line = marked ? present_line(marked->line) : nullptr;
  if (!line) return;
  const int typed_blanks = int(old_size - line->text_find().size());  // that are indentation now
  const auto place = [&](int index) { return LineCursor{line, std::max(index - typed_blanks, 0)}; };
  scene.highlighted_text().mark(place(marked->start), place(marked->end));
}

// What was fetched, while it is still there.
Result<CodePart> fetched_part(const FoundLine& fetched, bool is_marked_text, const QString& text) {
  if (!is_marked_text) {
    const Result<LinePtr> line = line_on_canvas(fetched);
    if (line) return whole(*line);
    return Error{
        ui_text("The line that you fetched has left the file.", "取出的代码行已不在文件中。")};
  }
  const auto part = fetched.scene ? marked_part(*fetched.scene) : std::nullopt;
  if (part && field_text(*part).text == text) return *part;
  return Error{ui_text("The text that you fetched is no longer marked. Mark it again.",
                       "取出的文本已不再被标记，请重新标记。")};
}

// One undo step, with which typing goes on behind the new text.
void put_text(CanvasScene& scene, const CodePart& part, const QString& text) {
  const LinePtr& line = part.lines.first();
  const bool is_empty_line =
      part.lines.size() == 1 && line->text_find().isEmpty() && !line->lexer_state().is_open();
  if (is_empty_line && !text.isEmpty()) {  // it may lack the indentation of its place
    scene.placer().take_text(text);
    scene.placer().fangzhi_items_followed({get_uphouse(*line), line, 0});
    scene.undo().record(Kind::leave_line, [&] { scene.document().take_line(line); });
    return;
  }
  const bool is_emptied = text.isEmpty() && !line->text_find().isEmpty();
  qsizetype end = 0;
  scene.undo().record(Kind::change_items_all_scope,
                      [&] { end = tihuan_neirong_hang(scene.document(), part, text); });
  const int index = int(std::max<qsizetype>(end - line->white_space().size(), 0));
  const LinePtr shown = present_line(part.shown);
  is_emptied ? scene.edit().enter_new_line({shown, index}) : scene.edit().enter({shown, index});
}

// An address is that of the last place when the line has left the canvas.
bool stands_in(const CanvasDocument& document, const LinePtr& line) {
  return can_be_edited(line) && document.get_item_by_rectcategory(rectcategory(*line)) == line;
}

LinePlacer::Placement placement_at(const CanvasDocument& document, const LinePtr& line, int place) {
  if (place > 2) return {get_house_of_item(*line), line, place - 1};
  LinePtr anchor = line_in_file(line);
  const bool is_above = place < 2;
  if (is_above && anchor->house())  // its decorators belong to it
    anchor = lines_of_file(document, {anchor}, Functions::Whole).first();
  return {get_uphouse(*anchor), anchor, is_above ? 0 : 1};
}

// Left or right of a function, right of all that stand in its group, or above its row. That is no
// undo step, for the file stays as it is.
bool move_beside(LinePlacer& placer, const HousePtr& house, int place) {
  const HousePtr moved = placer.items_followed.first()->house();
  if (!moved) return false;
  const auto addresses = [&] { return std::pair(rectcategory(*moved), rectcategory(*house)); };
  const auto old_addresses = addresses();
  const BoxPtr group = house->upitem()->upitem();
  const BoxPtr beside[] = {house, house, group, group->upitem()};
  placer.fangzhi_items_followed({nullptr, nullptr, place == 2 || place == 3, beside[place - 1]});
  return addresses() != old_addresses;
}

}  // namespace

Result<> VoiceCommit::chuli_bianji_command(bool clean) {
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (!scene) return no_line_to_edit();
  const bool is_marked = !scene->highlighted_text().all_ranges().isEmpty();
  LinePtr line = current_line(*scene);
  clean ? leave_marked(*scene) : scene->record_typing();
  line = present_line(line);  // its house may have been opened or closed
  if (!line && !is_marked) return no_line_to_edit();
  const std::optional<CodePart> part = is_marked ? marked_part(*scene) : whole(line);
  if (!part)
    return Error{ui_text("The marked lines do not follow one another in the file.",
                         "标记的各行在文件中并不相连。")};
  const QString text = field_text(*part).text;
  if (text.contains(QChar::ParagraphSeparator) || text.contains(QChar::LineSeparator))
    return Error{ui_text("The voice field can't show a character of this line.",
                         "语音输入框无法显示该行中的某个字符。")};

  VoiceLineEdit& field = window_.zimu_input_edit();
  if (!clean) {
    const bool xinhang = !is_marked || text.contains('\n');
    field.edit_by_voice([&] { insert_text_after_cursor(field, text, xinhang); });
    return {};
  }
  const LinePtr edited = bianji_line();
  if (is_marked || !edited || line_in_file(edited) != line_in_file(line) || text != fetched_text_ ||
      field.toPlainText().isEmpty()) {
    bianji_line_ = found_line(*scene, part->shown);
    is_marked_text_ = is_marked;
    fetched_text_ = text;
    header_of_kept_.reset();
    field.edit_by_voice([&] {
      field.setPlainText(text);
      field.set_cursor_position({}, true);
    });
  }
  if (!is_marked) scene->set_posline(line);  // shows where the text will go
  host_.dictate_into(field, DictationTarget::Voice);
  field.activateWindow();  // a smaller window of the canvas may be in front
  field.setFocus();
  return {};
}

void VoiceCommit::keep_text(const QString& text, const FoundLine& header) {
  header_of_kept_ = header;
  bianji_line_.reset();
  is_marked_text_ = false;
  fetched_text_.clear();
  VoiceLineEdit& field = window_.zimu_input_edit();
  field.edit_by_voice([&] { field.setPlainText(text); });
}

Result<> VoiceCommit::chuli_tihuan_command() {
  const VoiceLineEdit& field = window_.zimu_input_edit();
  QString text = field.toPlainText();
  if (const auto header = std::exchange(header_of_kept_, {}); header && !is_blank(text)) {
    const Result<LinePtr> line = line_on_canvas(*header);
    if (!line) return Error{line.error()};
    take_keys(*header->scene);
    return insert_beside(*line, 2);
  }
  // Who has taken back that a line was fetched does not want it to be emptied.
  if (is_blank(text) && (!bianji_line_ || field.can_redo())) return no_text();
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  const LinePtr current = scene ? current_line(*scene) : nullptr;
  if (!current && !bianji_line_) return no_line();
  const Result<CodePart> part =
      bianji_line_ ? fetched_part(*bianji_line_, is_marked_text_, fetched_text_) : whole(current);
  if (!part) return Error{part.error()};
  if (bianji_line_) scene = bianji_line_->scene;

  scene->edit().leave();
  const QString old_text = field_text(*part).text;
  if (bianji_line_ && old_text != fetched_text_) {
    if (text != fetched_text_)
      return Error{ui_text("The line has changed since you fetched it. “edit” fetches it again.",
                           "该行取出后已被修改。说“编辑”可重新取出。")};
    text = old_text;
  }
  if (text != old_text) {
    const bool is_whole_line = part->lines.size() == 1 && part->start == 0 && part->behind == 0;
    const bool is_header = is_whole_line && part->lines.first()->house();
    if (is_header) text = strip_left(text).section('\n', 0, 0);  // the other lines stay
    if (is_header || is_blank(text)) text = strip(text);
    if (is_header && text.isEmpty())
      return Error{ui_text("A function or class can't do without its first line.",
                           "函数或类不能没有首行。")};
    if (text.endsWith('\n')) text.chop(1);
  }
  take_keys(*scene);
  put_text(*scene, *part, text);
  text_is_committed(*scene);
  return {};
}

Result<> VoiceCommit::insert_beside(const LinePtr& line, int place) {
  const QString text = window_.zimu_input_edit().toPlainText();
  if (is_blank(text)) return no_text();
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (!scene) return no_line();
  scene->placer().take_text(text);
  const Result<> placed = voice_fangzhi_hang(line, place);
  placed ? text_is_committed(*scene) : scene->placer().cancel_action();
  return placed;
}

Result<> VoiceCommit::voice_fangzhi_hang(const LinePtr& line, int place) {
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (scene) scene->edit().leave();
  const LinePtr target = present_line(line);
  if (!scene || !target || !stands_in(scene->document(), target)) return no_line();
  if (scene->placer().items_followed.isEmpty())
    return Error{ui_text("There is nothing to put down.", "没有可以放下的内容。")};
  take_keys(*scene);
  LinePlacer& placer = scene->placer();
  const QUndoStack& steps = scene->canvas_widget()->undo_stack;
  const int old_step = steps.index();
  bool has_moved = false;
  if (placer.in_moving_house && target->kind() == CodeLine::Kind::Name) {
    has_moved = move_beside(placer, target->house(), place);
  } else {
    placer.insert_flow_houses3_into_canvas_scene(placement_at(scene->document(), target, place));
    has_moved = steps.index() != old_step;
  }
  if (!has_moved) return Error{ui_text("The code stays where it is.", "代码留在原处。")};
  return {};
}

LinePtr VoiceCommit::bianji_line() const {
  return bianji_line_ && !is_marked_text_ ? line_on_canvas(*bianji_line_).value_or(nullptr)
                                          : nullptr;
}

QString VoiceCommit::place_of_text() const {
  std::optional<FoundLine> place = header_of_kept_ ? header_of_kept_ : bianji_line_;
  CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (!place && scene) {
    const auto& cursor = scene->edit().now_cursor_info;
    place = found_line(*scene, scene->posline || !cursor ? scene->posline : cursor->line);
  }
  const LinePtr line = place ? line_on_canvas(*place).value_or(nullptr) : nullptr;
  if (!can_be_edited(line)) return {};
  const HousePtr house = header_of_kept_ ? line->house() : nullptr;
  const int number =
      house ? get_end_lineno_of_house(*house) + 1 : line_in_file(line)->codelineno_with_comment();
  return "→ " + place->title + ' ' + QString::number(number);
}

void VoiceCommit::text_is_committed(CanvasScene& scene) {
  VoiceLineEdit& field = window_.zimu_input_edit();
  const QString text = field.toPlainText();
  scene.clipboard().add_text_to_clipboard(text.endsWith('\n') ? text : text + '\n');
  field.edit_by_voice([&field] { field.setPlainText({}); });
  bianji_line_.reset();
  header_of_kept_.reset();
}
