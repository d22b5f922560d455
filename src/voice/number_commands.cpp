#include "voice/number_commands.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/place_labels.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/widgets/spoken_labels.h"
#include "voice/fields/cursor_edits.h"
#include "voice/fields/keyword_entry.h"
#include "voice/voice_parts.h"
#include "voice/voice_widgets.h"
#include "voice/word_commands.h"
#include "voice/words/word_tables.h"

namespace {

using Voice = const VoiceParts&;

Result<> when(bool has_effect, int value) {
  if (has_effect) return {};
  return Error{
      ui_text("Nothing has the number %1 here.", "这里没有编号 %1。").arg(QString::number(value))};
}

// None when its canvas is no longer the one in front, or a menu lies over it.
LinePtr line_with_label(Voice voice, int label) {
  if (voice.host.voice_input().numbered() == VoiceInput::Numbered::Nothing) return nullptr;
  const QList<LinePtr> lines = voice.host.voice_input().voice_choose_lines_list();
  const LinePtr line = lines.value(place_of_label(label));
  BoxPtr box = line;
  while (box && box->upitem()) box = box->upitem();
  const bool is_in_front =
      voice.scene() && box == voice.scene()->document().canvas_whole_grid() && is_on_canvas(line);
  return is_in_front ? line : nullptr;
}

// The keyboard may be in a search, or in another window.
void enter_line(CanvasScene& scene, const LineCursor& place) {
  scene.canvas_widget()->show_in_main_window();
  scene.canvas_widget()->canvas_view()->setFocus();
  scene.edit().enter(place);
}

void set_line_to_voice_target(CanvasScene& scene, const LinePtr& line) {
  scene.set_posline(line);
  if (scene.selection().in_duoxuan) {
    QList<LinePtr>& selected = scene.selection().selected_item_lines;
    if (!selected.contains(line)) selected += line;
    return;
  }
  if (scene.columns().is_moving()) scene.columns().yidong_column_to_line(line);
  enter_line(scene, {line, 0});
  scene.search().show_logic_lines_of_line(line);
}

Result<> choose_line(Voice voice, int value) {
  const LinePtr line = line_with_label(voice, value);
  if (!line) return when(false, value);
  set_line_to_voice_target(*voice.scene(), line);
  const bool places_lines = voice.stages.voice_stage() == VoiceStage::Paste ||
                            !voice.scene()->placer().items_followed.isEmpty();
  if (places_lines) {
    voice.stages.change_voice_stage_and_label_show(VoiceStage::PastePlace);
    if (line->kind() == CodeLine::Kind::Name)
      voice.stages.huabu_tishi(
          ui_text("1 left of it, 2 right, 3 right of its group, 4 above its row",
                  "1 左侧，2 右侧，3 所在组右侧，4 所在行上方"));
  } else if (!voice.scene()->selection().in_duoxuan) {
    voice.stages.huabu_tishi(
        ui_text("“edit”, “click”, “delete”, or words for the line", "编辑/点击/删除，进行行操作"));
  }
  return {};
}

// Past the last place that is the last one. The line in edit has them, also when the user has gone
// on to a search.
Result<> choose_place(Voice voice, int value) {
  const LinePtr line = voice.scene() ? line_with_places(*voice.scene()) : nullptr;
  const QList<int> places = line ? cursors_split_line_poses(*line) : QList<int>();
  if (places.isEmpty()) return when(false, value);
  const qsizetype place = std::min<qsizetype>(value - first_place_label, places.size() - 1);
  enter_line(*voice.scene(), {line, places[place]});
  return {};
}

// The text of the voice field, or what follows the pointer.
Result<> put_down(Voice voice, int value) {
  if (value < 1 || value > 4) return Error{ui_text("Only 01-04 is available!", "只能选择 01-04！")};
  const LinePtr line = voice.scene() ? present_line(voice.scene()->posline) : nullptr;
  const bool is_insert = !voice.scene() || voice.scene()->placer().items_followed.isEmpty();
  voice.stages.backto_daima();
  return is_insert ? voice.commit.insert_beside(line, value)
                   : voice.commit.voice_fangzhi_hang(line, value);
}

// Menus

Result<> choose_in_context_menu(Voice voice, int value) {
  if (!voice.host.context_menu.choose(value)) return when(false, value);
  // Pasted lines and functions that move wait for a place.
  if (voice.scene() && !voice.scene()->placer().items_followed.isEmpty())
    voice.stages.change_voice_stage_and_label_show(VoiceStage::Paste);
  return {};
}

Result<> choose_in_menu_stage(Voice voice, int value) {
  constexpr int first_tab = 71;
  constexpr int first_menu = 97;
  if (value >= first_menu) return when(voice.window.open_menu(value), value);
  if (value >= first_tab) return when(voice.window.show_tab(value), value);
  if (!voice.window.choose_folder_row(value)) return when(false, value);
  voice.stages.huabu_tishi(ui_text("“click” for what can be done there", "点击，选择操作命令"));
  return {};
}

// Text

template <void (*edit)(VoiceEditTarget& target, int n)>
Result<> edit_text(Voice voice, int value) {
  voice.stages.backto_daima();
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target) return when(false, value);
  target->edit_by_voice([&] { edit(*target, value); });
  return {};
}

void delete_cursor_left(VoiceEditTarget& target, int n) { target.delete_cursor_left(n); }

