#include "shell/canvases/picture_alias_pattern.h"

#include "test_registry.h"

class PictureAliasPatternTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_longest_name_of_a_picture() {
    const QStringList files = {"cat.png",   "category.jpeg", "a.b.GIF", "Logo.TIFF",
                               "notes.txt", "photo.old.bmp", "猫+.jpg", ".png"};
    const std::pair<const char*, QStringList> cases[] = {
        {"a category, a cat", {"category", "cat"}},
        {"a.b a-b photo.old photo", {"a.b", "photo.old"}},
        {"Logo logo notes 猫+ 猫", {"Logo", "猫+"}},
        {"cat.png", {"cat", ".png"}},
    };
    for (const auto& [text, expected] : cases) {
      QStringList found;
      for (const auto& match : picture_alias_pattern(picture_aliases(files)).globalMatch(text))
        found += match.captured();
      QCOMPARE(found, expected);
    }
    QVERIFY(!picture_alias_pattern(picture_aliases({"notes.txt"})).match("notes").hasMatch());
  }
};

const AddTest<PictureAliasPatternTest> add("picture_alias_pattern_test");
#include "picture_alias_pattern_test.moc"
