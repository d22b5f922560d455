#pragma once

#include <QMenu>
#include <QPointer>

#include "analysis/definitions/find_definition.h"
#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class CanvasWidget;
class LineNumberBox;

// What a canvas offers at the right mouse button. The entries work on what lies under the last
// press, or on what is marked or selected.
class CanvasMenu : public QObject {
  Q_OBJECT
 public:
  explicit CanvasMenu(CanvasWidget& canvas);

  void open(const QPoint& screen_place);
  // Without a mouse: at the current line.
  void show_context_menu();

  // A name with its kind behind it, such as "Tide(class)", and the names around it.
  struct SearchResult {
    QString text;
    QStringList owners;  // the outermost first
  };
  // Offers what a search has found for a line; the entries lead to the definitions.
  void show_search_results_menu(const QString& path_file, const CodeLine& item_line,
                                const QList<SearchResult>& result);

 private:
  QMenu& make_menu();
  void fill(QMenu& menu);
  void add_line_number_box(QMenu& menu);
  // The menu stays open, for a late digit or Return would go into the code.
  bool go_to_typed_line();
  void handle_lineno_input();

  CanvasWidget& canvas_;
  QPointer<QMenu> menu_;                      // the last one
  LineNumberBox* line_number_box_ = nullptr;  // in it
};

// The name in a search result such as "total(function)".
QString remove_suffix(const QString& text);
