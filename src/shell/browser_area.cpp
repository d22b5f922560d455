#include "shell/browser_area.h"

#include <QDir>

#include "browser/blocked_page.h"
#include "browser/page_highlighter.h"
#include "browser/web_highlight_dialog.h"
#include "canvas/canvas_host.h"

namespace {

constexpr int long_toast = 8000;

}  // namespace

BrowserArea::BrowserArea(const BrowserPlaces& places, CanvasHost& host, Messenger& messenger)
    : places_(places),
      host_(host),
      messenger_(messenger),
      session_(places, [this](const auto& answer) { ask_for_profile(answer); }) {}

void BrowserArea::open_chrome() { open_for_user(&ChromeSession::start_system_chrome_session); }
void BrowserArea::open_chromium() { open_for_user(&ChromeSession::start_chrome_session); }

void BrowserArea::open_for_user(Start start) {
  open_browser(start, [this](const Result<>& opened) {
    if (opened || opened.error().english.isEmpty()) return;  // the user has given up
    messenger_.show_message(opened.error(), long_toast);
  });
}

void BrowserArea::open_browser(Start start, const ChromeSession::Done& done) {
  if (!opening_note_) tell_opening();
  (session_.*start)([this, done](const Result<>& opened) {
    opening_note_.reset();
    done(opened);
  });
}

void BrowserArea::tell_opening() {
  opening_note_ = messenger_.show_progress(ui_text("Opening the browser...", "正在打开浏览器..."));
}

void BrowserArea::ask_for_profile(const ChromeSession::ProfileAnswer& answer) {
  opening_note_.reset();
  const Messenger::Question question{
      .text =
          ui_text("This browser has a profile of its own. Copy your Chrome profile into it, "
                  "with its logins?\n\nThe copy stands in %1. Programs on this computer can use "
                  "its logins. On some desktops only Chrome can read them, not Chromium.",
                  "此浏览器使用独立的用户资料。是否把您的 Chrome 用户资料（包括登录信息）复制过来？"
                  "\n\n副本保存在 %1，本机上的程序可以使用其中的登录信息。"
                  "在某些桌面环境中，只有 Chrome 能读取这些信息，Chromium 不能。")
              .arg(QDir::toNativeSeparators(places_.scraper_folder)),
      .accept_word = ui_text("Copy", "复制"),
      .cancel_word = ui_text("Empty Profile", "空白资料"),
      .cancel_is_default = true};
  messenger_.message_box(question, [this, answer](std::optional<bool> copies, const QString&) {
    if (copies) tell_opening();
    answer(copies);
  });
}

void BrowserArea::show_web_highlight() {
  if (!web_highlight_dialog_) make_web_highlight();
  web_highlight_dialog_->show();
  web_highlight_dialog_->raise();
  web_highlight_dialog_->activateWindow();
}

void BrowserArea::make_web_highlight() {
  highlighter_ = new PageHighlighter(places_.port, this);
  connect(highlighter_, &PageHighlighter::score_changed, this,
          [this](int score) { show_score(QString::number(score)); });
  connect(highlighter_, &PageHighlighter::score_changed, this, &BrowserArea::score_changed);
  connect(highlighter_, &PageHighlighter::browser_closed, this, [this] { show_score({}); });
  connect(highlighter_, &PageHighlighter::browser_missing, this, [this] {
    messenger_.show_message(
        ui_text("No browser is open yet. Click “Open Chromium”: its pages will be marked.",
                "浏览器尚未打开。点击“打开chromium浏览器”后，其中的网页将被标记。"),
        long_toast);
  });
  web_highlight_dialog_ = new WebHighlightDialog(
      host_.state.language,
      QDir::homePath() + "/Library/Application Support/dromble_highlight_configs",
      [this] { return messenger_.top_text_place(); }, host_.window());
  connect(web_highlight_dialog_, &WebHighlightDialog::highlight_wanted, highlighter_,
          &PageHighlighter::start);
  connect(web_highlight_dialog_, &WebHighlightDialog::highlight_unwanted, highlighter_, [this] {
    highlighter_->stop();
    score_.clear();
    messenger_.set_top_text(program_text_);  // none of a program that has ended
  });
  connect(web_highlight_dialog_, &WebHighlightDialog::noted, highlighter_,
          [this](const UiText& note) { messenger_.show_message(note, long_toast); });
  connect(web_highlight_dialog_, &WebHighlightDialog::score_moved, &messenger_,
          &Messenger::move_top_text);
}

void BrowserArea::show_score(const QString& score) {
  if (score.isEmpty() && score_.isEmpty()) return;  // what a program has left stays
  score_ = score;
  messenger_.set_top_text(score.isEmpty() ? program_text_ : score);
}

void BrowserArea::show_program_text(const QString& text) {
  program_text_ = text;
  messenger_.set_top_text(text.isEmpty() ? score_ : text);
}

void BrowserArea::follow_program(const QString& running) {
  if (running.isEmpty()) program_text_.clear();
}

ScraperSupport BrowserArea::scraper_support() {
  return {.scraper_folder = places_.scraper_folder,
          .open_browser =
              [this](const ChromeSession::Done& done) {
                const bool was_in_front = host_.window()->isActiveWindow();
                open_browser(&ChromeSession::start_behind, [=, this](const Result<>& opened) {
                  if (was_in_front) {  // a browser that has just started covers it
                    host_.window()->raise();
                    host_.window()->activateWindow();
                  }
                  done(opened);
                });
              },
          .blocked_reason = [](const QString& html,
                               const std::optional<QString>& title) -> std::optional<QString> {
            const PageVerdict verdict = detect_blocked_page(html, title);
            return verdict.is_blocked ? std::optional(verdict.reason) : std::nullopt;
          }};
}

void BrowserArea::close() {
  delete std::exchange(highlighter_, nullptr);  // and with it the marks in the pages
  program_text_.clear();
  score_.clear();
  messenger_.set_top_text({});
}
