#include "browser/blocked_page.h"

PageVerdict detect_blocked_page(const QString& /*html*/, const std::optional<QString>& /*title*/) {
  return {};
}
