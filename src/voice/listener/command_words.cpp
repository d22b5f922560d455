#include "voice/listener/command_words.h"

namespace {

constexpr CommandWord commands[] = {
    {"输入", "shu ru"},     {"询问", "xun wen"},   {"继续", "ji xu"},       {"代码", "dai ma"},
    {"运行", "yun xing"},   {"退", "tui"},         {"进", "jin"},           {"放大", "fang da"},
    {"缩小", "suo xiao"},   {"完成", "wan cheng"}, {"固定", "gu ding"},     {"多选", "duo xuan"},
    {"取消", "qu xiao"},    {"后退", "hou tui"},   {"添加", "tian jia"},    {"点击", "dian ji"},
    {"编辑", "bian ji"},    {"复制", "fu zhi"},    {"粘贴", "zhan tie"},    {"删除", "shan chu"},
    {"剪切", "jian qie"},   {"语言", "yu yan"},    {"模式", "mo shi"},      {"撤销", "che xiao"},
    {"向前", "xiang qian"}, {"向后", "xiang hou"}, {"向上", "xiang shang"}, {"向下", "xiang xia"},
    {"退出", "tui chu"},    {"插入", "cha ru"},    {"菜单", "cai dan"},     {"标签", "biao qian"},
    {"组合", "zu he"},
};
constexpr CommandWord writing[] = {
    {"常用", "chang yong"}, {"备用", "bei yong"}, {"补全", "bu quan"},   {"标点", "biao dian"},
    {"中文", "zhong wen"},  {"空格", "kong ge"},  {"换行", "huan hang"}, {"退格", "tui ge"},
};
constexpr CommandWord dialog[] = {
    {"确认", "que ren"}, {"取消", "qu xiao"}, {"完成", "wan cheng"},
    {"代码", "dai ma"},  {"退", "tui"},       {"退出", "tui chu"},
};
constexpr CommandWord signs[] = {
    {"大于", "da yu"},           {"小于", "xiao yu"},        {"等于", "deng yu"},
    {"加等于", "jia deng yu"},   {"减等于", "jian deng yu"}, {"除等于", "chu deng yu"},
    {"乘等于", "cheng deng yu"}, {"不等", "bu deng"},        {"冒号", "mao hao"},
    {"逗号", "dou hao"},         {"引号", "yin hao"},        {"双引号", "shuang yin hao"},
    {"除号", "chu hao"},         {"乘号", "cheng hao"},      {"加号", "jia hao"},
    {"减号", "jian hao"},        {"括号", "kuo hao"},        {"中括号", "zhong kuo hao"},
    {"大括号", "da kuo hao"}};
constexpr CommandWord numbers[] = {
    {"零", "ling"}, {"一", "yi"}, {"二", "er"}, {"三", "san"}, {"四", "si"},  {"五", "wu"},
    {"六", "liu"},  {"七", "qi"}, {"八", "ba"}, {"九", "jiu"}, {"十", "shi"},
};
constexpr CommandWord openers[] = {{"第", "di"}, {"必", "bi"}};
constexpr const char* english[] = {"undo", "step",   "copy",    "paste", "delete",
                                   "and",  "cursor", "zoom in", "zoo"};
constexpr const char* digits[] = {"zero", "one", "two",   "three", "four",
                                  "five", "six", "seven", "eight", "nine"};
constexpr const char* spelling[] = {
    "alpha",  "bravo", "charlie", "delta",  "echo",     "foxtrot", "golf",   "hotel",  "india",
    "juliet", "kilo",  "lima",    "mike",   "november", "oscar",   "papa",   "quebec", "romeo",
    "sierra", "tango", "uniform", "victor", "whiskey",  "xray",    "yankee", "zulu"};

}  // namespace

std::span<const CommandWord> command_words() { return commands; }
std::span<const CommandWord> writing_words() { return writing; }
std::span<const CommandWord> dialog_words() { return dialog; }
std::span<const CommandWord> sign_words() { return signs; }
std::span<const CommandWord> number_words() { return numbers; }
std::span<const CommandWord> number_openers() { return openers; }
std::span<const char* const> english_commands() { return english; }
std::span<const char* const> english_digits() { return digits; }
std::span<const char* const> spelling_words() { return spelling; }

int number_of(std::string_view word) {
  for (int i = 0; i < std::ssize(numbers); ++i)
    if (word == numbers[i].text) return i;
  for (int i = 0; i < std::ssize(digits); ++i)
    if (word == digits[i]) return i;
  return -1;
}
