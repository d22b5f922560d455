#include "browser/blocked_page.h"

#include <algorithm>
#include <span>

#include "base/printing.h"
#include "base/python_text.h"
#include "base/python_value.h"
#include "browser/html_tree.h"

namespace {

const QStringList& title_keywords() {
  static const QStringList keywords{"access denied", "forbidden", "安全验证", "验证码",
                                    "robot check"};
  return keywords;
}

const QStringList& block_keywords() {
  static const QStringList keywords{"访问已被阻止",
                                    "access has been blocked",
                                    "403 forbidden",
                                    "请完成安全验证",
                                    "拖动滑块",
                                    "are you a robot",
                                    "点击验证",
                                    "快速验证",
                                    "checking your browser",
                                    "访问行为异常",
                                    "访问速度过快",
                                    "429 Too Many Requests",
                                    "503 Service Unavailable",
                                    "302 Redirect",
                                    "307 Redirect",
                                    "Please complete the security check",
                                    "Verify your identity",
                                    "Unusual traffic detected",
                                    "We've detected unusual activity",
                                    "IP has been blocked",
                                    "Your IP address is temporarily blocked",
                                    "请求频率过高",
                                    "用户行为异常",
                                    "请稍后再试",
                                    "No Referer",
                                    "Session expired",
                                    "Honeypot triggered",
                                    "X-Rate-Limit",
                                    "Retry-After",
                                    "Browser check failed",
                                    "Rate Limit",
                                    "captcha prompt"};
  return keywords;
}

qsizetype longest_keyword() {
  static const qsizetype size = std::ranges::max(block_keywords(), {}, &QString::size).size();
  return size;
}

// What a page shows, kept once: the text of an element is a part of it. So nested elements cost
// nothing, though each counts with all that is in it.
class ShownText {
 public:
  explicit ShownText(const HtmlPage& page);

  // Without the white space around it.
  QStringView text_of(int element) const;
  // In lower case, with one blank between its pieces.
  QStringView words_of(int element) const;

 private:
  struct Piece {  // a text that is not blank, without the white space around it
    qsizetype text_start;
    qsizetype text_end;
    qsizetype words_start;
    qsizetype words_end;
  };
  void add_piece(const QString& text);
  std::span<const Piece> pieces_of(int element) const;

