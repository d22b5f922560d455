#include "voice/edit_buttons.h"

#include "canvas/canvas_scene.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/items/code_line_item.h"
#include "canvas/scene_view.h"
#include "voice/canvas_commands.h"
#include "voice/voice_word_list_popup.h"

namespace {

const QList<UiText> edit_words{ui_text("del", "删除"),        ui_text("copy", "复制"),
                               ui_text("cut", "剪切"),        ui_text("paste", "粘贴"),
                               ui_text("dedent", "减少缩进"), ui_text("indent", "增加缩进"),
                               ui_text("search", "搜索"),     ui_text("ask_ai", "问 AI")};

}  // namespace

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
  for (const UiText& word : edit_words) words += word.in(host_.state.language);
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
  const QString word = edit_words[index].english;
  clear_copy_del_buttons();
  copy_shiqu(*scene_, word);
  if (word.endsWith("dent") && scene_) marked_text_changed(*scene_);  // maybe once more
}
