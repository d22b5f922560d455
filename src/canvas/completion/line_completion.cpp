#include "canvas/completion/line_completion.h"

#include <QAbstractItemView>

#include "base/completion_words.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/picked_word.h"
#include "canvas/items/code_line_item.h"
#include "canvas/scene_view.h"

namespace {

bool is_identifier_key(int key) {
  return (key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9) ||
         key == Qt::Key_Period || key == Qt::Key_Underscore;
}

// `foot` is the lower end of the text cursor in the scene.
void open_completer(SceneView& view, const QStringList& words, const QPointF& foot) {
  view.completion_list_model()->setStringList(words);
  QCompleter& completer = *view.completer();
  completer.complete({view.mapFromScene(foot) + QPoint(0, 16), QSize(121, 11)});
  completer.popup()->setCurrentIndex(completer.completionModel()->index(0, 0));
}

}  // namespace

void LineCompletion::key_typed(CanvasCodeLineItem& item, int key) {
  if (is_identifier_key(key)) {
    show_completions_flag = Offers::Never;  // until the next key
    return;
  }
  if (key != Qt::Key_Backspace) return show_completions(item, {WordOffer::Nothing});
  const LinePtr line = scene_.upitem(item);
  const bool is_empty_line = line && line->text_find().isEmpty();
  show_completions(item, {is_empty_line ? WordOffer::Statements : WordOffer::Suggestions});
}

void LineCompletion::text_came_in(CanvasCodeLineItem& item) {
  if (middle_add_punc.isEmpty()) show_completions(item);
}

void LineCompletion::show_completions(CanvasCodeLineItem& item, const WordOffer& offer) {
  if (item.canvas_scene() != &scene_) return;  // its line went with the last character
  CanvasHost& host = scene_.main_window();
  if (host.shared_completion.take_refusal() || scene_.kind() == CanvasKind::AiArea ||
      show_completions_flag == Offers::Never)
    return;
  const QStringList words = offer.words.isEmpty() ? words_to_offer(item, offer.kind) : offer.words;
  if (scene_.posline || show_completions_flag == Offers::Always) {
    if (old_completer && scene_.canvas_view)
      open_completer(*scene_.canvas_view, words, QPointF(item.get_cursor_pos_x(), item.bottom()));
    const bool no_del = offer.no_del || offer.kind == WordOffer::Statements;
    host.word_helpers().show_buquan_for_text_edit_2(item, words, no_del);
  }
  middle_add_punc.clear();
}

QStringList LineCompletion::words_to_offer(const CanvasCodeLineItem& item,
                                           WordOffer::Kind kind) const {
  if (kind == WordOffer::Statements) return statement_templates;
  if (kind == WordOffer::Nothing) return {};
  CanvasHost& host = scene_.main_window();
  QStringList& heard = host.shared_completion.voice_similar_words;
  const bool has_commands = heard.removeOne(word_commands.first());
  const auto [text, index] = item.get_line_text_and_cursor_pos();
  QStringList suggestions = get_autocomplete_suggestions_textitem(text, index);
  suggestions.removeDuplicates();
  return host.word_helpers().now_homophones() + heard + suggestions.mid(0, 5) +
         (has_commands ? word_commands : QStringList());
}

QStringList LineCompletion::get_autocomplete_suggestions_textitem(const QString& pyline,
                                                                  int colno) const {
  const SharedCompletion& shared = scene_.main_window().shared_completion;
  return completion_prefix_at(pyline, colno, shared.new_add_words_to_complete,
                              shared.all_words_to_complete);
}

void LineCompletion::insertCompletion(CanvasCodeLineItem& item, const QString& completion) {
  put_in_word(item, completion);
  show_completions(item);
}
