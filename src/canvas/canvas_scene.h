#pragma once

#include <QGraphicsScene>

#include "canvas/canvas_host.h"
#include "canvas/canvas_layout.h"
#include "canvas/document/canvas_document.h"
#include "canvas/items/line_items.h"
#include "canvas/layout/box_search.h"

class Breakpoints;
class CanvasView;
class CanvasWidget;
class EditState;
class HighlightedText;
class LineClipboard;
class LineCompletion;
class LinePlacer;
class LineSuggestion;
class SceneColumns;
class SceneCompare;
class SceneMarks;
class SceneNavigation;
class ScenePointer;
class ScenePictures;
class SceneSaving;
class SceneSearch;
class SceneUndo;
class SceneView;
class SceneWords;
struct LineSelection;
class SyntaxTips;
class TracedLines;

// The scene of one canvas with text: a Python file or the AI area. It joins the parts that do the
// work, and knows what all of them need: the file and the current line.
class CanvasScene : public QGraphicsScene {
  Q_OBJECT
 public:
  // Shows itself in the view, which owns it.
  CanvasScene(CanvasWidget* widget, CanvasView* view, CanvasKind kind);
  ~CanvasScene() override;

  QString pyfile_path;
  int load_number = 0;  // goes up whenever the content is replaced
  bool jiegou = false;  // the lines are laid out
  bool draw_whole_grid = false;

  LinePtr posline;  // on which menus, edits and breakpoints act
  ColumnPtr poscolumn;
  HousePtr poshouse;
  QPointer<SceneView> canvas_view;  // that had the focus last

  CanvasKind kind() const { return kind_; }
  CanvasHost& main_window() const { return host_; }
  CanvasWidget* canvas_widget() const { return canvas_widget_; }
  CanvasView* first_canvas_view() const { return first_canvas_view_; }
  SceneView& view_in_use() const;

  CanvasDocument& document() { return document_; }
  const CanvasDocument& document() const { return document_; }
  LineItems& line_items() { return line_items_; }
  CanvasLayout& layout() { return layout_; }

  // The parts. Each does what its header says; who asks one includes that.
  SceneColumns& columns() const;
  EditState& edit() const;
  SceneUndo& undo() const;
  ScenePictures& pictures() const;
  LineClipboard& clipboard() const;
  LinePlacer& placer() const;
  HighlightedText& highlighted_text() const;
  LineSelection& selection() const;
  SceneSaving& saving() const;
  SceneNavigation& navigation() const;
  SceneSearch& search() const;
  SceneWords& words() const;
  SceneMarks& marks() const;
  Breakpoints& breakpoints() const;
  TracedLines& traced_lines() const;
  SceneCompare& compare() const;
  SyntaxTips& syntax_tips() const;
  ScenePointer& pointer() const;
  LineCompletion& completion() const;
  LineSuggestion& suggestion() const;

  // Loading
  void create_canvas_scene_content_from_py(const QString& text, bool build = true);
  void create_empty_canvas_scene_content() { create_canvas_scene_content_from_py({}); }
  void tihuan_and_arr_whole_grid();
  // Leaves an empty canvas without a file. Hides the toolkit's operation, which only drops items.
  void clear();

  // Who holds whom
  LinePtr upitem(const CanvasItem& item) const;
  QList<CanvasItem*> items_of(const LinePtr& line) { return line_items_.items_of(line); }
  LinePtr line_at(const QPointF& point) const;
  // Menus and the like work on it from now on, and on its column and house.
  void set_posline(const LinePtr& line);
  // Where the file has it: of a header the line that stays when its house goes. None on the name of
  // the file.
  LinePtr posline_in_file() const;
  // The function or class that is meant there: on a header the one that begins with it.
  HousePtr function_at_posline() const;

  // Marking, settling, layout
  void changed_add_item(const BoxPtr& box) { document_.changed_add_item(box); }
  void changed_layer_lists_check_subitems_and_boundary();
  void fix_item_lineY_and_column_group_for_house(const HousePtr& house);
  // After a key press in a line: houses and whatever need not move wait until the line is left.
  void follow_typing();
  void update_view_blank_when_move();
  // After the layout has changed.
  void show_layout();
  // Whoever changes a mark calls it, and need do nothing else to have it painted.
  // Hides the toolkit's operation, which forgets the whole picture when a part is painted first.
  void update(const QRectF& rect = {});
  // For edits and moves of the text cursor: paints only lines and houses that look otherwise than
  // before, or stand elsewhere.
  void update_changes();
  // The same for a key press after which only the suggestion may look otherwise.
  void update_suggestion();

  // For items and views, which don't know the parts: each of these belongs to one of them.
  void text_typed(CanvasCodeLineItem& item);
  void key_typed(CanvasCodeLineItem& item, const QKeyEvent& event);
  void text_came_in(CanvasCodeLineItem& item);
  void send_message_to_super_from_item(CanvasCodeLineItem& item);
  void insert_suggestion(const QString& text);
  void split_line(const CanvasCodeLineItem& item);
  void remove_left_of(const CanvasCodeLineItem& item);
  void lead_out(int key);
  void record_typing();
  void edit_by_voice(const std::function<void()>& edit);
  void delete_marked_text();
  void focus_in_text_item(CanvasCodeLineItem& item);
  void lose_focus(CanvasCodeLineItem& item);
  void begin_edit(CanvasCodeLineItem& item);
  void leave_edit();
  void set_now_cursor_info(CanvasItem* item, int index);
  void show_same_text_at_cursor();
  void forget_same_text();
  void text_has_changed();  // a search has to begin anew
  void collect_names(const CodeLine& line);
  QStringList replaced_names() const;
  QStringList names_to_complete(const QString& typed, int at_most) const;
  void add_line_to_past_line_list(const LinePtr& line);
  void forget_found_line();  // the user has seen it
  void search_item_line_items_has_define();

  bool inhighlight() const;
  // The text of the line in which the marked text begins, and where.
  std::pair<QString, int> start_of_marked_text() const;
  bool in_compare_content() const;
  // That takes what is typed; none while no line is in edit.
  CanvasCodeLineItem* item_in_edit() const;
  // Whether it is that one, or has the keyboard.
  bool is_in_use(const CanvasCodeLineItem& item) const;
  // Ends what is under way: what follows the pointer goes back.
  void cancel_action();

  // Coordinates
  QPointF scene_pos_to_main_window_pos(const QPointF& point) const;
  QPoint scene_point_to_screen_point(double x, double y) const;

  // Also called by the parts, for keys that the toolkit would take otherwise.
  void keyPressEvent(QKeyEvent* event) override;

 protected:
  bool event(QEvent* event) override;
  void drawBackground(QPainter* painter, const QRectF& exposed) override;
  void drawForeground(QPainter* painter, const QRectF& exposed) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
  void helpEvent(QGraphicsSceneHelpEvent* event) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;

 private:
  void take_item_texts();
  void make_room();
  void follow(const DocumentChange& change);

  const CanvasKind kind_;
  CanvasHost& host_;
  CanvasWidget* const canvas_widget_;
  CanvasView* const first_canvas_view_;

  CanvasDocument document_;
  LineItems line_items_{*this};
  CanvasLayout layout_{document_};
  struct Parts;
  const std::unique_ptr<Parts> parts_;
};
