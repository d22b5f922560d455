#pragma once

#include <QObject>

#include "run/processes/scraper_support.h"

class ChildProgram;

// Tells a program, as often as it asks, whether the page that it has put into the scraper folder
// keeps it out.
class BlockCheck : public QObject {
 public:
  BlockCheck(ChildProgram& program, const ScraperSupport& scrapers);  // belongs to the program

 private:
  void answer_next();

  ChildProgram& program_;
  const ScraperSupport scrapers_;
  qsizetype open_questions_ = 0;
};
