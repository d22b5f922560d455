#pragma once

#include <QRandomGenerator>

#include "canvas/voice_input.h"

// What somebody says who may have lost his way: commands, numbers, code and nonsense.
class RandomSpeech {
 public:
  explicit RandomSpeech(QRandomGenerator& random) : random_(random) {}

  // An utterance, as SpokenProgram::words_in() takes it.
  QString next(const VoiceInput& listener) {
    const QString said = to_say_.isEmpty() ? anything(listener) : to_say_.takeFirst();
    return said == "N" ? any_number() : said;
  }

 private:
  int below(int limit) { return int(random_.bounded(limit)); }
  template <typename List>
  auto any_of(const List& list) {
    return list[below(int(std::size(list)))];
  }
  QString any_number() {
    const int tens = below(2) ? below(10) : 0;
    return QString("#%1%2").arg(tens).arg(below(10));
  }

  QString anything(const VoiceInput& listener) {
    static const QStringList commands =
        QString(
            "菜单 代码 运行 标签 语言 模式 点击 添加 确认 取消 退出 退 进 撤销 后退 编辑 完成 插入 "
            "输入 复制 剪切 粘贴 删除 多选 固定 换行 空格 退格 标点 常用 备用 补全 组合 中文 询问 "
            "继续 向前 向后 向上 向下 放大 缩小")
            .split(' ');
    static const QStringList texts = {
        "self", "name", "def",    "class", "if",   "none", ":",         "(",      ")",
        "=",    "\"",   "'''",    "#",     "\\",   "a",    "b",         "é🙂", "文件",
        "copy", "and",  "cursor", "undo",  "step", "zoo",  "import os", "\u3000", "删除这一行"};
    static const QStringList markers = {"", "@revert", "@*corr*ect2", "ready@@**", "@*x", "@*e*nd"};
    static const QStringList habits = {
        // with any number for "N"
        "N 编辑 换行 self 完成", "N 编辑 : 插入 N #02", "多选 N N 剪切 N 粘贴",
        "N 点击 N N #03",        "N #第零 N name",      "N 复制 菜单 #72 N 粘贴",
        "N #必四 插入 N #04",    "菜单 #71 N 输入",     "删除 N 撤销"};
    switch (below(16)) {
      case 0:
        return any_of(markers);
      case 1:
        return QString::number(below(10));
      case 2:
        return (below(2) ? "#第" : "#必") + QString::number(below(10));
      case 3:
      case 4:
      case 5:
        return any_number();
      case 6:  // where little has an effect
        return listener.numbered() == VoiceInput::Numbered::LinesAndPlaces ? "完成" : "退出";
      case 7:
      case 8:
        to_say_ = any_of(habits).split(' ');
        return to_say_.takeFirst();
      case 9:
      case 10:
        return any_of(texts);
      default:
        return any_of(commands);
    }
  }

  QRandomGenerator& random_;
  QStringList to_say_;
};
