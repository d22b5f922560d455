#include "browser/page_highlighter.h"

#include <QUrl>
#include <algorithm>
#include <limits>

#include "base/files.h"
#include "base/printing.h"

// Outside the anonymous namespace, where the toolkit's macro would not link.
static const QString& page_highlight_script() {
  Q_INIT_RESOURCE(page_highlight);
  static const QString script = QString::fromUtf8(*read_file(":/page_highlight.js"));
  return script;
}

namespace {

using namespace std::chrono_literals;

constexpr auto time_between_passes = 500ms;
constexpr auto time_between_searches = 1s;

Json script_argument(const HighlightWords& words) {
  JsonArray keywords;
  for (const auto& [word, score] : words.keywords) keywords.append(Json(JsonArray{word, score}));
  return JsonObject{{"keywords", keywords},
                    {"banned", json_array(words.banned_keywords)},
                    {"confidential", json_array(words.confidential_keywords)}};
}

// Each keyword that is found counts once.
int page_score(const HighlightWords& words, const Json& found) {
  if (found["hasBanned"].to_bool()) return 0;
  qint64 sum = 0;
  for (const auto& [word, score] : words.keywords)
    if (found["matchCounts"][word].to_integer() > 0) sum += score;
  using Limits = std::numeric_limits<int>;
  return int(std::clamp<qint64>(sum, Limits::min(), Limits::max()));
}

// Logins and tokens are nobody's business. Behind some schemes stands another address or the page.
QString harmless_address(const QString& url) {
  const QUrl address(url);
  if (address.host().isEmpty() && !address.isLocalFile()) return address.scheme() + ':';
  return address.toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

}  // namespace

PageHighlighter::PageHighlighter(int port, QObject* parent)
    : QObject(parent), port_(port), browser_(port) {
  next_pass_.setSingleShot(true);
  next_pass_.callOnTimeout(this, &PageHighlighter::make_pass);
  connect(&browser_, &CdpClient::disconnected, this, [this] {
    marked_tabs_.clear();
    waiting_tabs_.clear();
    told_score_.reset();
    emit browser_closed();
  });
}

PageHighlighter::~PageHighlighter() {
  stop();
  browser_.flush();
}

void PageHighlighter::start(const HighlightWords& words) {
  words_ = words;
  ++run_number_;
  told_score_.reset();
  told_site_.clear();
  tells_of_missing_browser_ = true;
  make_pass();
}

void PageHighlighter::stop() {
  ++run_number_;
  printed_state_.clear();
  next_pass_.stop();
  unmark_pages();
}

void PageHighlighter::look_for_browser() {
  next_pass_.stop();
  const QString address = "http://127.0.0.1:" + QString::number(port_);
  if (printed_state_ != "missing")
    print_once("searching", "正在连接到 " + address + " 上的浏览器...");
  browser_.connect_to_browser([this, address, run = run_number_](CdpClient::Found found) {
    if (run != run_number_) return;
    if (found == CdpClient::Found::Browser) return make_pass();
    next_pass_.start(time_between_searches);
    const bool is_nobody = found == CdpClient::Found::Nobody;
    print_once(
        "missing",
        "发生错误: " + address + (is_nobody ? " 没有响应" : " 上的程序不是浏览器") +
            "\n请确保你已经使用 '--remote-debugging-port=9222' 参数启动了一个Chromium浏览器，"
            "\n并且没有其他程序正在占用该端口，例如："
            "\nchrome.exe --remote-debugging-port=9222 --user-data-dir=C:\\temp\\chrome-dev");
    if (std::exchange(tells_of_missing_browser_, false)) emit browser_missing();
  });
}

void PageHighlighter::make_pass() {
  if (!browser_.is_connected()) return look_for_browser();
  tells_of_missing_browser_ = false;
  next_pass_.start(time_between_passes);  // again when the page answers, which may take long
  const QList<CdpClient::Tab> tabs = browser_.tabs();
  if (tabs.isEmpty())
    return print_once("no page", "错误：未找到任何打开的页面。请在浏览器中至少打开一个标签页。");
  if (!waiting_tabs_.contains(tabs.last().id)) mark_page(tabs.last());
  tell_site(tabs.last().url);
}

void PageHighlighter::mark_page(const CdpClient::Tab& tab) {
  marked_tabs_.insert(tab.id);
  waiting_tabs_.insert(tab.id);
  const auto read = [this, tab, run = run_number_](const Result<Json>& found) {
    waiting_tabs_.remove(tab.id);
    if (run != run_number_) return;
    next_pass_.start(time_between_passes);
    const QList<CdpClient::Tab> tabs = browser_.tabs();
    if (!found || tabs.isEmpty() || tabs.last().id != tab.id) return;  // the user has gone on
    const QString address = harmless_address(tab.url);
    print_once(tab.id + address, QString("成功连接！将在页面 '%1' (%2) 上执行操作。")
                                     .arg((*found)["title"].to_string(), address));
    tell_score(page_score(words_, *found));
  };
  browser_.call_function(tab.id, page_highlight_script(), script_argument(words_), read);
}

// Also where an earlier call has no answer yet: a page does what it is asked in that order.
void PageHighlighter::unmark_pages() {
  for (const QString& tab_id : std::exchange(marked_tabs_, {}))
    browser_.call_function(tab_id, page_highlight_script(), script_argument({}),
                           [](const Result<Json>&) {});
}

void PageHighlighter::tell_site(const QString& url) {
  const QString site = QUrl(url).adjusted(QUrl::RemoveUserInfo).authority(QUrl::FullyEncoded);
  if (std::exchange(told_site_, site) != site) emit site_changed(site);
}

void PageHighlighter::tell_score(int score) {
  if (std::exchange(told_score_, score) != score) emit score_changed(score);
}

void PageHighlighter::print_once(const QString& state, const QString& message) {
  if (std::exchange(printed_state_, state) != state) emit_message(message);
}
