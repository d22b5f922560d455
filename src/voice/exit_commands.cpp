#include "voice/exit_commands.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/search/scene_navigation.h"
#include "voice/voice_parts.h"

namespace {

using Voice = const VoiceParts&;

bool leave_search_bar(Voice voice) {
  if (!voice.search_bar()) return false;
  voice.scene()->canvas_widget()->hide_search_line();
  voice.stages.backto_daima();
  return true;
}

// What follows the pointer goes back to its place.
bool leave_placing(Voice voice) {
  CanvasScene* scene = voice.scene();
  if (!scene || scene->placer().items_followed.isEmpty()) return false;
  scene->cancel_action();
  voice.stages.backto_daima();
  return true;
}

bool leave_program(Voice voice) {
  if (voice.stages.voice_stage() != VoiceStage::Menu) return false;
  if (!voice.window.voice_out_running_program() && !voice.window.leave_debugger()) return false;
  voice.stages.backto_daima();
  return true;
}

bool leave_marked_text(Voice voice) {
  CanvasScene* scene = voice.text_scene();
  if (!scene || !scene->inhighlight()) return false;
  scene->highlighted_text().clear();
  scene->edit().out_guding();
  scene->selection().clear();
  scene->update();
  return true;
}

// The chosen lines stay selected.
bool end_choosing_several(Voice voice) {
  if (!voice.scene() || !std::exchange(voice.scene()->selection().in_duoxuan, false)) return false;
  voice.scene()->update();
  return true;
}

bool go_to_line_before(Voice voice) {
  return voice.scene() && voice.scene()->navigation().jump_to_past_edit_line();
}

// How each of the two words takes a step: as the last, or going on with the next one.
enum class Word { Skips, Ends, GoesOn };

struct Step {
  bool (*leave)(Voice voice);  // false when the user is not there
  Word tuichu = Word::Ends;
  Word tui = Word::Ends;
};

const Step steps[] = {
    {[](Voice voice) { return voice.window.hide_caidan_sub_items(); }},
    {[](Voice voice) { return voice.window.leave_dialog(); }},
    {[](Voice voice) { return voice.window.close_search_window(); }},
    {leave_search_bar},
    {leave_placing},
    {leave_program, Word::Ends, Word::Skips},
    {leave_stage},
    {chuli_houtui_command, Word::Skips, Word::Ends},
    {leave_marked_text},
    {end_choosing_several, Word::Ends, Word::GoesOn},
    {leave_fixed_cursor},
    {go_to_line_before},
};

bool leave(Voice voice, Word Step::*word) {
  bool has_left = false;
  for (const Step& step : steps) {
    if (step.*word == Word::Skips || !step.leave(voice)) continue;
    has_left = true;
    if (step.*word == Word::Ends) break;
  }
  return has_left;
}

}  // namespace

bool leave_stage(Voice voice) {
  if (voice.stages.voice_stage() == VoiceStage::Code) return false;
  voice.stages.backto_daima();
  return true;
}

bool leave_fixed_cursor(Voice voice) {
  if (!voice.scene() || !voice.scene()->edit().show_guding_line) return false;
  voice.scene()->edit().out_guding();
  voice.scene()->update();
  return true;
}

bool chuli_houtui_command(Voice voice) { return voice.field() && voice.field()->undo(); }

bool chuli_tuichu_command(Voice voice) { return leave(voice, &Step::tuichu); }
bool chuli_tui_command(Voice voice) { return leave(voice, &Step::tui); }
