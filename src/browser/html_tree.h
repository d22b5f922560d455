#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <vector>

struct HtmlAttribute {
  QString name;
  QString value;
};

struct HtmlNode {
  enum class Kind { Element, Text, Comment };

  Kind kind = Kind::Element;
  QString name = {};  // of an element, in lower case
  QString text = {};  // of a text or comment
  QList<HtmlAttribute> attributes = {};
  int parent = -1;
  int end = 0;  // the first node that no longer is in this one

  bool is_element() const { return kind == Kind::Element; }
  // Empty when there is no such attribute.
  QString attribute(QStringView attribute_name) const;
  QStringList classes() const;
};

// All nodes of a page, each before those in it: the nodes below `page[i]` are those from i + 1 to
// page[i].end. So nobody has to follow a nested page by recursion.
using HtmlPage = std::vector<HtmlNode>;

// Reads a page, however broken. Can be called on any thread.
HtmlPage parse_html(const QString& html);
