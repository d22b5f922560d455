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

bool choose_line(Voice voice, int value) {
  const LinePtr line = line_with_label(voice, value);
  if (!line) return false;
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
  return true;
}

// Past the last place that is the last one. The line in edit has them, also when the user has gone
// on to a search.
bool choose_place(Voice voice, int value) {
  const LinePtr line = voice.scene() ? line_with_places(*voice.scene()) : nullptr;
  const QList<int> places = line ? cursors_split_line_poses(*line) : QList<int>();
  if (places.isEmpty()) return false;
  const qsizetype place = std::min<qsizetype>(value - first_place_label, places.size() - 1);
  enter_line(*voice.scene(), {line, places[place]});
  return true;
}

// The text of the voice field, or what follows the pointer.
WhyNot put_down(Voice voice, int value) {
  if (value < 1 || value > 4) return ui_text("Only 01-04 is available!", "只能选择 01-04！");
  const LinePtr line = voice.scene() ? present_line(voice.scene()->posline) : nullptr;
  const bool is_insert = !voice.scene() || voice.scene()->placer().items_followed.isEmpty();
  voice.stages.backto_daima();
  return is_insert ? voice.commit.insert_beside(line, value)
                   : voice.commit.voice_fangzhi_hang(line, value);
}

// Menus

bool choose_in_context_menu(Voice voice, int value) {
  if (!voice.host.context_menu.choose(value)) return false;
  // Pasted lines and functions that move wait for a place.
  if (voice.scene() && !voice.scene()->placer().items_followed.isEmpty())
    voice.stages.change_voice_stage_and_label_show(VoiceStage::Paste);
  return true;
}

bool choose_in_menu_stage(Voice voice, int value) {
  constexpr int first_tab = 71;
  constexpr int first_menu = 97;
  if (value >= first_menu) return voice.window.open_menu(value);
  if (value >= first_tab) return voice.window.show_tab(value);
  if (!voice.window.choose_folder_row(value)) return false;
  voice.stages.huabu_tishi(ui_text("“click” for what can be done there", "点击，选择操作命令"));
  return true;
}

// Text

bool edit_text(Voice voice, int value, void (*edit)(VoiceEditTarget& target, int n)) {
  voice.stages.backto_daima();
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (target) target->edit_by_voice([&] { edit(*target, value); });
  return target;
}

void delete_cursor_left(VoiceEditTarget& target, int n) { target.delete_cursor_left(n); }

// The cursor of the field, or on the canvas that beside the fixed one.
bool move_cursor(Voice voice, int characters, int lines) {
  voice.stages.backto_daima();
  if (VoiceEditTarget* field = voice.field()) {
    input_cursor_move_left(*field, -characters);
    if (lines) input_cursor_move_up(*field, -lines);
    return true;
  }
  CanvasScene* scene = voice.scene();
  const auto cursor = scene ? scene->edit().text_cursor() : std::nullopt;
  if (!cursor) return false;
  const int number = line_in_file(cursor->line)->codelineno_with_comment() + lines;
  const LinePtr line =
      lines ? scene->document().get_item_line_by_lineno_in_pyfile(std::max(number, 1))
            : cursor->line;
  if (!line) return false;
  const int end = int(line->text_find().size());
  scene->edit().enter({line, std::clamp(cursor->index + characters, 0, end)});
  return true;
}

bool pick_word(Voice voice, int value, const QStringList& words) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target || value < 1 || value > words.size()) return false;
  jieshou_text_from_button_press(*target, words[value - 1]);
  voice.stages.backto_daima();
  return true;
}

bool yunxing_act(Voice voice, int value) {
  if (voice.stages.voice_stage() == VoiceStage::Run) voice.stages.backto_daima();
  return voice.window.yunxing_act(value);
}

// The buttons that replace what was found.
bool replace_found(Voice voice, int value) {
  const int button = value - 95;
  return (button == 0 || button == 1) && voice.search_bar() && jiexi_setter_commands(voice, button);
}

WhyNot choose(Voice voice, int value) {
  if (voice.host.context_menu.is_open()) return choose_in_context_menu(voice, value);
  if (voice.window.in_showing_menu() && value < 10)
    return voice.window.chuli_sub_mingling_in_caidan(value);
  const VoiceStage stage = voice.stages.voice_stage();
  switch (stage) {
    case VoiceStage::DeleteLeft:
      return edit_text(voice, value, delete_cursor_left);
    case VoiceStage::DeleteRight:
      return edit_text(voice, value, delete_cursor_right);
    case VoiceStage::Forward:
      return move_cursor(voice, -value, 0);
    case VoiceStage::Backward:
      return move_cursor(voice, value, 0);
    case VoiceStage::Up:
      return move_cursor(voice, 0, -value);
    case VoiceStage::Down:
      return move_cursor(voice, 0, value);
    case VoiceStage::Punctuation:
      return pick_word(voice, value, python_punctuations());
    case VoiceStage::Keywords:
      return pick_word(voice, value, python_keywords());
    default:
      break;
  }
  if (31 <= value && value <= 39) return yunxing_act(voice, value);
  if (stage == VoiceStage::Menu) return choose_in_menu_stage(voice, value);
  if (stage == VoiceStage::Run) return false;
  if (stage == VoiceStage::PastePlace) return put_down(voice, value);
  if (value > 90) return replace_found(voice, value);
  if (value >= first_place_label) return choose_place(voice, value);
  return choose_line(voice, value);
}

}  // namespace

void jiexi_shuzi_command(Voice voice, int value) {
  if (voice.widgets.completion.pick_number(value)) return;
  if (value <= 90) voice.widgets.hide_words();  // they were for the place of the cursor
  if (const WhyNot why_not = choose(voice, value))
    voice.show_message(*why_not == UiText()
                           ? ui_text("Nothing has the number %1 here.", "这里没有编号 %1。")
                                 .arg(QString::number(value))
                           : *why_not);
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
