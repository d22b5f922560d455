#include "shell/ai/ai_area_history.h"

namespace {

constexpr int most_texts = 20;

QStringList written_lines(const QString& text) {
  QStringList lines = text.split('\n');
  lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
  return lines;
}

}  // namespace

bool AiAreaHistory::is_same(const QString& text, const QString& other) {
  return written_lines(text) == written_lines(other);
}

void AiAreaHistory::save(const QString& text) {
  if (written_lines(text).isEmpty() || place_of(text) < texts_.size()) return;
  texts_ += text;
  if (texts_.size() > most_texts) texts_.removeFirst();
}

bool AiAreaHistory::has_older_than(const QString& text) const { return place_of(text) > 0; }

bool AiAreaHistory::has_newer_than(const QString& text) const {
  return place_of(text) + 1 < texts_.size();
}

QString AiAreaHistory::beside(const QString& text, int way) const {
  const QStringList ring = place_of(text) < texts_.size() ? texts_ : texts_ + QStringList(text);
  return ring[(place_of(text) + way + ring.size()) % ring.size()];
}

qsizetype AiAreaHistory::place_of(const QString& text) const {
  return std::ranges::find(texts_, written_lines(text), written_lines) - texts_.begin();
}
