#pragma once

#include <QFile>
#include <QStringList>
#include <functional>
#include <mutex>
#include <thread>

#include "analysis/scraper_script.h"
#include "base/printed_text.h"

// Lines that mean something to the window hold one of these.
inline constexpr QStringView top_text_mark = u"ide query show:";  // at their beginning
inline constexpr QStringView question_mark = u"IDE ask for";      // with what the program asks for
// The last line of a longer question, and of the answer.
inline constexpr QStringView question_end = u"---END_OF_MESSAGE---";

// What a program has told since the last time.
struct ProgramOutput {
  PrintedText text{1024 * 1024};
  QStringList reports;            // whole lines of its report file
  QStringList marked_lines;       // whole lines of the text that mean something to the window
  qsizetype block_questions = 0;  // lines that ask whether a page keeps the program out
  QList<FunctionQuestion> function_questions;  // without the file
  bool asks_for_password = false;              // its next input is one

  // What it wants to show over everything, one after the other.
  QStringList top_texts() const;
};
inline constexpr qsizetype most_function_questions = 1000;  // who asks more reads no answers

// Reads what a program prints and reports, on a thread of its own, so that the program never waits
// for the window.
class ProgramOutputReader {
 public:
  struct Batch : ProgramOutput {
    bool program_has_ended = false;  // and all that it had told until then has been taken
    bool is_last = false;            // nobody holds the output any more
  };

  // Closes `output` at the end. `tell` is called on the thread when there is something to take.
  ProgramOutputReader(int output, const QString& report_file, bool takes_questions,
                      std::function<void()> tell);
  ~ProgramOutputReader();

  void program_has_ended();
  // Nothing when nothing has been told since the last time.
  std::optional<Batch> take();

 private:
  // All that both threads touch.
  struct Shared {
    Batch waiting;
    bool is_told = false;  // that something waits
    bool program_has_ended = false;
    bool is_stopping = false;
  };

  void read_until_the_end();
  void wait() const;
  void hand_over(const QString& text, const Batch& batch);
  QString read_output();
  void find_marked_lines(QStringView text, Batch& batch);
  void take_line(QStringView line, Batch& batch);
  void find_question(QStringView line, Batch& batch);
  void take_question_line(QStringView line, Batch& batch);
  QStringList read_reports();

  int output_;                  // -1 when nobody holds it any more
  const bool takes_questions_;  // to look for them in each line takes a while
  const int wake_;
  const std::function<void()> tell_;
  QByteArray buffer_;
  bool has_read_much_ = false;
  PrintedTextDecoder decoder_;
  QString unfinished_line_;
  std::optional<FunctionQuestion> question_;  // of which more lines are to come
  QFile report_file_;
  int report_pause_ = -1;  // in ms; -1 when no reports are to come
  bool program_is_over_ = false;

  std::mutex mutex_;
  Shared shared_;
  std::thread thread_;  // the last one: it uses all the others
};
