#pragma once

#include <QTimer>
#include <optional>

#include "canvas/document/canvas_boxes.h"
#include "canvas/document/compared_code.h"

class CanvasScene;
class SceneSaving;

// How the file differs from another text, such as the code of an AI. The user walks through the
// differences and takes over what he wants; nothing else changes the file.
class SceneCompare : public QObject {
  Q_OBJECT
 public:
  SceneCompare(CanvasScene& scene, const SceneSaving& saving);

  struct Difference {
    // The first line that goes; when none does, that below which the new ones belong.
    LinePtr line;
    QList<LinePtr> old_lines;
    QStringList old_texts;  // what these held when they were compared
    QStringList new_lines;
    LineExchange exchange;      // what takes it over
    bool stands_below = false;  // the new lines are shown there, for want of room beside the old
  };

  // False when there is no difference. An earlier comparison ends.
  bool compare_clipboard_contents(const QString& text);
  bool in_compare_content() const { return !diff_lines_.isEmpty(); }
  void end();
  void forget_lines() { end(); }

  const QList<Difference>& diff_lines() const { return diff_lines_; }  // as the file has them
  const QList<LinePtr>& old_lines() const { return old_lines_; }       // of all of them
  // Of the difference on show; -1 before the first step.
  int compare_result_index() const { return compare_result_index_; }
  const Difference* shown_difference() const;
  // New lines stand there, which are none of the file yet. They can hide others.
  bool covers(const QPointF& point) const;
  // New lines that stand below the old ones and hide this line go beside them.
  void uncover(const CodeLine& line);

  // Shows the next one, or with -1 the one before. The last is followed by the first.
  void go_to_next_item(int direction = 1);
  // Shows the one there, if there is any. The view and the text cursor stay.
  void show_difference_at(const QPointF& point);
  // Each is one undo step. When the text has changed so that the difference on show is another one
  // now, that is shown and not accepted.
  void accept_diff_info_all();
  void accept_diff_info();

 signals:
  // There are other differences, another one is on show, or the comparison has ended.
  void changed();

 private:
  void compare();
  void compare_again();
  void show_compare_info(int index);
  void bring_into_sight(Difference& difference);

  CanvasScene& scene_;
  std::optional<QString> last_compare_content_;  // none while nothing is compared
  QString compared_text_;                        // of the file
  QList<Difference> diff_lines_;
  QList<LinePtr> old_lines_;
  QList<Difference> accepted_;  // one by one
  int compare_result_index_ = -1;
  QTimer typing_pause_;
};
