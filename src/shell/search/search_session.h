#pragma once

#include <QObject>
#include <memory>

#include "canvas/found_line.h"

class CanvasHost;
class CanvasRegistry;
class CanvasSearchWindow;
class CanvasWidget;
class QListWidgetItem;

// Searches the lines of several canvases and lists what it finds, or what others have found, in a
// window of its own.
class SearchSession : public QObject {
  Q_OBJECT
 public:
  SearchSession(CanvasHost& host, CanvasRegistry& registry);
  ~SearchSession() override;

  // Over all open files in the folder, or over one canvas.
  void open_search_window(const QString& folder_path);
  void open_search_window_for_widget(CanvasWidget* canvas);
  void show_matched_info(const UiText& title, const QList<FoundLine>& lines);
  void show_past_edit_lines();
  // What checks have found in a canvas; `missing` tells what they can't find.
  void show_tips_of_syntax(CanvasScene& scene, const std::optional<UiText>& missing);
  // They have found something else. Changes nothing while the window lists something else.
  void tips_changed(CanvasScene& scene, const std::optional<UiText>& missing);

  // For whoever speaks. False when nothing happened, as the first two are for the window in front.
  // As many results on or, below 0, back; the first step leads to the first or the last one.
  bool goto_next_folder_search_line(int steps);
  bool search_typed_text();
  bool close_search_window();

 private:
  CanvasSearchWindow& search_window();
  bool is_in_front() const;
  void open(const QList<CanvasWidget*>& canvases, const UiText& place);
  void search_in(const QList<CanvasWidget*>& canvases, const UiText& place);
  void close_all_scene_search();
  void search();
  void show_matched_item_lines(const QList<FoundLine>& lines, const QStringList& words = {});
  void list_tips(const std::optional<UiText>& missing);
  void choose_first_error();
  void note_search_scene();
  void update_complete_lists();
  void give_way();
  void on_search_result_clicked(const QListWidgetItem* row);
  void on_search_result_item_double_clicked(const QListWidgetItem* row);
  // None for a title, and for a line that is gone, which the user is told.
  const FoundLine* found_at(const QListWidgetItem& row);

  CanvasHost& host_;
  CanvasRegistry& registry_;
  std::unique_ptr<CanvasSearchWindow> search_window_;

  QList<QPointer<CanvasWidget>> matched_widgets_;  // that are searched
  UiText search_place_;                            // what they are, for the title
  QPointer<CanvasScene> search_scene_;             // on which the user was at the last search
  QList<FoundLine> matched_item_lines_;            // the rows shown
  QPointer<CanvasScene> tips_scene_;               // whose tips they are
};
