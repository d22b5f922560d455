#pragma once

#include "base/result.h"
#include "canvas/found_line.h"

class CanvasHost;
class VoiceWindow;

// Takes code into the voice field and from there back into the file. Each way into the file is one
// undo step, and nothing goes where the user does not see it.
class VoiceCommit {
 public:
  VoiceCommit(CanvasHost& host, VoiceWindow& window) : host_(host), window_(window) {}

  // Fetches marked text, else the current line ("bianji" is to edit): as the whole text of the
  // field or, without `clean`, at its cursor.
  Result<> chuli_bianji_command(bool clean = true);
  // Fills the field with text that is new to the file. The user goes on where he is.
  void keep_text(const QString& text, const FoundLine& header);
  // "Tihuan" is to replace: the text of the field takes the place of what was fetched, else of the
  // current line. Text that was kept replaces nothing: it goes behind its function.
  Result<> chuli_tihuan_command();
  // The same text beside a line. Place 1 is above it, 2 below, 3 at the end of its function and 4
  // behind that.
  Result<> insert_beside(const LinePtr& line, int place);
  // What follows the pointer, which is pasted or a function that moves, goes there. With the name
  // line of another function, the one that moves goes beside it and the file stays as it is.
  Result<> voice_fangzhi_hang(const LinePtr& line, int place);

  // That was fetched; none once it is back or has left the file, and none for marked text.
  LinePtr bianji_line() const;
  // Where the text of the field goes, as file and line, or nothing.
  QString place_of_text() const;

 private:
  void text_is_committed(CanvasScene& scene);

  CanvasHost& host_;
  VoiceWindow& window_;
  std::optional<FoundLine> bianji_line_;  // or that in which the marked text begins
  bool is_marked_text_ = false;           // that was fetched in place of a line
  QString fetched_text_;
  std::optional<FoundLine> header_of_kept_;
};
