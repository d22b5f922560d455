#include "canvas/line_placer.h"

void LinePlacer::paste_stored_item_lines(bool, bool) {}
void LinePlacer::copy_stored_item_lines_add_voice() {}
LinePlacer::Placement LinePlacer::get_insert_position(const QPointF&, const LinePtr&) const {
  return {};
}
void LinePlacer::fangzhi_items_followed(const Placement&) {}
void LinePlacer::insert_flow_houses3_into_canvas_scene(const Placement&) {}
void LinePlacer::voice_move_house() {}
void LinePlacer::delete_act() {}
void LinePlacer::cut_itemss() {}
QString LinePlacer::copy_words_flag_fun() { return {}; }
void LinePlacer::copy_content_of_house() {}
QString LinePlacer::copy_with_content_of_house() { return {}; }
void LinePlacer::add_text_to_clipboard(const QString&) {}
void LinePlacer::copy_shiqu(const QString&, const QString&, const LinePtr&) {}
void LinePlacer::cancel_action() {}
void LinePlacer::mouseMove_drag_handle() {}
void LinePlacer::draw_followed(QPainter&) const {}
void LinePlacer::voice_indent() {}
void LinePlacer::voice_dedent() {}
