#pragma once

#include <QLabel>
#include <QPushButton>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_completion.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/document_check.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/scene_marks.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/search/scene_compare.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search.h"
#include "canvas/search/scene_words.h"
#include "canvas/widgets/note_bar.h"

// A canvas with a Python text, as the program shows it, but without a main window.
class TestCanvas : private CanvasHost, protected SuggestionSource {
 public:
  explicit TestCanvas(const QString& text = {}, CanvasKind kind = CanvasKind::Code)
      : widget(*this, kind) {
    scene().create_canvas_scene_content_from_py(text);
    scene().draw_whole_grid = true;
    widget.resize(800, 600);
  }

  CanvasScene& scene() { return *widget.canvas_scene(); }
  CanvasView& view() { return *widget.canvas_view(); }
  CanvasHost& host() { return *this; }
  // Line `number` of the file; 0 is the canvas's name line.
  LinePtr line(int number) { return scene().document().get_item_line_by_lineno_in_pyfile(number); }

  // As one step that can be taken back.
  void set_line(int number, const QString& text) {
    scene().undo().record(SceneUndo::Kind::replace_content_of_lines,
                          [&] { scene().document().set_text(line(number), text); });
  }

  // An answer of the completion agent, which is asked at the text cursor.
  void suggest(const QString& text) {
    scene().send_message_to_super_from_item(*scene().item_in_edit());
    scene().suggestion().show_completion_of_supermaven(text);
  }

  // What the user is to decide about the file.
  QString note() const {
    const auto* bar = widget.findChild<NoteBar*>();
    return bar && !bar->isHidden() ? bar->findChild<QLabel*>()->text() : QString();
  }
  void answer_note(const QString& text) {
    for (QPushButton* button : widget.findChild<NoteBar*>()->findChildren<QPushButton*>())
      if (button->text().remove('&') == text) return button->click();
    QFAIL(qPrintable("no button " + text));
  }

  QStringList messages;              // that the user would have seen, in English
  std::function<void(bool)> answer;  // to the last question among them
  QList<FoundLine> listed_lines;     // in the search window

  CanvasWidget widget;

 private:
  QWidget* window() override { return &widget; }
  void message_box(const UiText& text) override { messages += text.english; }
  void show_message(QWidget*, const UiText& text, int) override { messages += text.english; }
  void ask(const UiText& question, const UiText&, const UiText&,
           const std::function<void(bool)>& wanted) override {
    messages += question.english;
    answer = wanted;
  }
  QList<CanvasWidget*> canvas_widgets() override { return {&widget}; }
  CanvasScene* get_non_folder_the_last_paint_scene() override { return &scene(); }
  void show_matched_info(const UiText&, const QList<FoundLine>& lines) override {
    listed_lines = lines;
  }
  void clear_all_button_widgets() override {}
  SuggestionSource& suggestion_source() override { return *this; }
  bool wants_completion_requests() const override { return true; }
};

// What goes wrong when all edits are taken back and made again, or nothing.
inline QString fault_of_undo(TestCanvas& canvas, const QString& first_text) {
  const QUndoStack& steps = canvas.widget.undo_stack;
  const CanvasDocument& document = canvas.scene().document();
  const QString last_text = document.text();
  const auto compare = [&document](const QString& expected) {
    const QString text = document.text();
    return text == expected ? fault_of(document)
                            : "\"" + text + "\" instead of \"" + expected + '"';
  };
  while (steps.canUndo()) canvas.scene().undo().undo();
  if (const QString fault = compare(first_text); !fault.isEmpty()) return "undo: " + fault;
  while (steps.canRedo()) canvas.scene().undo().redo();
  const QString fault = compare(last_text);
  return fault.isEmpty() ? fault : "redo: " + fault;
}
