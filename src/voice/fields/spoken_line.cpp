#include "voice/fields/spoken_line.h"

#include "base/text_difference.h"
#include "voice/words/python_spacing.h"

qsizetype SpokenLine::follow(const QString& text, qsizetype watched) {
  const auto [start, old_end, new_end] = difference_of(text_, text);
  const QStringView typed = QStringView(text).sliced(start, new_end - start);
  qsizetype now = -1;
  QList<SpokenPart> left;
  for (qsizetype i = 0; i < parts_.size(); ++i) {
    SpokenPart part = parts_[i];
    // Letters that are typed at its edge change a word, too.
    if (part.start - continues_word(typed, part.gap + part.text) >= old_end)
      part.start += new_end - old_end;
    else if (part.end() + continues_word(part.text, typed) > start)
      continue;
    if (i == watched) now = left.size();
    left += part;
  }
  parts_ = left;
  text_ = text;
  return now;
}

void SpokenLine::add(const SpokenPart& part) {
  constexpr qsizetype most = 7;  // four words and what stands between them
  parts_ += part;
  write(parts_.last());
  while (parts_.size() > most) parts_.removeFirst();
}

void SpokenLine::change(qsizetype number, const QString& text) {
  replace(number, number, text, false);
}

void SpokenLine::pick(qsizetype number, const QString& text) {
  SpokenPart& part = parts_[number];
  part.others.removeAll(text);
  part.others.prepend(part.text);
  change(number, text);
}

void SpokenLine::remove(qsizetype number) {
  qsizetype first = number;
  qsizetype last = number;
  const bool joins = parts_[number].is_guess();
  if (!joins && is_joined(number + 1) && parts_[number + 1].is_guess())
    ++last;
  else if (!joins && is_joined(number) && parts_[number - 1].is_guess())
    --first;
  replace(first, last, {}, joins);
}

bool SpokenLine::is_joined(qsizetype number) const {
  return number > 0 && number < parts_.size() && parts_[number - 1].end() == parts_[number].start;
}

void SpokenLine::write(SpokenPart& part, bool joins) {
  part.start = text_.size();
  part.gap = !joins && needs_blank(text_, part.text) ? " " : "";
  text_ += part.gap + part.text;
}

// Without a text the parts go. The next one gets a new gap, or none when it `joins` those before.
void SpokenLine::replace(qsizetype first, qsizetype last, const QString& text, bool joins) {
  const bool has_next = is_joined(last + 1);
  const qsizetype old_end = parts_[has_next ? last + 1 : last].end();
  const QString rest = text_.sliced(old_end);
  text_.truncate(parts_[first].start);
  if (text.isEmpty()) {
    parts_.remove(first, last - first + 1);
  } else {
    parts_[first].text = text;
    write(parts_[first++]);
  }
  if (has_next) write(parts_[first++], joins);
  const QString fitted = fit_rest_of_line(text_, rest);
  const qsizetype growth = text_.size() + fitted.size() - old_end - rest.size();
  for (; first < parts_.size(); ++first) parts_[first].start += growth;
  text_ += fitted;
}
