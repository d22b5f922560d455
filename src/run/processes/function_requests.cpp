#include "run/processes/function_requests.h"

#include <QPointer>

#include "base/python_text.h"
#include "run/processes/child_program.h"

FunctionRequests::FunctionRequests(ChildProgram& program, const ScraperSupport& scrapers,
                                   std::function<void(const UiText& problem)> tell)
    : QObject(&program), program_(program), scrapers_(scrapers), tell_(std::move(tell)) {
  connect(&program, &ChildProgram::printed, this, &FunctionRequests::take);
  // What the program has started may go on.
  connect(&program, &ChildProgram::finished, this, &QObject::deleteLater);
}

void FunctionRequests::take(const ProgramOutput& output) {
  const bool is_asking = !open_questions_.isEmpty();
  open_questions_ +=
      output.function_questions.mid(0, most_function_questions - open_questions_.size());
  if (!is_asking) ask_next();
}

// One after the other: a program may ask again before it reads the first answer.
void FunctionRequests::ask_next() {
  if (open_questions_.isEmpty() || !program_.is_running()) return;
  if (!scrapers_.better_function) return answer({}, {});
  FunctionQuestion question = open_questions_.first();
  question.file = program_.objectName();
  // The answer can take minutes, in which the program may have gone.
  const auto hear = [requests = QPointer(this)](const QString& function_str,
                                                const UiText& problem) {
    if (requests) requests->answer(function_str, problem);
  };
  scrapers_.better_function(question, this, hear);
}

void FunctionRequests::answer(const QString& function_str, const UiText& problem) {
  open_questions_.removeFirst();
  if (!program_.is_running()) return;
  if (problem != UiText()) tell_(problem);
  QString message = strip_right(function_str);
  if (!message.isEmpty()) message += '\n';
  message += question_end;  // always, or the program would wait for ever
  program_.write(message.toUtf8() + '\n');
  ask_next();
}
