#pragma once

#include <QStringList>
#include <utility>

#include "browser/html_tree.h"

struct SimplifiedHtml {
  QStringList lines;
  QString text;
};

// What matters for finding elements: a page without scripts, styles, drawings and most attributes,
// with each tag and text on a line of its own.
SimplifiedHtml simplify_html(const QString& html);

// The lines that are new in the second list, without the white space around them.
QStringList unified_text_diff(const QStringList& before, const QStringList& after);

// Each text of a page with a selector of its element, in the order of the page.
QList<std::pair<QString, QString>> css_selector_of(const QString& html);
// Leads from the nearest id or from <body> to the element; empty for <body> itself.
QString selector_path_of(const HtmlPage& page, int element);
