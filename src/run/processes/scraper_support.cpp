#include "run/processes/scraper_support.h"

#include <QPointer>

#include "base/background.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "canvas/items/code_line_item.h"
#include "run/processes/child_program.h"

namespace {

std::optional<QString> read_page_part(const ScraperSupport& scrapers, const char* name) {
  const Result<QByteArray> bytes = read_file(scrapers.scraper_folder + '/' + name);
  return bytes ? std::optional(QString::fromUtf8(*bytes)) : std::nullopt;
}

QString check_page(const ScraperSupport& scrapers) {
  const QString html = read_page_part(scrapers, "page_content__page.txt").value_or(QString());
  const std::optional<QString> reason =
      scrapers.blocked_reason(html, read_page_part(scrapers, "page_title__page.txt"));
  return reason ? "Blocked: " + with_line_ends_as_blanks(*reason) : "healthy";
}

// Tells a program, as often as it asks, whether the page that it has put into the scraper folder
// keeps it out. Belongs to the program.
class BlockCheck : public QObject {
 public:
  BlockCheck(ChildProgram& program, const ScraperSupport& scrapers)
      : QObject(&program), program_(program), scrapers_(scrapers) {
    connect(&program, &ChildProgram::printed, this, [this](const ProgramOutput& output) {
      const bool is_answering = open_questions_ > 0;
      open_questions_ += output.block_questions;
      if (!is_answering) answer_next();
    });
  }

 private:
  // One after the other: a program may ask again before it reads the first answer.
  void answer_next() {
    if (open_questions_ == 0 || !program_.is_running()) return;
    const auto work = [scrapers = scrapers_]() -> Result<QString> { return check_page(scrapers); };
    in_background(this, work, [this](const Result<QString>& answer) {
      // Without an answer the program would wait for ever.
      const QString line = answer ? *answer : "Blocked: " + answer.error().english;
      if (program_.is_running()) program_.write(line.toUtf8() + '\n');
      --open_questions_;
      answer_next();
    });
  }

  ChildProgram& program_;
  const ScraperSupport scrapers_;
  qsizetype open_questions_ = 0;
};

// Gets a program, as often as it asks, a better version of one of its own functions. Belongs to the
// program, too.
class FunctionRequests : public QObject {
 public:
  using Tell = std::function<void(const UiText& problem)>;
  FunctionRequests(ChildProgram& program, const ScraperSupport& scrapers, const Tell& tell)
      : QObject(&program), program_(program), scrapers_(scrapers), tell_(tell) {
    connect(&program, &ChildProgram::printed, this, &FunctionRequests::take);
    // What the program has started may go on.
    connect(&program, &ChildProgram::finished, this, &QObject::deleteLater);
  }

 private:
  void take(const ProgramOutput& output) {
    const bool is_asking = !open_questions_.isEmpty();
    open_questions_ +=
        output.function_questions.mid(0, most_function_questions - open_questions_.size());
    if (!is_asking) ask_next();
  }

  void ask_next() {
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

  void answer(const QString& function_str, const UiText& problem) {
    open_questions_.removeFirst();
    if (!program_.is_running()) return;
    if (problem != UiText()) tell_(problem);
    QString message = strip_right(function_str);
    if (!message.isEmpty()) message += '\n';
    message += question_end;  // always, or the program would wait for ever
    program_.write(message.toUtf8() + '\n');
    ask_next();
  }

  ChildProgram& program_;
  const ScraperSupport scrapers_;
  const Tell tell_;
  QList<FunctionQuestion> open_questions_;  // the first one has been asked
};

}  // namespace

bool needs_browser(const QString& file, const QString& scraper_folder) {
  if (scraper_folder.isEmpty() || !is_path_inside_folder(scraper_folder, file)) return false;
  const QString text = QString::fromUtf8(read_file(file).value_or({}));
  return text.contains(u"9222") || text.contains(question_mark);
}

void answer_questions(ChildProgram& program, const ScraperSupport& scrapers,
                      const std::function<void(const UiText& problem)>& tell) {
  new BlockCheck(program, scrapers);
  new FunctionRequests(program, scrapers, tell);
}
