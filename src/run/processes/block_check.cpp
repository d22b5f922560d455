#include "run/processes/block_check.h"

#include "base/background.h"
#include "base/files.h"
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

}  // namespace

BlockCheck::BlockCheck(ChildProgram& program, const ScraperSupport& scrapers)
    : QObject(&program), program_(program), scrapers_(scrapers) {
  connect(&program, &ChildProgram::printed, this, [this](const ProgramOutput& output) {
    const bool is_answering = open_questions_ > 0;
    open_questions_ += output.block_questions;
    if (!is_answering) answer_next();
  });
}

// One after the other: a program may ask again before it reads the first answer.
void BlockCheck::answer_next() {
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
