#pragma once

#include <QSet>
#include <QTimer>
#include <optional>

#include "browser/cdp_client.h"
#include "browser/highlight_words.h"

// Marks the user's words in the page that was opened last, twice a second, and adds up the page's
// score. The page stays the user's: nothing that he types, selects or sends is changed.
class PageHighlighter : public QObject {
  Q_OBJECT
 public:
  explicit PageHighlighter(int port, QObject* parent = nullptr);
  ~PageHighlighter() override;

  // From now on with these words. It also waits for a browser that is opened later.
  void start(const HighlightWords& words);
  // Takes the marks from all pages.
  void stop();

 signals:
  void score_changed(int score);  // also the first one since start()
  void browser_closed();          // and with it the page that had the score
  void site_changed(const QString& site);
  void browser_missing();  // since start(); told once

 private:
  void look_for_browser();
  void make_pass();
  void mark_page(const CdpClient::Tab& tab);
  void unmark_pages();
  void tell_site(const QString& url);
  void tell_score(int score);
  void print_once(const QString& state, const QString& message);

  const int port_;
  CdpClient browser_;
  QTimer next_pass_;
  HighlightWords words_;
  int run_number_ = 0;  // what was asked with earlier words is no longer of interest
  QSet<QString> marked_tabs_;
  QSet<QString> waiting_tabs_;  // the page has not answered yet, perhaps because of an alert
  bool tells_of_missing_browser_ = false;
  std::optional<int> told_score_;
  QString told_site_;
  QString printed_state_;
};
