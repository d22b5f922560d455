#pragma once

#include <QObject>

#include "browser/highlight_words.h"

// Marks the user's words in the page that was opened last, twice a second, and adds up the page's
// score. The page stays the user's: nothing that he types, selects or sends is changed.
class PageHighlighter : public QObject {
  Q_OBJECT
 public:
  explicit PageHighlighter(int port = 9222);
  ~PageHighlighter() override;

  // From now on with these words. It also waits for a browser that is opened later.
  void start(const HighlightWords& words);
  // All pages are as they were.
  void stop();
  bool is_on() const { return is_on_; }

 signals:
  void score_changed(int score);  // also the first one since start()
  void site_changed(const QString& site);
  void browser_missing();  // since start(); told once

 private:
  bool is_on_ = false;
};
