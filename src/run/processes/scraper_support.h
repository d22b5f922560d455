#pragma once

#include <functional>
#include <optional>

#include "analysis/scraper_script.h"

class ChildProgram;

// What the user's programs that read web pages need of us; the main window fills it.
struct ScraperSupport {
  QString scraper_folder;  // where such programs are, and the pages that they ask about
  // Calls back when the browser is there, or why not; an empty text when the user has given up.
  std::function<void(const std::function<void(const Result<>&)>& done)> open_browser;
  // Why a page keeps programs out; none when it does not. Called on other threads.
  std::function<std::optional<QString>(const QString& html, const std::optional<QString>& title)>
      blocked_reason;
  // Asks for a better version of a function that is running. Calls back once, whatever happens.
  // When `asker` has gone, nobody needs an answer.
  std::function<void(const FunctionQuestion& question, const QObject* asker,
                     const FunctionAnswer& answer)>
      better_function = {};
};

// Whether a program works in the browser, whose port it then names, or has questions about pages.
// Waits for the disk.
bool needs_browser(const QString& file, const QString& scraper_folder);
// As long as the program runs. `tell` hears why there is no better version of a function.
void answer_questions(ChildProgram& program, const ScraperSupport& scrapers,
                      const std::function<void(const UiText& problem)>& tell);
