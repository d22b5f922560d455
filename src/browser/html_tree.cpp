#include "browser/html_tree.h"

#include <libxml/HTMLparser.h>

#include "base/python_text.h"

namespace {

QString to_text(const xmlChar* text) {
  return QString::fromUtf8(reinterpret_cast<const char*>(text));
}

// Makes a page of what the parser tells. The parser's own tree would end at a certain depth.
class PageReader {
 public:
  void begin_element(const xmlChar* name, const xmlChar** attributes) {
    HtmlNode node{.name = to_text(name)};
    for (; attributes && *attributes; attributes += 2)
      node.attributes += {to_text(attributes[0]), to_text(attributes[1])};
    add(node);
    open_ = int(page_.size()) - 1;
  }

  // One whose start tag breaks off ends without a word, so this may be the end of several.
  void end_element(const QString& name) {
    for (bool is_found = false; open_ >= 0 && !is_found;) {
      HtmlNode& element = page_[size_t(open_)];
      element.end = int(page_.size());
      open_ = element.parent;
      is_found = element.name == name;
    }
  }

  // A long text comes in pieces.
  void add_text(const QString& text) {
    const bool goes_on =
        !page_.empty() && page_.back().kind == HtmlNode::Kind::Text && page_.back().parent == open_;
    if (!goes_on) add({.kind = HtmlNode::Kind::Text});
    page_.back().text += text;
  }

  void add_comment(const QString& text) { add({.kind = HtmlNode::Kind::Comment, .text = text}); }

  HtmlPage take_page() {
    end_element({});  // all that are open
    return std::move(page_);
  }

 private:
  void add(const HtmlNode& node) {
    page_.push_back(node);
    page_.back().parent = open_;
    page_.back().end = int(page_.size());
  }

  HtmlPage page_;
  int open_ = -1;  // the innermost element that has not ended
};

htmlSAXHandler handler_for_page_reader() {
  const auto add_text = [](void* reader, const xmlChar* text, int size) {
    static_cast<PageReader*>(reader)->add_text(
        QString::fromUtf8(reinterpret_cast<const char*>(text), size));
  };
  htmlSAXHandler handler{};
  handler.startElement = [](void* reader, const xmlChar* name, const xmlChar** attributes) {
    static_cast<PageReader*>(reader)->begin_element(name, attributes);
  };
  handler.endElement = [](void* reader, const xmlChar* name) {
    static_cast<PageReader*>(reader)->end_element(to_text(name));
  };
  handler.characters = add_text;
  handler.ignorableWhitespace = add_text;
  handler.cdataBlock = add_text;  // scripts and styles
  handler.comment = [](void* reader, const xmlChar* text) {
    static_cast<PageReader*>(reader)->add_comment(to_text(text));
  };
  return handler;
}

}  // namespace

QString HtmlNode::attribute(QStringView attribute_name) const {
  for (const HtmlAttribute& attribute : attributes)
    if (attribute.name == attribute_name) return attribute.value;
  return {};
}

QStringList HtmlNode::classes() const { return split_words(attribute(u"class")); }

HtmlPage parse_html(const QString& html) {
  PageReader reader;
  const std::unique_ptr<htmlParserCtxt, decltype(&htmlFreeParserCtxt)> parser(htmlNewParserCtxt(),
                                                                              &htmlFreeParserCtxt);
  *parser->sax = handler_for_page_reader();
  parser->userData = &reader;
  const QByteArray text = html.toUtf8().replace('\0', "");  // would be the end
  const int options = HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING |
                      HTML_PARSE_NONET | HTML_PARSE_NOIMPLIED | HTML_PARSE_IGNORE_ENC;
  htmlCtxtReadMemory(parser.get(), text.constData(), int(text.size()), nullptr, "UTF-8", options);
  return reader.take_page();
}
