#include "shell/browser_area.h"

#include "browser/web_highlight_dialog.h"
#include "canvas/canvas_host.h"
#include "shell/messenger.h"

BrowserArea::BrowserArea(CanvasHost& host, Messenger& messenger)
    : host_(host), messenger_(messenger), session_({}, {}) {}
void BrowserArea::open_chrome() {}
void BrowserArea::open_chromium() {}
void BrowserArea::show_web_highlight() {}
void BrowserArea::show_program_text(const QString& text) { messenger_.set_top_text(text); }
ScraperSupport BrowserArea::scraper_support() { return {}; }
void BrowserArea::close() {}
