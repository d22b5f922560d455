#pragma once

#include <QString>
#include <optional>

struct PageVerdict {
  bool is_blocked = false;
  QString reason;  // also for a healthy page that looked suspicious

  bool operator==(const PageVerdict&) const = default;
};

// Whether a site has answered with a page that keeps programs out, such as a captcha. Without a
// title, that of the page counts. Can be called on any thread; a large page takes a while.
PageVerdict detect_blocked_page(const QString& html, const std::optional<QString>& title);
