#pragma once

#include "browser/chrome_session.h"
#include "run/processes/scraper_support.h"
#include "shell/look/messenger.h"

class CanvasHost;
class PageHighlighter;
class WebHighlightDialog;

// The web browser, as far as this program has to do with it.
class BrowserArea : public QObject {
  Q_OBJECT
 public:
  BrowserArea(const BrowserPlaces& places, CanvasHost& host, Messenger& messenger);

  void open_chrome();
  void open_chromium();
  void show_web_highlight();
  // What a program of the user shows over everything; empty when the user leaves the program.
  void show_program_text(const QString& text);
  // When no program runs any more, its last text stays until there is another one, but never comes
  // back.
  void follow_program(const QString& running);
  ScraperSupport scraper_support();
  // For the end of the program. The browser stays open.
  void close();

 signals:
  void score_changed();  // of a page with marks

 private:
  using Start = void (ChromeSession::*)(const ChromeSession::Done&);
  void open_browser(Start start, const ChromeSession::Done& done);
  void open_for_user(Start start);
  void tell_opening();
  void ask_for_profile(const ChromeSession::ProfileAnswer& answer);
  void make_web_highlight();
  void show_score(const QString& score);

  const BrowserPlaces places_;
  CanvasHost& host_;
  Messenger& messenger_;
  ChromeSession session_;
  Messenger::ProgressNote opening_note_;

  PageHighlighter* highlighter_ = nullptr;
  WebHighlightDialog* web_highlight_dialog_ = nullptr;
  // The newest one is shown, and when that goes, the other one.
  QString program_text_;
  QString score_;
};
