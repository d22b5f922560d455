#include "voice/fields/spoken_line.h"

#include "test_registry.h"

namespace {

// What was said, behind `text`; "~" before a separator that came by itself.
SpokenLine spoken(const QString& text, const QStringList& parts) {
  SpokenLine line;
  line.follow(text);
  for (const QString& part : parts)
    line.add(part.startsWith('~') ? SpokenPart{part.sliced(1), {}} : SpokenPart{part, {}, part});
  return line;
}

QString texts(const SpokenLine& line) {
  QStringList texts;
  for (const SpokenPart& part : line.parts()) {
    texts += part.text;
    if (line.text().sliced(part.start, part.gap.size() + part.text.size()) != part.gap + part.text)
      return "wrong place of " + part.text;
  }
  return texts.join('|');
}

}  // namespace

class SpokenLineTest : public QObject {
  Q_OBJECT
 private slots:
  void changes_only_what_was_spoken() {
    const struct {
      QString before;
      QStringList parts;
      int number;
      const char* change;  // into this, or none to take the part out
      QString text;
      QString left;
    } rows[] = {
        {"x =", {"self", "~.", "name"}, 0, "Self", "x = Self.name", "Self|.|name"},
        {"x =", {"self", "~.", "name"}, 1, "=", "x = self = name", "self|=|name"},
        {"x =", {"self", "~ ", "name"}, 1, "_", "x = self_name", "self|_|name"},
        {"", {"title", "=", "self"}, 1, ".", "title.self", "title|.|self"},
        {"x =", {"self", "~.", "name"}, 0, nullptr, "x = name", "name"},
        {"x =", {"self", "~.", "name"}, 2, nullptr, "x = self", "self"},
        {"x =", {"self", "~.", "name"}, 1, nullptr, "x = selfname", "self|name"},
        {"", {"title", "=", "self"}, 2, nullptr, "title =", "title|="},
        {"", {"title", "=", "self"}, 1, nullptr, "title self", "title|self"},
        {"", {"title", "=", "self", "~.", "name"}, 2, nullptr, "title = name", "title|=|name"},
        {"f(", {"a", "~,", "b", "~,", "c"}, 2, nullptr, "f(a, c", "a|,|c"},
        {"", QString("a ~_ b ~_ c ~_ d ~_ e").split(' '), 6, nullptr, "a_b_c_d", "b|_|c|_|d"},
    };
    for (const auto& [before, parts, number, change, text, left] : rows) {
      SpokenLine line = spoken(before, parts);
      change ? line.change(number, change) : line.remove(number);
      QCOMPARE(line.text(), text);
      QCOMPARE(texts(line), left);
    }
  }

  // The text had "self", ".", "name" and "self" spoken into it.
  void knows_where_its_words_stand_after_an_edit_by_hand() {
    const std::pair<const char*, const char*> rows[] = {
        {"x = self.name self", "self|.|name| |self"},
        {"xx = self.name self", "self|.|name| |self"},
        {"x = self.name", "self|.|name"},
        {"x = self.names self", "self|.| |self"},
        {"x = myself.name self", ".|name| |self"},
        {"x = self.name selfish", "self|.|name| "},
        {"x = self.name self.", "self|.|name| |self"},
        {"x = self", "self"},
        {"y = self.name self + 1", ""},
        {"", ""},
    };
    for (const auto& [text, left] : rows) {
      SpokenLine line = spoken("x =", {"self", "~.", "name", "~ ", "self"});
      line.follow(text);
      QCOMPARE(texts(line), left);
    }
    SpokenLine line = spoken("x =", {"self", "~.", "name"});
    QCOMPARE(line.follow("x = Self.name", 2), 1);
    QCOMPARE(line.follow("x = Self", 1), -1);
    line = spoken("x =", {"self", "~.", "name"});
    line.follow("x = self.name y self");
    line.remove(2);
    QCOMPARE(line.text(), "x = self y self");
  }
};

const AddTest<SpokenLineTest> add("spoken_line_test");
#include "spoken_line_test.moc"
