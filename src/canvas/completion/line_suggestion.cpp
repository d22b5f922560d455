#include "canvas/completion/line_suggestion.h"

#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"

void LineSuggestion::send_message_to_super_from_item(CanvasCodeLineItem& item) const {
  const LinePtr line = scene_.upitem(item);
  WordHelpers& helpers = scene_.main_window().word_helpers();
  if (!line || !helpers.wants_completion_requests()) return;
  const int item_cursor_index = item.textCursor().position();
  const int index = item.get_pos_of_self(line).second + item_cursor_index;
  QString before;
  QString after;
  for (const LinePtr& other : scene_.document().item_line_list_as_codelineno()) {
    QString& part =
        other->codelineno_with_comment() < line->codelineno_with_comment() ? before : after;
    part += other->source() + '\n';
  }
  const int cursor = int(before.size() + line->white_space().size()) + index;
  const QString text = before + after;
  // Blanks at the end say nothing, but the cursor may stand behind them.
  const auto is_space = [](QChar c) { return c.isSpace(); };
  const auto end = std::find_if_not(text.rbegin(), text.rend(), is_space).base() - text.begin();
  helpers.send_message_to_super({&item, item_cursor_index, text.first(cursor).toUtf8().size(),
                                 scene_.pyfile_path, text.first(std::max<qsizetype>(end, cursor))});
}

void LineSuggestion::hide() {
  const bool was_shown = is_shown();
  show_supermaven = false;
  if (was_shown) scene_.update();
}

void LineSuggestion::clear_super_completion() {
  super_completion.clear();
  scene_.update();
}

void LineSuggestion::forget_lines() {
  super_completion.clear();
  add_completion_content.clear();
}
