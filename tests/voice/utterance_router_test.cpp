#include "voice/utterance_router.h"

#include "test_registry.h"
#include "voice/listener/command_words.h"
#include "voice/word_commands.h"

class UtteranceRouterTest : public QObject {
  Q_OBJECT
 private slots:
  void only_what_means_something_now_is_listened_for() {
    const struct {
      const char* kinds;
      Hearing now;
    } cases[] = {
        {"commands writing numbers words", {}},
        {"commands numbers english", {.line_takes_words = false}},
        {"letters", {.letter_mode_on = true}},
        {"commands numbers", {.stage = VoiceStage::Menu, .letter_mode_on = true}},
        {"commands numbers digit", {.menu_open = true}},
        {"commands numbers", {.menu_open = true, .is_context_menu = true}},
        {"numbers signs dialog", {.stage = VoiceStage::Punctuation}},
        {"commands digit", {.stage = VoiceStage::PastePlace}},
        {"commands numbers digit", {.stage = VoiceStage::Backward}},
        {"commands text", {.stage = VoiceStage::Chinese}},
        {"dialog", {.stage = VoiceStage::Menu, .asks = true}},
        {"dialog words", {.asks = true, .asks_name = true}},
        {"dialog letters", {.letter_mode_on = true, .asks = true, .asks_name = true}},
    };
    for (const auto& [kinds, now] : cases) QCOMPARE(kinds_to_hear(now), kinds);
  }

  void every_command_word_can_be_heard() {
    QStringList heard;
    for (const auto& words : {command_words(), writing_words(), dialog_words()})
      for (const CommandWord& word : words) heard += word.text;
    for (const QString& word : all_command_words())
      QVERIFY2(heard.contains(word), qPrintable(word));
  }

  void a_word_means_what_the_moment_makes_of_it() {
    using U = Utterance;
    const Hearing text;
    const Hearing letters{.letter_mode_on = true};
    const Hearing nothing_in_edit{.line_takes_words = false};
    const Hearing menu_stage{.stage = VoiceStage::Menu};
    const Hearing place{.stage = VoiceStage::PastePlace};
    const Hearing signs{.stage = VoiceStage::Punctuation};
    const Hearing chinese{.stage = VoiceStage::Chinese};
    const Hearing menu{.menu_open = true};
    const Hearing menu_and_chinese{.stage = VoiceStage::Chinese, .menu_open = true};
    const Hearing dialog{.line_takes_words = false, .asks = true};
    const struct {
      const char* heard;
      Hearing now;
      Utterance expected;
    } cases[] = {
        {"self", text, {U::Text, "self"}},
        {"none", text, {U::Text, "None"}},
        {"copy", text, {U::Text, "copy"}},
        {"copy", nothing_in_edit, {U::Command, "复制"}},
        {"删除", text, {U::Command, "删除"}},
        {"删除", letters, {U::Command, "删除"}},
        {"s", letters, {U::Letters, "s"}},
        {"back", letters, {U::Command, "退格"}},
        {"@*corr*ect3", letters, {U::Correction, "@*corr*ect3", 3}},
        {"@*corr*ect", letters, {U::Correction, "@*corr*ect", 1}},

        {"三", text, {U::WordPart, "三"}},
        {"第", text, {U::WordPart, "第"}},
        {"5", text, {U::Text, "5"}},
        {"5", nothing_in_edit, {U::Number, "5", 5}},
        {"5", place, {U::Number, "5", 5}},
        {"5", menu, {U::Number, "5", 5}},
        {"退", menu_and_chinese, {U::Command, "退"}},
        {"10", menu, {U::Nothing, "10"}},

        {"self", menu_stage, {U::Nothing, "self"}},
        {"self", menu, {U::Nothing, "self"}},
        {"删除", menu, {U::Nothing, "删除"}},
        {"退", menu, {U::Command, "退"}},
        {"点击", menu, {U::Command, "点击"}},

        {"charts", dialog, {U::Name, "charts"}},
        {"2", dialog, {U::Name, "2"}},
        {"确认", dialog, {U::Command, "确认"}},
        {"代码", dialog, {U::Command, "代码"}},
        {"删除", dialog, {U::Nothing, "删除"}},

        {"删除", {.stage = VoiceStage::Training}, {U::Reading, "删除"}},
        {"冒号", signs, {U::Sign, ":"}},
        {"标点 冒号", signs, {U::Sign, ":"}},
        {"大", signs, {U::WordPart, "大"}},
        {"括号", {.stage = VoiceStage::Punctuation, .word_parts = "大"}, {U::Sign, "{}"}},
        {"除", {.stage = VoiceStage::Punctuation, .word_parts = "三"}, {U::WordPart, "除"}},
        {"冒号", text, {U::Text, "冒号"}},

        {"三", chinese, {U::Text, "三"}},
        {"复制", chinese, {U::Text, "复制"}},
        {"请退出吧", chinese, {U::Command, "退出"}},

        {"@*e*nd", text, {U::EndOfBreath, "@*e*nd"}},
        {"@*corr*ect2", text, {U::Marker, "@*corr*ect2"}},
        {"@revert", text, {U::Marker, "@revert"}},
        {"ready@@**", text, {U::Marker, "ready@@**"}},
    };
    for (const auto& [heard, now, expected] : cases) QCOMPARE(understand(heard, now), expected);
  }
};

const AddTest<UtteranceRouterTest> add("utterance_router_test");
#include "utterance_router_test.moc"
