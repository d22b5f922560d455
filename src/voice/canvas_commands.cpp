#include "voice/canvas_commands.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/indent_lines.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/search/scene_search_bar.h"

void copy_shiqu(CanvasScene& scene, const QString& word) {
  if (word == "del") scene.clipboard().delete_act();
  if (word == "copy") scene.clipboard().copy_words_flag_fun();
  if (word == "cut") scene.clipboard().cut_itemss();
  if (word == "paste") scene.placer().paste_stored_item_lines();
  if (word == "dedent") scene.placer().voice_dedent();
  if (word == "indent") scene.placer().voice_indent();
  if (word == "search") scene.canvas_widget()->search_bar().open_singal_scene_text_search_no_ctrl();
  if (word == "ask_ai")
    scene.main_window().add_lines_for_ai_scene(
        remove_gongyou_space_before_lines(scene.highlighted_text().text()));
}
