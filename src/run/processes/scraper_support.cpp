#include "run/processes/scraper_support.h"

#include "base/files.h"
#include "base/paths.h"
#include "run/processes/block_check.h"
#include "run/processes/function_requests.h"
#include "run/processes/program_output.h"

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
