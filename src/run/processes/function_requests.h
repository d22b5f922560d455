#pragma once

#include <QObject>

#include "run/processes/scraper_support.h"

class ChildProgram;
struct ProgramOutput;

// Gets a program, as often as it asks, a better version of one of its own functions.
class FunctionRequests : public QObject {
 public:
  // Belongs to the program. `tell` hears why there is no better version.
  FunctionRequests(ChildProgram& program, const ScraperSupport& scrapers,
                   std::function<void(const UiText& problem)> tell);

 private:
  void take(const ProgramOutput& output);
  void ask_next();
  void answer(const QString& function_str, const UiText& problem);

  ChildProgram& program_;
  const ScraperSupport scrapers_;
  const std::function<void(const UiText& problem)> tell_;
  QList<FunctionQuestion> open_questions_;  // the first one has been asked
};
