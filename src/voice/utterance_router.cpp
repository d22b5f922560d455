#include "voice/utterance_router.h"

#include "voice/word_commands.h"
#include "voice/words/spoken_numbers.h"
#include "voice/words/word_tables.h"

namespace {

constexpr char end_of_breath[] = "@*e*nd";
constexpr char correction[] = "@*corr*ect";

bool is_marker(const QString& heard) {
  return heard.isEmpty() || heard.startsWith("@*") || heard == "@revert" ||
         heard == recogniser_is_ready;
}

bool is_exit(const QString& word) { return word == "退" || word == "退出"; }

// "点击" opens a menu and closes it again.
bool leads_out_of_menu(const QString& word) {
  return is_exit(word) || word == "点击" || word == "添加";
}

bool is_answer(const QString& word) {
  static const QStringList answers{"确认", "完成", "代码", "取消"};
  return answers.contains(word) || is_exit(word);
}

bool takes_text(VoiceStage stage) {
  return stage != VoiceStage::Menu && stage != VoiceStage::Run && stage != VoiceStage::Paste &&
         stage != VoiceStage::PastePlace;
}

// The word of the command that is meant, or nothing.
QString command_in(const QString& heard, const Hearing& now) {
  if (now.stage == VoiceStage::Chinese) {  // free text, in which these words stand for themselves
    for (const char* word : {"退出", "删除", "询问"})
      if (heard.contains(word)) return word;
    return {};
  }
  if (is_command_word(heard)) return heard;
  if (now.letter_mode_on) return command_for_letters(heard);
  return now.line_takes_words ? QString() : english_command(heard);
}

// What may be the name of a sign, with the parts of it that came before.
QString sign_name(const QString& heard, const Hearing& now) {
  if (now.stage != VoiceStage::Punctuation) return {};
  QString name = now.word_parts + heard;
  name.remove(' ');
  return name.startsWith("标点") ? name.sliced(2) : name;
}

struct Rule {
  Utterance::Kind kind;
  bool (*applies)(const QString& heard, const Hearing& now);
};
using Heard = const QString&;
using Now = const Hearing&;

// The first that applies decides.
constexpr Rule rules[] = {
    {Utterance::EndOfBreath, [](Heard heard, Now) { return heard.startsWith(end_of_breath); }},
    {Utterance::Correction,
     [](Heard heard, Now now) { return now.letter_mode_on && heard.startsWith(correction); }},
    {Utterance::Marker, [](Heard heard, Now) { return is_marker(heard); }},
    {Utterance::Reading, [](Heard, Now now) { return now.stage == VoiceStage::Training; }},

    {Utterance::Command,
     [](Heard heard, Now now) { return now.menu_open && leads_out_of_menu(heard); }},
    {Utterance::Command, [](Heard heard, Now now) { return now.asks && is_answer(heard); }},
    {Utterance::Name, [](Heard heard, Now now) { return now.asks && !is_command_word(heard); }},
    {Utterance::Nothing, [](Heard, Now now) { return now.asks; }},

    {Utterance::Sign,
     [](Heard heard, Now now) { return !command_switch_to_punc(sign_name(heard, now)).isEmpty(); }},
    {Utterance::WordPart, [](Heard heard, Now now) { return begins_punc(sign_name(heard, now)); }},
    {Utterance::WordPart,
     [](Heard heard, Now now) {
       return now.stage != VoiceStage::Chinese && is_number_word(heard);
     }},
    {Utterance::Number,
     [](Heard heard, Now now) { return now.digit_chooses() && spoken_digit(heard); }},
    {Utterance::Nothing, [](Heard, Now now) { return now.menu_open; }},
    {Utterance::Command, [](Heard heard, Now now) { return !command_in(heard, now).isEmpty(); }},
    {Utterance::Nothing, [](Heard, Now now) { return !takes_text(now.stage); }},
    {Utterance::Letters,
     [](Heard, Now now) { return now.letter_mode_on && now.stage != VoiceStage::Chinese; }},
    {Utterance::Text, [](Heard, Now) { return true; }},
};

// Of characters or lines, which are few.
bool asks_how_many(VoiceStage stage) {
  constexpr VoiceStage stages[] = {VoiceStage::DeleteLeft, VoiceStage::DeleteRight,
                                   VoiceStage::Forward,    VoiceStage::Backward,
                                   VoiceStage::Up,         VoiceStage::Down};
  return std::ranges::count(stages, stage) > 0;
}

}  // namespace

bool Hearing::digit_chooses() const {
  return menu_open ||
         (stage == VoiceStage::Code ? !line_takes_words : stage != VoiceStage::Chinese);
}

Utterance understand(const QString& heard, const Hearing& now) {
  const auto rule =
      std::ranges::find_if(rules, [&](const Rule& each) { return each.applies(heard, now); });
  switch (rule->kind) {
    case Utterance::Command:
      return {rule->kind, now.asks || now.menu_open ? heard : command_in(heard, now)};
    case Utterance::Number:
      return {rule->kind, heard, spoken_digit(heard)};
    case Utterance::Correction:
      return {rule->kind, heard, std::max(1, heard.sliced(int(strlen(correction))).toInt())};
    case Utterance::Text:
      return {rule->kind, heard == "none" ? "None" : heard};
    case Utterance::Sign:
      return {rule->kind, command_switch_to_punc(sign_name(heard, now))};
    default:
      return {rule->kind, heard};
  }
}

QString kinds_to_hear(const Hearing& now) {
  if (now.stage == VoiceStage::Training) return "commands writing numbers digit";
  if (now.asks_name) return now.letter_mode_on ? "dialog letters" : "dialog words";
  if (now.asks) return "dialog";
  if (now.stage == VoiceStage::Chinese) return "commands text";
  // A digit alone is heard for many a number, so it counts only where it is enough.
  if (now.menu_open) return now.is_context_menu ? "commands numbers" : "commands numbers digit";
  if (now.stage == VoiceStage::Punctuation) return "numbers signs dialog";
  if (now.stage == VoiceStage::PastePlace) return "commands digit";
  if (asks_how_many(now.stage)) return "commands numbers digit";
  if (now.stage != VoiceStage::Code) return "commands numbers";
  if (now.letter_mode_on) return "letters";
  return now.line_takes_words ? "commands writing numbers words" : "commands numbers english";
}
