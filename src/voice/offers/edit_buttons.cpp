#include "voice/offers/edit_buttons.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/voice_word_list_popup.h"
#include "canvas/document/indent_lines.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/items/code_line_item.h"
#include "canvas/scene_view.h"
#include "canvas/search/scene_search_bar.h"

namespace {

struct Edit {
  UiText word;
  void (*act)(CanvasScene& scene);
};
const Edit edits[] = {
    {ui_text("del", "删除"), [](CanvasScene& scene) { scene.clipboard().delete_act(); }},
    {ui_text("copy", "复制"), [](CanvasScene& scene) { scene.clipboard().copy_words_flag_fun(); }},
    {ui_text("cut", "剪切"), [](CanvasScene& scene) { scene.clipboard().cut_itemss(); }},
    {ui_text("paste", "粘贴"),
     [](CanvasScene& scene) { scene.placer().paste_stored_item_lines(); }},
    {ui_text("dedent", "减少缩进"), [](CanvasScene& scene) { scene.placer().voice_dedent(); }},
    {ui_text("indent", "增加缩进"), [](CanvasScene& scene) { scene.placer().voice_indent(); }},
    {ui_text("search", "搜索"),
     [](CanvasScene& scene) {
       scene.canvas_widget()->search_bar().open_singal_scene_text_search_no_ctrl();
     }},
    {ui_text("ask_ai", "问 AI"), [](CanvasScene& scene) {
       scene.main_window().add_lines_for_ai_scene(
           remove_gongyou_space_before_lines(scene.highlighted_text().text()));
     }}};

}  // namespace

void copy_shiqu(CanvasScene& scene, const QString& word) {
  std::ranges::find(edits, word, [](const Edit& edit) { return edit.word.english; })->act(scene);
}

void EditButtons::marked_text_changed(CanvasScene& scene) {
  const std::optional<QRect> marked =
      host_.voice_input().vosk_ready() ? marked_room_on_screen(scene) : std::nullopt;
  if (!marked) {
    if (scene_ == &scene) clear_copy_del_buttons();
    return;
  }
  scene_ = &scene;
  if (!copy_delete_widget_) {
    copy_delete_widget_ = new VoiceWordListPopup(Qt::Horizontal, host_.window());
    connect(copy_delete_widget_, &VoiceWordListPopup::clicked, this, &EditButtons::click);
  }
  QStringList words;
  for (const Edit& edit : edits) words += edit.word.in(host_.state.language);
  if (scene.kind() == CanvasKind::AiArea) words.removeLast();  // the text is there already
  QWidget& view = *scene.view_in_use().viewport();
  const CanvasCodeLineItem* in_edit = scene.item_in_edit();
  // Where the marked text fills the view, they stand beside the text cursor.
  if (!copy_delete_widget_->add_word_list(words, *marked, view) && in_edit)
    copy_delete_widget_->add_word_list(words, in_edit->cursor_rect_on_screen(), view);
}

void EditButtons::clear_copy_del_buttons() {
  if (copy_delete_widget_) copy_delete_widget_->hide();
}

void EditButtons::click(int index) {
  if (!scene_) return;
  const QString word = edits[index].word.english;
  clear_copy_del_buttons();
  copy_shiqu(*scene_, word);
  if (word.endsWith("dent") && scene_) marked_text_changed(*scene_);  // maybe once more
}
