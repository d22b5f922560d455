#include <QAbstractItemView>

#include "base/completion_words.h"
#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"
#include "canvas/scene_view.h"

namespace {

const QStringList statement_templates{
    "if :",  "elif :", "else :",   "for :", "while :", "return ", "self.",   "print(\"\",)",
    "break", "try :",  "except :", "def :", "class :", "pass",    "continue"};

// They stand behind heard words, but are none that a line could get.
const QStringList word_commands{"Add.", "Del.", "Del.."};

// `foot` is the lower end of the text cursor in the scene.
void open_completer(SceneView& view, const QStringList& words, const QPointF& foot) {
  view.completion_list_model()->setStringList(words);
  QCompleter& completer = *view.completer();
  completer.complete({view.mapFromScene(foot) + QPoint(0, 16), QSize(121, 11)});
  completer.popup()->setCurrentIndex(completer.completionModel()->index(0, 0));
}

}  // namespace

void CanvasCodeLineItem::show_completions(int empty, const QStringList& certen_list, bool has_type,
                                          bool clear_mini) {
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  CanvasHostState& state = scene->main_window().state;
  if (std::exchange(state.refuse_show_completions_once, false) ||
      scene->kind() == CanvasKind::AiArea || scene->show_completions_flag == 0)
    return;
  state.buquan_len_remove = 0;
  const qsizetype size = certen_list.size();
  const qsizetype single_words = size == 10 || size == 12 ? size / 2 : 7;  // then combinations
  const QStringList words = size ? certen_list.mid(0, single_words) : words_to_offer(empty);
  if (scene->posline || scene->show_completions_flag == 2) {
    show_single_words(words, empty == 2 || has_type);
    WordHelpers& helpers = scene->main_window().word_helpers();
    if (clear_mini) helpers.hide_mini_words();
    if (size > single_words)
      helpers.show_buquan_for_text_edit_2(*this, certen_list.sliced(single_words),
                                          has_type ? "" : "=", {});
    else if (!has_type && empty != 2 && !size)
      helpers.show_buquan_for_text_edit_2(*this, {}, "", state.voice_similar_words);
  }
  scene->middle_add_punc.clear();
}

QStringList CanvasCodeLineItem::words_to_offer(int empty) const {
  if (empty == 2) return statement_templates;
  if (empty == 1) return {};
  CanvasHost& host = canvas_scene()->main_window();
  const bool has_commands = host.state.voice_similar_words.removeOne(word_commands.first());
  const auto [text, index] = get_line_text_and_cursor_pos();
  QStringList suggestions = get_autocomplete_suggestions_textitem(text, index);
  suggestions.removeDuplicates();
  return host.word_helpers().now_homophones() + host.state.voice_similar_words +
         suggestions.mid(0, 5) + (has_commands ? word_commands : QStringList());
}

void CanvasCodeLineItem::show_single_words(const QStringList& words, bool no_del) {
  CanvasScene& scene = *canvas_scene();
  QPoint position = beside_cursor;
  if (scene.item_in_edit() == this)
    position = get_textCursor_position_xy();
  else if (textCursor_position_xy_)
    position = *textCursor_position_xy_ - beside_cursor;
  if (scene.old_completer && scene.canvas_view)
    open_completer(*scene.canvas_view, words, QPointF(get_cursor_pos_x(), bottom()));

  WordHelpers& helpers = scene.main_window().word_helpers();
  helpers.hide_single_words();
  if (words.isEmpty()) return;
  if (no_del) return helpers.add_word_list({words, "", position, true, false, {}});
  if (scene.show_completions_flag == 2)
    return helpers.add_word_list({words, "", position, false, true, {}});
  const auto [text, index] = get_line_text_and_cursor_pos();
  helpers.add_word_list({words, split_words_at_punctuation(text, index).last, position, false,
                         false, scene.main_window().state.voice_similar_words});
}

QStringList CanvasCodeLineItem::get_autocomplete_suggestions_textitem(const QString& pyline,
                                                                      int colno) const {
  const CanvasHostState& state = canvas_scene()->main_window().state;
  return completion_prefix_at(pyline, colno, state.new_add_words_to_complete,
                              state.all_words_to_complete);
}

void CanvasCodeLineItem::insertCompletion(const QString& completion) {
  if (word_commands.contains(completion)) return;
  clear_scene_searched_item_lines_at_press();
  // More may have been typed since the word was offered.
  const auto [text, index] = get_line_text_and_cursor_pos();
  const DottedWord word = split_words_at_punctuation(text, index);
  const qsizetype length = word.last.isEmpty() ? 0 : word.last.size() + word.spaces;
  QTextCursor cursor = cursor_over(index - int(length), index);
  cursor.insertText(completion);
  const bool has_gap = completion.endsWith(':') || completion.endsWith(')');
  if (has_gap && statement_templates.contains(completion)) cursor.movePosition(QTextCursor::Left);
  setTextCursor(cursor);
  when_text_changed();
  show_completions();
}

QString CanvasCodeLineItem::getTextBeforeCursor(int n) const {
  return get_text_between_indexes(0, n == -1 ? textCursor().position() : n);
}
