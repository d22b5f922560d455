#include "browser/page_html.h"

#include <QRegularExpression>
#include <QSet>
#include <algorithm>

#include "base/line_diff.h"
#include "base/python_text.h"

namespace {

bool is_left_out(const HtmlNode& node) {
  if (!node.is_element()) return is_blank(node.text) || node.kind == HtmlNode::Kind::Comment;
  static const QStringList hints{"stylesheet", "preload", "dns-prefetch", "preconnect"};
  const QStringList relations = split_words(node.attribute(u"rel"));
  const bool is_hint =
      std::ranges::any_of(relations, [](auto& relation) { return hints.contains(relation); });
  return QStringList{"script", "style", "noscript"}.contains(node.name) ||
         (node.name == "link" && is_hint && !node.attribute(u"href").isEmpty());
}

QString start_tag(const HtmlNode& element) {
  static const QStringList kept{"id",         "class",       "href",       "src",  "alt",
                                "title",      "name",        "value",      "type", "role",
                                "aria-label", "aria-hidden", "placeholder"};
  QString tag = '<' + element.name;
  for (const HtmlAttribute& attribute : element.attributes)
    if (kept.contains(attribute.name))
      tag += QString(" %1=\"%2\"").arg(attribute.name, attribute.value.toHtmlEscaped());
  return tag + '>';
}

bool has_end_tag(const HtmlNode& element) {
  static const QStringList names{"area",  "base", "br",   "col",    "embed", "hr", "img",
                                 "input", "link", "meta", "source", "track", "wbr"};
  return !names.contains(element.name);
}

class PagePrinter {
 public:
  explicit PagePrinter(const HtmlPage& page) : page_(page) {}

  void add_line(const QString& line) {
    constexpr size_t deepest = 200;  // or a deeply nested page would become gigabytes of blanks
    text_ += QString(qsizetype(std::min(open_.size(), deepest)), ' ') + line + '\n';
  }

  void add_node(int index) {
    const HtmlNode& node = page_[size_t(index)];
    const QString text = strip(node.text).toHtmlEscaped().replace("&quot;", "\"");
    add_line(node.is_element() ? start_tag(node) : text);
    if (node.is_element() && has_end_tag(node)) open_.push_back(index);
  }

  void end_elements_before(int index) {
    while (!open_.empty() && page_[size_t(open_.back())].end <= index) {
      const QString name = page_[size_t(open_.back())].name;
      open_.pop_back();
      add_line("</" + name + '>');
    }
  }

  const QString& text() const { return text_; }

 private:
  const HtmlPage& page_;
  QString text_;
  std::vector<int> open_;
};

// As CSS.escape() does in a browser.
QString css_name(const QString& name) {
  static const QRegularExpression plain("[-\\w\\x{80}-\\x{ffff}]");
  static const QRegularExpression by_number("[\\x{1}-\\x{1f}\\x{7f}]");
  QString escaped;
  for (qsizetype place = 0; place < name.size(); ++place) {
    const QChar character = name[place];
    const bool is_first_digit =
        character >= '0' && character <= '9' && (place == 0 || (place == 1 && name[0] == '-'));
    if (is_first_digit || by_number.match(character).hasMatch())
      escaped += '\\' + QString::number(character.unicode(), 16) + ' ';
    else if (plain.match(character).hasMatch() && name != "-")
      escaped += character;
    else
      escaped += QString('\\') + character;
  }
  return escaped;
}

// Which of its parent's elements with the same name it is, from 1; 0 for the only one.
int position_of_type(const HtmlPage& page, int element) {
  const int parent = page[size_t(element)].parent;
  const int end = parent < 0 ? int(page.size()) : page[size_t(parent)].end;
  int count = 0;
  int position = 0;
  for (int sibling = parent + 1; sibling < end; sibling = page[size_t(sibling)].end) {
    if (page[size_t(sibling)].name == page[size_t(element)].name) ++count;
    if (sibling == element) position = count;
  }
  return count > 1 ? position : 0;
}

QString selector_step(const HtmlPage& page, int element) {
  static const QRegularExpression generated("^_[a-zA-Z0-9_-]{5,}");
  QString step = css_name(page[size_t(element)].name);
  for (const QString& name : page[size_t(element)].classes())
    if (!name.contains(generated)) step += '.' + css_name(name);
  if (const int position = position_of_type(page, element); position > 0)
    step += QString(":nth-of-type(%1)").arg(position);
  return step;
}

}  // namespace

SimplifiedHtml simplify_html(const QString& html) {
  const HtmlPage page = parse_html(html);
  PagePrinter printer(page);
  for (int index = 0; index < int(page.size());) {
    const HtmlNode& node = page[size_t(index)];
    const bool is_drawing = node.name == "svg";
    printer.end_elements_before(index);
    if (is_drawing)
      printer.add_line("[SVG]");
    else if (!is_left_out(node))
      printer.add_node(index);
    index = is_drawing || is_left_out(node) ? node.end : index + 1;
  }
  printer.end_elements_before(int(page.size()));
  return {split_lines(printer.text()), printer.text()};
}

QStringList unified_text_diff(const QStringList& before, const QStringList& after) {
  QStringList added;
  for (const LineChange& change : LineMatcher(before, after).changes()) {
    if (change.tag == ChangeTag::Delete) continue;
    for (const QString& line : change.lines)
      if (!line.startsWith("++")) added += strip(line);  // looks like the head of a difference
  }
  return added;
}

QList<std::pair<QString, QString>> css_selector_of(const QString& html) {
  const HtmlPage page = parse_html(html);
  QList<std::pair<QString, QString>> selectors;
  QSet<QString> known;
  for (int index = 0; index < int(page.size());) {
    const HtmlNode& node = page[size_t(index)];
    const QString text = strip(node.text);
    if (node.parent >= 0 && character_count(text) >= 2 && !known.contains(text)) {
      const QString selector = selector_path_of(page, node.parent);
      if (!selector.isEmpty()) {
        known += text;
        selectors += {text, selector};
      }
    }
    index = node.name == "style" || node.name == "svg" ? node.end : index + 1;
  }
  return selectors;
}

QString selector_path_of(const HtmlPage& page, int element) {
  const auto name_of = [&page](int node) { return node < 0 ? QString() : page[size_t(node)].name; };
  QStringList steps;
  for (int parent; element >= 0 && name_of(element) != "body"; element = parent) {
    parent = page[size_t(element)].parent;
    const QString id = page[size_t(element)].attribute(u"id");
    if (!id.isEmpty()) {
      steps.prepend('#' + css_name(id));
      break;
    }
    steps.prepend(selector_step(page, element));
    // Browsers add one that the page leaves out.
    if (name_of(element) == "tr" && name_of(parent) == "table") steps.prepend("tbody");
  }
  return steps.join(" > ");
}