  const HtmlPage& page_;
  QString text_;
  QString words_;
  std::vector<Piece> pieces_;
  std::vector<size_t> pieces_before_;  // for each node and for the end of the page
};

ShownText::ShownText(const HtmlPage& page) : page_(page) {
  int hidden_end = 0;
  for (int index = 0; const HtmlNode& node : page) {
    pieces_before_.push_back(pieces_.size());
    if (node.name == "script" || node.name == "style" || node.name == "template")
      hidden_end = std::max(hidden_end, node.end);
    if (node.kind == HtmlNode::Kind::Text && index >= hidden_end) add_piece(node.text);
    ++index;
  }
  pieces_before_.push_back(pieces_.size());
}

void ShownText::add_piece(const QString& text) {
  const QString stripped = strip(text);
  if (!stripped.isEmpty()) {
    if (!words_.isEmpty()) words_ += ' ';
    const qsizetype text_start = text_.size() + text.size() - strip_left(text).size();
    const qsizetype words_start = words_.size();
    words_ += stripped.toLower();
    pieces_.push_back({text_start, text_start + stripped.size(), words_start, words_.size()});
  }
  text_ += text;
}

std::span<const ShownText::Piece> ShownText::pieces_of(int element) const {
  const size_t first = pieces_before_[size_t(element)];
  const size_t end = pieces_before_[size_t(page_[size_t(element)].end)];
  return std::span(pieces_).subspan(first, end - first);
}

QStringView ShownText::text_of(int element) const {
  const std::span<const Piece> pieces = pieces_of(element);
  if (pieces.empty()) return {};
  const qsizetype start = pieces.front().text_start;
  return QStringView(text_).sliced(start, pieces.back().text_end - start);
}

QStringView ShownText::words_of(int element) const {
  const std::span<const Piece> pieces = pieces_of(element);
  if (pieces.empty()) return {};
  const qsizetype start = pieces.front().words_start;
  return QStringView(words_).sliced(start, pieces.back().words_end - start);
}

QList<int> elements_named(const HtmlPage& page, const QStringList& names) {
  QList<int> elements;
  for (int index = 0; const HtmlNode& node : page) {
    if (node.is_element() && names.contains(node.name)) elements += index;
    ++index;
  }
  return elements;
}

bool is_captcha(const HtmlNode& node) {
  static const QStringList names{"geetest_holder", "geetest_slider", "g-recaptcha"};
  static const QStringList parts{"slide-captcha", "verify-slider", "click-captcha",
                                 "point-captcha"};
  const QString classes = node.attribute(u"class");
  return std::ranges::any_of(node.classes(), [](auto& name) { return names.contains(name); }) ||
         std::ranges::any_of(parts, [&](auto& part) { return classes.contains(part); }) ||
         (node.name == "iframe" && node.attribute(u"src").contains("recaptcha"));
}

std::optional<QString> first_keyword_in(QStringView text, const QStringList& keywords) {
  for (const QString& keyword : keywords)
    if (text.contains(keyword.toLower())) return keyword;
  return std::nullopt;
}

// The words of all elements in a row, where a keyword can also begin in one and end in the next.
// What stands in the middle of an element inside another one has been there before and is left out.
QString words_in_a_row(const HtmlPage& page, const ShownText& shown, const QList<int>& elements) {
  QStringList words;
  int outer_end = 0;
  for (const int element : elements) {
    const QStringView all = shown.words_of(element);
    const qsizetype size = longest_keyword();
    const bool is_long = element < outer_end && all.size() > 2 * size;
    words += is_long ? QString("%1\n%2").arg(all.first(size), all.last(size)) : all.toString();
    outer_end = std::max(outer_end, page[size_t(element)].end);
  }
  return words.join(' ');
}

PageVerdict blocked(const QString& type, const QString& detail, const QString& reason) {
  emit_message(
      PythonValue::dictionary({{"status", "blocked"}, {"type", type}, {"detail", detail}}));
  return {true, reason};
}

PageVerdict suspicious(const QString& keyword) {
  const QString reason =
      QString("Content contains a suspicious (imprecise) keyword: \"%1\"").arg(keyword);
  emit_message(PythonValue::dictionary(
      {{"status", "suspicious"}, {"type", "imprecise_keyword_match"}, {"reason", reason}}));
  return {false, keyword};
}

}  // namespace

PageVerdict detect_blocked_page(const QString& html, const std::optional<QString>& title) {
  const QString empty = "Page content is empty";
  if (html.isEmpty()) return blocked("error", empty, empty);
  const HtmlPage page = parse_html(html);
  const ShownText shown(page);

  const QList<int> titles = elements_named(page, {"title"});
  const QString own_title = titles.isEmpty() ? QString() : shown.text_of(titles[0]).toString();
  const QString lowered_title = title.value_or(own_title).toLower();
  if (const std::optional<QString> keyword = first_keyword_in(lowered_title, title_keywords()))
    return blocked("title_match", "Page title contains keyword: " + *keyword, *keyword);

  const QString captcha = "Detected third-party or generic captcha element";
  if (std::ranges::any_of(page, is_captcha)) return blocked("captcha_element", captcha, captcha);

  const QList<int> elements = elements_named(
      page, {"h1", "h2", "h3", "h4", "label", "button", "a", "strong", "span", "div"});
  for (const int element : elements) {
    const QStringView text = shown.text_of(element);
    if (text.size() <= longest_keyword() && block_keywords().contains(text, Qt::CaseInsensitive))
      return blocked("content_exact_match",
                     QString("Tag <%1> text exactly matches keyword: %2")
                         .arg(page[size_t(element)].name, text),
                     text.toString());
  }

  const QStringList keywords = QStringList{"captcha", "安全验证", "robot"} + block_keywords();
  const std::optional<QString> keyword =
      first_keyword_in(words_in_a_row(page, shown, elements), keywords);
  return keyword ? suspicious(*keyword) : PageVerdict();
}
