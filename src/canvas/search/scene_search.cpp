#include "canvas/search/scene_search.h"

#include "base/source_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"

namespace {

using Match = SceneSearch::Match;

QStringView name_at(const LineCursor& cursor) {
  const QStringView text = cursor.line->text_find();
  for (const PythonToken& token : tokenize_line(text, cursor.line->lexer_state()).tokens) {
    const QStringView word = text.sliced(token.start, token.end - token.start);
    if (token.kind == TokenKind::Name && token.start <= cursor.index && cursor.index <= token.end)
      return is_python_keyword(word) ? QStringView() : word;
  }
  return {};
}

bool is_in_name(QStringView text, qsizetype index) {
  return index >= 0 && index < text.size() &&
         (text[index].isLetterOrNumber() || text[index] == u'_' || text[index].isSurrogate());
}

void add_whole_words(const LinePtr& line, QStringView word, QList<Match>& matches) {
  const QStringView text = line->text_find();
  for (qsizetype start = 0; (start = text.indexOf(word, start)) >= 0; start += word.size()) {
    const qsizetype end = start + word.size();
    if (!is_in_name(text, start - 1) && !is_in_name(text, end))
      matches += {line, int(start), int(end)};
  }
}

// Such as the "if" above a line, up to the "def" of its function.
QList<Match> block_words_around(const CanvasDocument& document, const CodeLine& inner) {
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  QList<Match> words;
  int indent = inner.indent();
  for (int place = inner.place() - 1; place >= 0 && indent > 0; --place) {
    const LinePtr& line = lines[place];
    if (line->indent() >= indent || line->lexer_state().is_open()) continue;
    const QStringView text = line->text_find();
    const auto end = std::ranges::find_if(text, [](QChar letter) { return !letter.isLetter(); });
    const QStringView word(text.begin(), end);
    if (text.isEmpty() || text.startsWith(u'#')) continue;
    indent = line->indent();
    if (!is_python_keyword(word) && word != u"match" && word != u"case") continue;
    words += {line, 0, int(word.size())};
    if (!line->house()) continue;
    words += {line->house()->name_line(), 0, int(word.size())};
    break;
  }
  return words;
}

}  // namespace

SceneSearch::SceneSearch(CanvasScene& scene) : scene_(scene) {
  same_text_timer_.setSingleShot(true);
  same_text_timer_.setInterval(0);
  same_text_timer_.callOnTimeout([this] { mark_same_text(); });
}

void SceneSearch::forget_lines() {
  searched_item_lines_info.clear();
  current_match.reset();
  draw_searched_lines_flag = after_search_no_change = false;
  searched_item_lines_info_at_press.clear();
}

void SceneSearch::forget_same_text() {
  if (searched_item_lines_info_at_press.isEmpty()) return;
  searched_item_lines_info_at_press.clear();
  scene_.update_changes();
}

void SceneSearch::show_logic_lines_of_line(const LinePtr& line) {
  chosen_line_ = line;
  show_same_text_at_cursor();
}

void SceneSearch::mark_same_text() {
  QList<Match> matches;
  const auto cursor = scene_.edit().text_cursor();
  const bool has_name = cursor && !scene_.inhighlight() && scene_.kind() == CanvasKind::Code;
  const QStringView name = has_name ? name_at(*cursor) : QStringView();
  if (!name.isEmpty()) {
    for (const LinePtr& line : scene_.document().get_all_item_lines_from_canvas_scene(true))
      add_whole_words(line, name, matches);
    matches.removeIf([&cursor](const Match& match) {
      return match.line == cursor->line && match.start <= cursor->index &&
             cursor->index <= match.end;
    });
  }
  const LinePtr chosen = std::exchange(chosen_line_, {}).lock();
  if (cursor && cursor->line == chosen)
    matches = block_words_around(scene_.document(), *chosen) + matches;
  if (matches == searched_item_lines_info_at_press) return;
  searched_item_lines_info_at_press = matches;
  scene_.update_changes();
}

void SceneSearch::search_text(const QString& query) {
  query_ = QStringMatcher(query, Qt::CaseInsensitive);
  QList<Match> matches;
  for (const LinePtr& line : scene_.document().item_line_list_as_codelineno())
    matches += matches_in(line_with_body(line));
  searched_item_lines_info = matches;
  current_match.reset();
  after_search_no_change = true;
  scene_.update();
}

QList<Match> SceneSearch::matches_in(const LinePtr& line, qsizetype last_start) const {
  const qsizetype size = query_.pattern().size();
  if (size == 0) return {};
  QList<Match> matches;
  QStringView text = line->text_find();
  text.truncate(std::min(text.size(), last_start + size));
  for (qsizetype start = 0; (start = query_.indexIn(text, start)) >= 0; start += size)
    matches += {line, int(start), int(start + size)};
  return matches;
}

void SceneSearch::dis_high_light_lines() {
  draw_searched_lines_flag = false;
  scene_.update();
}

int SceneSearch::first_match_from(int line_number, int index) const {
  const auto place_of = [](const Match& match) {
    return std::pair(match.line->codelineno_with_comment(), match.start);
  };
  const QList<Match>& matches = searched_item_lines_info;
  return int(std::ranges::lower_bound(matches, std::pair(line_number, index), {}, place_of) -
             matches.begin());
}

void SceneSearch::jump_to_matched_after_posline() {
  const int count = int(searched_item_lines_info.size());
  if (count == 0) return;
  LinePtr line = scene_.posline ? scene_.posline : scene_.edit().posline_store;
  if (!line) line = scene_.edit().last_edit_line;
  current_match = line ? first_match_from(line->codelineno_with_comment()) % count : 0;
}
