#pragma once

#include <QStringMatcher>
#include <QTimer>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// Finds text on a canvas.
class SceneSearch {
 public:
  struct Match {
    LinePtr line;
    int start = 0;  // in the text of the line
    int end = 0;

    bool operator==(const Match&) const = default;
  };

  explicit SceneSearch(CanvasScene& scene);

  QList<Match> searched_item_lines_info;
  std::optional<int> current_match;  // of them
  bool draw_searched_lines_flag = false;
  bool after_search_no_change = false;  // the matches are still right
  // Where the name at the text cursor stands, too, and what begins the blocks around the line.
  QList<Match> searched_item_lines_info_at_press;

  // The canvas gets another text.
  void forget_lines();

  // Finds a text in all lines of the file, without regard to letter case. A header counts once, as
  // the name line of its house.
  void search_text(const QString& query);
  // Where the text stands in a line now, also while somebody types there. Those that begin behind
  // `last_start` are left out.
  QList<Match> matches_in(const LinePtr& line, qsizetype last_start = INT_MAX) const;
  void dis_high_light_lines();

  // The first match from a place of the file on; their number when none follows.
  int first_match_from(int line_number, int index = 0) const;
  // Goes on at the line that is or was in use: the first match from there on becomes the current
  // one, else the first of all.
  void jump_to_matched_after_posline();

  // Marks the other places of the name at the text cursor, as soon as there is time. Without a line
  // in edit the marks go.
  void show_same_text_at_cursor() { same_text_timer_.start(); }
  void forget_same_text();
  // Besides, when this line was chosen with the voice: the words that begin the blocks around it,
  // up to the header of its function or class.
  void show_logic_lines_of_line(const LinePtr& line);

 private:
  void mark_same_text();

  CanvasScene& scene_;
  QStringMatcher query_;
  std::weak_ptr<CodeLine> chosen_line_;
  QTimer same_text_timer_;
};
