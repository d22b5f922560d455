#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"

void CanvasCodeLineItem::show_completions(int, const QStringList&, bool, bool) {}
QStringList CanvasCodeLineItem::get_autocomplete_suggestions_textitem(const QString&, int) {
  return {};
}
void CanvasCodeLineItem::insertCompletion(const QString&) {}
QString CanvasCodeLineItem::getTextBeforeCursor(int) const { return {}; }
