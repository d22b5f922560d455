#include "voice/words/spoken_numbers.h"

#include "test_registry.h"

class SpokenNumbersTest : public QObject {
  Q_OBJECT
 private slots:
  void words_said_in_one_breath_make_a_number() {
    using S = SpokenNumber;
    const struct {
      const char* words;
      SpokenNumber expected;
    } cases[] = {
        {"三 八", {S::Number, 38}},
        {"零 五", {S::Number, 5}},
        {"三 十", {S::Number, 30}},
        {"十 五", {S::Number, 15}},
        {"三 十 五", {S::Number, 35}},
        {"一 二 三", {S::Number, 123}},
        {"谁 五", {S::Number, 45}},
        {"五 谁", {S::Number, 51}},
        {"二 除", {S::Number, 25}},
        {"事儿", {S::Number, 42}},
        {"第 零", {S::First, 0}},
        {"第 一", {S::First, 1}},
        {"必 五", {S::Pick, 5}},
        {"三 必 五", {S::Pick, 5}},
        {"必 零", {}},
        {"五", {}},
        {"十 十", {}},
        {"第", {}},
        {"一 第", {}},
        {"一 二 三 四", {}},
        {"", {}},
    };
    for (const auto& [words, expected] : cases)
      QCOMPARE(read_spoken_number(QString(words).split(' ')), expected);
  }

  void only_the_digits_from_1_to_9_are_said_alone() {
    const std::pair<const char*, int> cases[] = {{"5", 5},  {" 7 ", 7}, {"0", 0},
                                                 {"10", 0}, {"x", 0},   {"", 0}};
    for (const auto& [text, digit] : cases) QCOMPARE(spoken_digit(text), digit);
  }
};

const AddTest<SpokenNumbersTest> add("spoken_numbers_test");
#include "spoken_numbers_test.moc"
