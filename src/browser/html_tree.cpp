#include "browser/html_tree.h"

#include <gumbo.h>

#include <cstddef>
#include <memory_resource>

#include "base/python_text.h"

namespace {

const GumboVector* children_of(const GumboNode& node) {
  const bool is_element = node.type == GUMBO_NODE_ELEMENT || node.type == GUMBO_NODE_TEMPLATE;
  return is_element ? &node.v.element.children : nullptr;
}

QString element_name(const GumboElement& element) {
  if (element.tag != GUMBO_TAG_UNKNOWN)
    return QString::fromLatin1(gumbo_normalized_tagname(element.tag));
  GumboStringPiece name = element.original_tag;
  gumbo_tag_from_original_text(&name);
  return QString::fromUtf8(name.data, qsizetype(name.length)).toLower();
}

QList<HtmlAttribute> attributes_of(const GumboElement& element) {
  QList<HtmlAttribute> attributes;
  for (unsigned index = 0; index < element.attributes.length; ++index) {
    const auto* attribute = static_cast<const GumboAttribute*>(element.attributes.data[index]);
    attributes += {QString::fromUtf8(attribute->name), QString::fromUtf8(attribute->value)};
  }
  return attributes;
}

HtmlNode html_node(const GumboNode& source) {
  HtmlNode node;
  if (children_of(source)) {
    node.name = element_name(source.v.element);
    node.attributes = attributes_of(source.v.element);
    node.is_implied = source.parse_flags & GUMBO_INSERTION_IMPLIED;
  } else {
    const bool is_comment = source.type == GUMBO_NODE_COMMENT;
    node.kind = is_comment ? HtmlNode::Kind::Comment : HtmlNode::Kind::Text;
    node.text = QString::fromUtf8(source.v.text.text);
  }
  return node;
}

HtmlPage nodes_in_order(const GumboDocument& document) {
  struct OpenNode {
    const GumboVector* children;
    unsigned next_child;
    int index;
  };
  HtmlPage page;
  std::vector<OpenNode> open{{&document.children, 0, -1}};
  while (!open.empty()) {
    OpenNode& last = open.back();
    if (last.next_child == last.children->length) {
      if (last.index >= 0) page[size_t(last.index)].end = int(page.size());
      open.pop_back();
      continue;
    }
    const auto& child = *static_cast<const GumboNode*>(last.children->data[last.next_child++]);
    const int index = int(page.size());
    page.push_back(html_node(child));
    page.back().parent = last.index;
    page.back().end = index + 1;
    if (const GumboVector* children = children_of(child)) open.push_back({children, 0, index});
  }
  return page;
}

}  // namespace

QString HtmlNode::attribute(QStringView attribute_name) const {
  for (const HtmlAttribute& attribute : attributes)
    if (attribute.name == attribute_name) return attribute.value;
  return {};
}

QStringList HtmlNode::classes() const { return split_words(attribute(u"class")); }

HtmlPage parse_html(const QString& html) {
  // gumbo frees its tree by recursion, which ends the program for a deeply nested page. So all its
  // memory goes at once.
  std::pmr::monotonic_buffer_resource memory;
  GumboOptions options = kGumboDefaultOptions;
  options.userdata = &memory;
  options.allocator = [](void* resource, size_t size) {
    return static_cast<std::pmr::memory_resource*>(resource)->allocate(size,
                                                                       alignof(std::max_align_t));
  };
  options.deallocator = [](void*, void*) {};
  options.max_errors = 0;  // each would note all open elements
  const QByteArray text = html.toUtf8();
  const GumboOutput* output =
      gumbo_parse_with_options(&options, text.constData(), size_t(text.size()));
  return nodes_in_order(output->document->v.document);
}
