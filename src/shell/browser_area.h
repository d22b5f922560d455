#pragma once

#include "browser/chrome_session.h"
#include "browser/page_highlighter.h"
#include "run/scraper_support.h"

class CanvasHost;
class Messenger;
class WebHighlightDialog;

// The web browser, as far as this program has to do with it.
class BrowserArea : public QObject {
  Q_OBJECT
 public:
  BrowserArea(CanvasHost& host, Messenger& messenger);

  void open_chrome();
  void open_chromium();
  void show_web_highlight();
  // What a program of the user shows over everything; empty when it has ended.
  void show_program_text(const QString& text);
  ScraperSupport scraper_support();
  // For the end of the program.
  void close();

 private:
  CanvasHost& host_;
  Messenger& messenger_;
  ChromeSession session_;
  PageHighlighter highlighter_;
  WebHighlightDialog* web_highlight_dialog_ = nullptr;
};
