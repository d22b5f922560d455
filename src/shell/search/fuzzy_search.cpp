#include "shell/search/fuzzy_search.h"

#include <QVarLengthArray>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"

SearchWords::SearchWords(const QString& keyword) : words_(keyword.split(' ')) {
  for (const QString& word : std::as_const(words_)) {
    matchers_ += QStringMatcher(word, Qt::CaseInsensitive);
    first_places_ += words_.indexOf(word);
  }
}

std::optional<int> SearchWords::order_score(QStringView text) const {
  QVarLengthArray<std::pair<qsizetype, qsizetype>, 8> found;  // in the text, in the search
  for (const QStringMatcher& matcher : matchers_) {
    const qsizetype place = matcher.indexIn(text);
    if (place < 0) return std::nullopt;
    found.append({place, found.size()});
  }
  std::ranges::sort(found);
  int score = 0;
  for (qsizetype place = 0; place < found.size(); ++place)
    score += first_places_[found[place].second] == place;
  return score;
}

SearchResults get_matched_results(const QList<CanvasWidget*>& canvases, const SearchWords& words) {
  SearchResults results;
  QList<QList<FoundLine>> by_score(words.words().size() + 1);
  for (const CanvasWidget* canvas : canvases) {
    CanvasScene& scene = *canvas->canvas_scene();
    const QString title = canvas->windowTitle();
    for (const LinePtr& line : scene.document().item_line_list_as_codelineno()) {
      const std::optional<int> score = words.order_score(line->text_find());
      if (!score) continue;
      ++results.total_num_matched;
      if (by_score[*score].size() == MAX_SHOWN_RESULTS) continue;
      by_score[*score] += {&scene, line_with_body(line), title};
    }
  }
  while (!by_score.isEmpty()) results.lines += by_score.takeLast();
  results.lines.resize(std::min<qsizetype>(results.lines.size(), MAX_SHOWN_RESULTS));
  return results;
}
