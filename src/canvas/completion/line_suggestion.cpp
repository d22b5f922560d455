#include "canvas/completion/line_suggestion.h"

#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"

void LineSuggestion::send_message_to_super_from_item(CanvasCodeLineItem& item) {
  const LinePtr line = scene_.upitem(item);
  SuggestionSource& source = scene_.main_window().suggestion_source();
  if (!line || !source.wants_completion_requests()) return;
  const int index = item.get_pos_of_self(line).second + item.textCursor().position();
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
  source.send_message_to_super({&scene_, text.first(cursor).toUtf8().size(), scene_.pyfile_path,
                                text.first(std::max<qsizetype>(end, cursor))});
}

void LineSuggestion::show_completion_of_supermaven(const QString& answer) {
  super_completion_ = answer;
  show_supermaven_ = true;
  scene_.update();
}

void LineSuggestion::hide() {
  const bool was_shown = is_shown();
  show_supermaven_ = false;
  if (was_shown) scene_.update();
}

void LineSuggestion::clear_super_completion() {
  super_completion_.clear();
  scene_.update();
}

void LineSuggestion::forget_lines() {
  super_completion_.clear();
}

void LineSuggestion::follow_cursor() {}
void LineSuggestion::insert_first_line_completion() {}
void LineSuggestion::insert_all_lines_completion() {}
