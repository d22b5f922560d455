#include "canvas/completion/line_completion.h"

#include <QKeyEvent>

#include "base/completion_words.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/completion/picked_word.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_pictures.h"

namespace {

// Modifiers, and keys for the sound and the like. Those that edit or move the cursor come before.
bool leaves_line_alone(const QKeyEvent& event) {
  return event.text().isEmpty() && event.key() > Qt::Key_PageDown;
}

bool types_name(const QKeyEvent& event) {
  const QChar last = event.text().isEmpty() ? QChar() : event.text().back();
  return last.isLetterOrNumber() || last == '_' || last == '.';
}

// Not in front of the rest of a word.
bool can_have_name(const CanvasCodeLineItem& item) {
  const auto [text, index] = item.get_line_text_and_cursor_pos();
  return item.is_in_code() && (index == text.size() || !continues_name(text[index]));
}

}  // namespace

LineCompletion::LineCompletion(CanvasScene& scene) : scene_(scene) {
  pause_.setInterval(WordHelpers::typing_pause);
  pause_.setSingleShot(true);
  pause_.callOnTimeout([this] {
    if (item_ && item_ == scene_.item_in_edit()) show_completions(*item_, {kind_});
  });
}

bool LineCompletion::key(const QKeyEvent& event) {
  const CanvasCodeLineItem* item = scene_.item_in_edit();
  return item && event.key() == Qt::Key_Tab && !event.modifiers() &&
         scene_.main_window().word_helpers().take_first_word(*item);
}

void LineCompletion::key_typed(CanvasCodeLineItem& item, const QKeyEvent& event) {
  if (leaves_line_alone(event)) return;
  if (event.key() == Qt::Key_Backspace) {
    const LinePtr line = scene_.upitem(item);
    const bool begins_statement =
        line && line->text_find().isEmpty() && !line->lexer_state().is_open();
    offer_soon(item, begins_statement ? WordOffer::Statements : WordOffer::Suggestions);
  } else if (types_name(event)) {
    offer_soon(item, WordOffer::Typed);
  } else {
    hide_words();
  }
}

void LineCompletion::text_came_in(CanvasCodeLineItem& item) {
  if (!item.composed_text().isEmpty()) return hide_words();  // the input method has its own
  offer_soon(item, WordOffer::Suggestions);
}

void LineCompletion::offer_soon(CanvasCodeLineItem& item, WordOffer::Kind kind) {
  item_ = &item;
  kind_ = kind;
  pause_.start();
}

void LineCompletion::hide_words() {
  pause_.stop();
  scene_.main_window().word_helpers().hide_words();
}

void LineCompletion::show_completions(CanvasCodeLineItem& item, const WordOffer& offer) {
  if (item.canvas_scene() != &scene_) return;  // its line went with the last character
  if (!scene_.posline || scene_.kind() == CanvasKind::AiArea || scene_.suggestion().is_shown())
    return;
  if (offer.words.isEmpty() && !can_have_name(item)) return hide_words();
  const QStringList words = offer.words.isEmpty() ? words_to_offer(item, offer.kind) : offer.words;
  const bool no_del = offer.no_del || offer.kind == WordOffer::Statements;
  scene_.main_window().word_helpers().show_buquan_for_text_edit_2(item, words, no_del);
}

QStringList LineCompletion::words_to_offer(const CanvasCodeLineItem& item,
                                           WordOffer::Kind kind) const {
  if (kind == WordOffer::Statements) return statement_templates;
  const auto [text, index] = item.get_line_text_and_cursor_pos();
  QStringList suggestions = get_autocomplete_suggestions_textitem(text, index);
  suggestions.removeDuplicates();
  suggestions = suggestions.mid(0, 5);
  if (kind == WordOffer::Typed) return suggestions;
  CanvasHost& host = scene_.main_window();
  QStringList& heard = host.shared_completion.voice_similar_words;
  const bool has_commands = heard.removeOne(word_commands.first());
  return host.word_helpers().now_homophones() + heard + suggestions +
         (has_commands ? word_commands : QStringList());
}

QStringList LineCompletion::get_autocomplete_suggestions_textitem(const QString& pyline,
                                                                  int colno) const {
  const SharedCompletion& shared = scene_.main_window().shared_completion;
  QStringList edited = shared.new_add_words_to_complete;
  for (const QString& name : scene_.replaced_names()) edited.removeAll(name);
  return completion_prefix_at(pyline, colno, edited, shared.all_words_to_complete);
}
