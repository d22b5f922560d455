#pragma once

#include <QPointer>
#include <QString>
#include <QTextEdit>
#include <functional>

#include "canvas/completion/shared_completion.h"
#include "canvas/dictation_target.h"
#include "canvas/found_line.h"
#include "canvas/suggestion_source.h"
#include "canvas/user_settings.h"
#include "canvas/voice_input.h"
#include "canvas/widgets/menu_numbers.h"
#include "canvas/word_helpers.h"

class CanvasScene;
class CanvasWidget;
class QWidget;

enum class CanvasKind { Code, AiArea };

// What the canvases read of the user's settings, and where things are.
struct CanvasHostState : UserSettings {
  QString up_res_path;  // the resource folder; state files and safety copies lie below it
  QString pics_path;    // pictures that can stand for their names
  QString folder_path;  // the open project

  // The user's settings, word lists and keys.
  QString res_path() const { return up_res_path + "/Plenwick_res"; }
};

// The main window as the canvases see it.
class CanvasHost {
 public:
  virtual ~CanvasHost() = default;

  virtual QWidget* window() = 0;
  // A box that waits for the user.
  virtual void message_box(const UiText& text) = 0;
  // A toast over a widget.
  virtual void show_message(QWidget* over, const UiText& text, int duration = 2000) = 0;
  // Returns at once; `answer` hears whether the user said yes.
  virtual void ask(const UiText& question, const UiText& yes, const UiText& no,
                   const std::function<void(bool)>& answer) = 0;
  // Brings the canvas of a Python file to the front, and reads the file if it has none. `then` gets
  // the canvas; it is not called when the file does not open, which the user is told.
  virtual void open_py_file(const QString& /*path*/,
                            const std::function<void(CanvasWidget*)>& /*then*/) {}
  // The same, but the user goes on in what is in front.
  virtual void open_behind(const QString& /*path*/,
                           const std::function<void(CanvasWidget*)>& /*then*/) {}
  // Of Python files, hidden ones too.
  virtual QList<CanvasWidget*> canvas_widgets() { return {}; }
  // The Python file that the user works on; none while none is on display.
  virtual CanvasScene* get_non_folder_the_last_paint_scene() { return nullptr; }
  // Brings a canvas to the front, or puts it away.
  virtual void show_hidden_canvas(CanvasWidget*) {}
  virtual void close_huabu_from_voice(CanvasWidget*) {}
  // Lists lines in the search window; a click on one goes there.
  virtual void show_matched_info(const UiText& /*title*/, const QList<FoundLine>& /*lines*/) {}
  virtual void show_past_edit_lines() {}
  // Lists there what checks have found in a canvas.
  virtual void show_tips_of_syntax(CanvasScene&) {}
  // They have found something else.
  virtual void tips_changed(CanvasScene&) {}
  virtual void open_search_window_for_widget(CanvasWidget*) {}
  // Puts text into the AI area, where questions are put together.
  virtual void add_lines_for_ai_scene(const QString& /*text*/) {}
  // The code of the last answer that had some.
  virtual QString new_code_from_ai() { return {}; }
  // Shows the block of a line in a small window of its own; without a line, that edited last.
  virtual void show_subwindow(CanvasScene&, const LinePtr& /*line*/) {}
  // A read-only text. The widgets to search it come along: all are in text->window().
  virtual QTextEdit* make_text_pane(const QString& /*title*/) { return new QTextEdit; }
  // Whether a program is being debugged, so that breakpoints mean something.
  virtual bool check_debugpy_started() { return false; }
  virtual void breakpoints_changed(CanvasScene&) {}
  // Puts away the words and buttons that are offered over the canvases, if there are any: each turn
  // of the wheel asks for it.
  virtual void clear_all_button_widgets() = 0;
  virtual WordHelpers& word_helpers() {
    static WordHelpers none;
    return none;
  }
  virtual SuggestionSource& suggestion_source() {
    static SuggestionSource none;
    return none;
  }
  virtual VoiceInput& voice_input() {
    static VoiceInput none;
    return none;
  }

  // The user works there now. What was offered for another line goes.
  void dictate_into(VoiceEditTarget& target, DictationTarget::Type type) {
    if (dictation_target.text_edit_2() != &target) word_helpers().clear_candidates();
    dictation_target.enter(target, type);
  }

  CanvasHostState state;
  SharedCompletion shared_completion;
  DictationTarget dictation_target;
  NumberedMenu context_menu;        // that was opened last
  QList<FoundLine> past_line_list;  // edited or jumped to, the newest last
};
