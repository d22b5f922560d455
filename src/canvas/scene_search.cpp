#include "canvas/scene_search.h"

#include "base/source_text.h"
#include "canvas/canvas_scene.h"

namespace {

using Match = SceneFindings::Match;

QStringView name_at(const SceneEdit::Cursor& cursor) {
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

}  // namespace

SceneSearch::SceneSearch(CanvasScene& scene) : scene_(scene) {
  same_text_timer_.setSingleShot(true);
  same_text_timer_.setInterval(0);
  same_text_timer_.callOnTimeout([this] { mark_same_text(); });
}

void SceneSearch::mark_same_text() {
  QList<Match> matches;
  const auto cursor = scene_.edit().text_cursor();
  const QStringView name = cursor && !scene_.inhighlight() ? name_at(*cursor) : QStringView();
  if (!name.isEmpty()) {
    for (const LinePtr& line : scene_.document().get_all_item_lines_from_canvas_scene(true))
      add_whole_words(line, name, matches);
    matches.removeIf([&cursor](const Match& match) {
      return match.line == cursor->line && match.start <= cursor->index &&
             cursor->index <= match.end;
    });
  }
  if (matches == scene_.searched_item_lines_info_at_press) return;
  QList<LinePtr> lines;
  for (const Match& match : std::as_const(matches)) {
    if (lines.isEmpty() || lines.last() != match.line) lines += match.line;
  }
  scene_.searched_item_lines_info_at_press = matches;
  scene_.searched_item_lines_at_press = lines;
  scene_.update();
}
