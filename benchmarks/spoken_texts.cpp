#include "spoken_texts.h"

// The name parts that are most frequent in a few files of Python's library.
const char code_words[] =
    "self if none action def os return in error not is option args for string else name get group "
    "path arg raise strings help and try value actions default stdout except kwargs stderr format "
    "dest type append dir class elif argument nargs text sys dst src timeout close import add join "
    "list true false width len namespace parser handle month init locale year metavar result start "
    "required symlinks msg st usage indent or items prefix fd encoding formatter pwrite errwrite "
    "as "
    "follow parts stdin err input returncode cread index copy pass key mode lines pattern winapi "
    "isinstance file process pipe filename info errors errno wait data write day line prog groups "
    "fds pid stat base formats hasattr chars std output int map const archive choices options "
    "executable fn from suppress max container check dialect theyear optional attribute func part "
    "positionals cmd cwrite unpack range str super flags pread errread firstweekday end header "
    "onerror message devnull exc current extend open getattr count register to time use endtime "
    "function calendar optionals values conflict read extra gid logger re dict root description "
    "names explicit startupinfo ignore fieldnames opt inserts mutually exclusive title char with "
    "user fdst entry length section break exit match child ";

namespace {

constexpr SpokenCommand commands[] = {
    {"常用", "chang2 yong4"},
    {"输入", "shu1 ru4"},
    {"备用", "bei4 yong4"},
    {"补全", "bu3 quan2"},
    {"询问", "xun2 wen4"},
    {"继续", "ji4 xu4"},
    {"标点", "biao1 dian3"},
    {"代码", "dai4 ma3"},
    {"运行", "yun4 xing2"},
    {"退", "tui4"},
    {"进", "jin4"},
    {"放大", "fang4 da4"},
    {"缩小", "suo1 xiao3"},
    {"完成", "wan2 cheng2"},
    {"固定", "gu4 ding4"},
    {"多选", "duo1 xuan3"},
    {"取消", "qu3 xiao1"},
    {"后退", "hou4 tui4"},
    {"添加", "tian1 jia1"},
    {"点击", "dian3 ji1"},
    {"编辑", "bian1 ji2"},
    {"复制", "fu4 zhi4"},
    {"粘贴", "zhan1 tie1"},
    {"删除", "shan1 chu2"},
    {"剪切", "jian3 qie1"},
    {"语言", "yu3 yan2"},
    {"模式", "mo2 shi4"},
    {"撤销", "che4 xiao1"},
    {"向前", "xiang4 qian2"},
    {"向后", "xiang4 hou4"},
    {"向上", "xiang4 shang4"},
    {"向下", "xiang4 xia4"},
    {"中文", "zhong1 wen2"},
    {"退出", "tui4 chu1"},
    {"空格", "kong4 ge2"},
    {"换行", "huan4 hang2"},
    {"插入", "cha1 ru4"},
    {"菜单", "cai4 dan1"},
    {"标签", "biao1 qian1"},
    {"组合", "zu3 he2"},
    {"退格", "tui4 ge2"},
};

constexpr SpokenCommand numbers[] = {
    {"零", "ling2"}, {"一", "yi1"}, {"二", "er4"}, {"三", "san1"}, {"四", "si4"},  {"五", "wu3"},
    {"六", "liu4"},  {"七", "qi1"}, {"八", "ba1"}, {"九", "jiu3"}, {"十", "shi2"},
};

}  // namespace

std::span<const SpokenCommand> spoken_commands() { return commands; }
std::span<const SpokenCommand> spoken_numbers() { return numbers; }

const char english_sentences[] =
    "I will call you back later.\nDid you have lunch already?\nThe meeting starts at ten.\n"
    "Can you open the window, please?\nThat is a good idea.\nWhere did I leave my keys?\n"
    "It has been raining all day.\nYes, I think so too.\nLet me have a look at it.\n"
    "She said the train was late.\nCould you turn the music down?\nI don't know what happened.\n"
    "We should talk about this tomorrow.\nThank you very much.\nMy brother lives in another city.\n"
    "How long will this take?\nThere is coffee in the kitchen.\nPlease close the door behind you.\n"
    "I need a new pair of shoes.\nWhat time is it?\nHe forgot his password again.\n"
    "The children are playing outside.\nThis program is really slow today.\nHave you seen the "
    "news?\n"
    "I am going home now.\nLet us order some pizza.\nThe phone is ringing.\n"
    "Good morning, how are you?\nYou can sit down over there.\nIt does not matter.\n"
    "They moved here last summer.\nOne moment, please.\nI would like a cup of tea.\n"
    "Are you coming with us?\nThe printer is out of paper.\nNobody told me about that.\n"
    "See you next week.\nThat was a long time ago.\nWho is at the door?\nI agree with you.\n"
    "The cat is sleeping on my chair.\nWe have to leave in five minutes.\nCan I borrow your pen?\n"
    "It is too warm in here.\nSorry, I did not hear you.\nThe answer was in the last mail.\n"
    "Do you want some water?\nI will be right back.\nOur neighbours bought a dog.\nNever mind.\n";

const char chinese_sentences[] =
    "我晚一点再打给你。\n你吃过午饭了吗？\n会议十点钟开始。\n请帮我把窗户打开。\n这个主意不错。\n我"
    "的钥匙放在哪里了？\n今天下了一整天的雨。\n是的，我也这么觉得。\n让我看一看。\n"
    "她说火车晚点了。\n能把音乐关小一点吗？\n我不知道发生了什么。\n我们明天再谈这件事。\n非常感谢。"
    "\n我哥哥住在另外一个城市。\n这个需要多长时间？\n厨房里有咖啡。\n"
    "出去的时候请关门。\n我想买一双新鞋子。\n现在几点了？\n他又忘记密码了。\n孩子们在外面玩。\n今天"
    "电脑特别慢。\n你看新闻了没有？\n我现在要回家了。\n我们叫外卖吧。\n电话在响。\n"
    "早上好，你最近怎么样？\n你可以坐在那边。\n没有关系。\n他们去年夏天搬到这里。\n请等一下。\n我想"
    "喝一杯茶。\n你跟我们一起去吗？\n打印机没有纸了。\n没有人告诉过我。\n"
    "下个星期见。\n那是很久以前的事了。\n谁在门口？\n我同意你的看法。\n猫在我的椅子上睡觉。\n我们五"
    "分钟以后出发。\n可以借我一支笔吗？\n这里太热了。\n对不起，我没有听清楚。\n"
    "答案在上一封邮件里。\n你要喝水吗？\n我马上就回来。\n邻居家买了一条狗。\n算了。\n";