// The cursor of the field, or on the canvas that beside the fixed one.
template <int characters, int lines>
Result<> move_cursor(Voice voice, int value) {
  voice.stages.backto_daima();
  if (VoiceEditTarget* field = voice.field()) {
    if (characters) input_cursor_move_left(*field, -characters * value);
    if (lines) input_cursor_move_up(*field, -lines * value);
    return {};
  }
  CanvasScene* scene = voice.scene();
  const auto cursor = scene ? scene->edit().text_cursor() : std::nullopt;
  if (!cursor) return when(false, value);
  const int number = line_in_file(cursor->line)->codelineno_with_comment() + lines * value;
  const LinePtr line =
      lines ? scene->document().get_item_line_by_lineno_in_pyfile(std::max(number, 1))
            : cursor->line;
  if (!line) return when(false, value);
  const int end = int(line->text_find().size());
  scene->edit().enter({line, std::clamp(cursor->index + characters * value, 0, end)});
  return {};
}

template <const QStringList& (*words)()>
Result<> pick_word(Voice voice, int value) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target || value < 1 || value > words().size()) return when(false, value);
  jieshou_text_from_button_press(*target, words()[value - 1]);
  voice.stages.backto_daima();
  return {};
}

Result<> yunxing_act(Voice voice, int value) {
  if (voice.stages.voice_stage() == VoiceStage::Run) voice.stages.backto_daima();
  return when(voice.window.yunxing_act(value), value);
}

// The buttons that replace what was found have such numbers, too.
Result<> pick_offered_word(Voice voice, int value) {
  constexpr int first_button = 95;
  if (voice.widgets.completion.pick_number(value)) return {};
  const bool replaces = (value == first_button || value == first_button + 1) && voice.search_bar();
  if (replaces) jiexi_setter_commands(voice, value - first_button);
  return when(replaces, value);
}

Result<> nothing(Voice, int value) { return when(false, value); }

struct Row {
  bool (*applies)(Voice voice, int value);
  Result<> (*act)(Voice voice, int value);
};

template <VoiceStage stage>
bool is_in(Voice voice, int) {
  return voice.stages.voice_stage() == stage;
}

// The first that applies decides.
const Row rows[] = {
    {[](Voice voice, int) { return voice.host.context_menu.is_open(); }, choose_in_context_menu},
    {[](Voice voice, int value) { return voice.window.in_showing_menu() && value < 10; },
     [](Voice voice, int value) {
       return when(voice.window.chuli_sub_mingling_in_caidan(value), value);
     }},
    {is_in<VoiceStage::DeleteLeft>, edit_text<delete_cursor_left>},
    {is_in<VoiceStage::DeleteRight>, edit_text<delete_cursor_right>},
    {is_in<VoiceStage::Forward>, move_cursor<-1, 0>},
    {is_in<VoiceStage::Backward>, move_cursor<1, 0>},
    {is_in<VoiceStage::Up>, move_cursor<0, -1>},
    {is_in<VoiceStage::Down>, move_cursor<0, 1>},
    {is_in<VoiceStage::Punctuation>, pick_word<python_punctuations>},
    {is_in<VoiceStage::Keywords>, pick_word<python_keywords>},
    {[](Voice, int value) { return 31 <= value && value <= 39; }, yunxing_act},
    {is_in<VoiceStage::Menu>, choose_in_menu_stage},
    {is_in<VoiceStage::Run>, nothing},
    {is_in<VoiceStage::PastePlace>, put_down},
    {[](Voice, int value) { return value > 90; }, pick_offered_word},
    {[](Voice, int value) { return value >= first_place_label; }, choose_place},
    {[](Voice, int) { return true; }, choose_line},
};

}  // namespace

void jiexi_shuzi_command(Voice voice, int value) {
  const auto row =
      std::ranges::find_if(rows, [&](const Row& each) { return each.applies(voice, value); });
  if (row->act != pick_offered_word) voice.widgets.hide_words();
  const Result<> done = row->act(voice, value);
  if (!done) voice.show_message(done.error());
}

bool chuli_shiqu_command(Voice voice, int value) {
  CanvasScene* scene = voice.scene();
  const auto cursor = scene ? scene->edit().text_cursor() : std::nullopt;
  if (!cursor) return false;
  const QString text = cursor->line->text_find().toString();
  QList<int> places = cursors_split_line_poses(*cursor->line);
  places.removeIf([&](int place) { return place <= cursor->index; });
  const int end = places.value(value - 1, int(text.size()));
  if (end == cursor->index) return false;
  VoiceLineEdit& field = voice.window.zimu_input_edit();
  field.edit_by_voice(
      [&] { insert_text_after_cursor(field, text.sliced(cursor->index, end - cursor->index)); });
  scene->edit().enter({cursor->line, end});
  return true;
}

bool jiexi_setter_commands(Voice voice, int number) {
  if (number == 3) jiexi_duli_commands(voice, "插入");
  if (number > 1) return number == 3;
  if (SceneSearchBar* bar = voice.search_bar()) {
    number == 0 ? bar->replace_searched_text() : bar->replace_all_searched_text();
    return true;
  }
  if (!voice.intake.text_edit_2()) return false;
  voice.stages.change_voice_stage_and_label_show(number == 0 ? VoiceStage::DeleteLeft
                                                             : VoiceStage::DeleteRight);
  return true;
}
