#pragma once

#include <functional>

#include "base/result.h"

class VoiceLineEdit;

// What spoken commands reach beyond the canvases. The main window implements it; "false" is always
// that nothing happened.
class VoiceWindow {
 public:
  virtual ~VoiceWindow() = default;

  // The field of the voice input, which comes into sight.
  virtual VoiceLineEdit& zimu_input_edit() = 0;
  // What lies between the two places that the user has marked below it.
  virtual bool delete_text_between_positions() { return false; }

  // Whether the user reads beside it what was heard.
  virtual bool shows_what_was_heard() const { return false; }

  // A dialog that waits for an answer. While it asks for a name, it takes the words, and the
  // voice field shows them.
  virtual bool asks() const { return false; }
  virtual bool asks_name() const { return false; }
  virtual void take_name(const QString& /*word*/) {}
  virtual bool click_ok_button() { return false; }
  virtual bool click_cancel_button() { return false; }
  virtual bool leave_dialog() { return false; }  // without an answer

  // Menus of the menu bar by their numbers, and the entries of the one that is open.
  virtual bool open_menu(int /*number*/) { return false; }
  virtual bool in_showing_menu() const { return false; }
  virtual bool menu_has_numbers() const { return false; }  // beside its entries
  virtual bool chuli_sub_mingling_in_caidan(int /*number*/) { return false; }
  virtual bool hide_caidan_sub_items() { return false; }
  // "biaohao" are the numbers that the menus and tabs show.
  virtual void show_caidan_biaohao(bool /*shows*/) {}

  // By the number on the tab.
  virtual bool show_tab(int /*number*/) { return false; }
  // By the number beside the row; its menu then belongs to it.
  virtual bool choose_folder_row(int /*number*/) { return false; }
  virtual bool show_folder_menu() { return false; }
  virtual bool scroll_folder_rows(int /*direction*/) { return false; }

  // What the numbers 31 to 39 do ("yunxing" is to run).
  virtual bool yunxing_act(int /*number*/) { return false; }
  virtual bool voice_out_running_program() { return false; }
  virtual bool leave_debugger() { return false; }

  // The window in which lines of all canvases are searched, while it is open.
  virtual bool goto_next_folder_search_line(int /*steps*/) { return false; }
  virtual bool search_typed_text() { return false; }
  virtual bool close_search_window() { return false; }

  // Asks the AI. With `jixu` ("to go on") the earlier questions and answers go along. The answer
  // comes later, or never when the user gives up.
  using ChatAnswer = std::function<void(const Result<QString>& answer)>;
  virtual void chat(const QString& /*text*/, bool /*jixu*/, const ChatAnswer& /*answer*/) {}

  // Numbered lists of words beside the code.
  enum class WordList { None, Punctuation, Keywords, Combinations };
  virtual void show_word_list(WordList) {}
};
