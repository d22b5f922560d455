#include "shell/voice/similar_word_training.h"

#include <QHideEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "base/list_tools.h"
#include "base/python_text.h"
#include "canvas/drawing/canvas_colors.h"
#include "voice/word_commands.h"

namespace {

const QString taught_numbers = "零一二三四五六七八九十";

// First those that do most harm when another word is taken for them, and those that are mixed up
// most.
QStringList words_to_teach(const QStringList& short_word_list) {
  const QStringList first = {"删除", "剪切", "运行", "退出", "退",   "点击", "编辑",
                             "插入", "粘贴", "组合", "输入", "常用", "标签", "向前"};
  const QStringList words = merge_missing_items(first, all_command_words());
  return merge_missing_items(words + characters(taught_numbers), short_word_list);
}

QLabel* make_label(QRgb color) {
  auto* label = new QLabel;
  QPalette colors;
  colors.setColor(QPalette::WindowText, QColor(color));
  label->setPalette(colors);
  return label;
}

}  // namespace

SimilarWordTraining::SimilarWordTraining(QWidget* window, Language language)
    : QDockWidget(ui_text("Read Similar Words", "朗读相似词").in(language), window),
      language_(language),
      request_label_(make_label(text_color)),
      place_label_(make_label(muted_text_color)),
      similar_target_word_label_(make_label(strong_text_color)),
      heard_label_(make_label(muted_text_color)),
      take_back_button_(new QPushButton(ui_text("Take Back", "撤销").in(language))),
      next_similar_text_input_(new QLineEdit) {
  constexpr int panel_width = 340;
  constexpr int voice_pane_width = 260;
  constexpr int top = 110;
  hide();
  setAttribute(Qt::WA_ShowWithoutActivating);
  setFeatures(DockWidgetClosable | DockWidgetMovable);
  setAllowedAreas(Qt::NoDockWidgetArea);
  setFloating(true);
  setFixedWidth(panel_width);
  const int beside_pane = window->width() - voice_pane_width - panel_width;
  move(window->mapToGlobal(QPoint(std::max(0, beside_pane), top)));

  auto* next_button = new QPushButton(ui_text("Next Word", "下一个词").in(language));
  auto* exit_button = new QPushButton(ui_text("Exit", "退出").in(language));
  next_similar_text_input_->setPlaceholderText(
      ui_text("Jump to a word", "跳到某个词").in(language));
  connect(next_button, &QPushButton::clicked, this,
          &SimilarWordTraining::finish_current_word_similar_create);
  connect(next_similar_text_input_, &QLineEdit::returnPressed, this,
          &SimilarWordTraining::finish_current_word_similar_create);
  connect(exit_button, &QPushButton::clicked, this, &QWidget::close);
  connect(take_back_button_, &QPushButton::clicked, this,
          [this] { emit take_back_wanted(similar_target_word_); });

  auto* panel = new QWidget;
  auto* rows = new QVBoxLayout(panel);
  const auto add_row = [rows](const QList<QWidget*>& widgets) {
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    for (QWidget* widget : widgets) row->addWidget(widget);
    rows->addLayout(row);
    return row;
  };
  rows->setContentsMargins(16, 16, 16, 16);
  rows->setSpacing(10);
  add_row({request_label_, place_label_})->setStretch(0, 1);
  rows->addWidget(similar_target_word_label_);
  add_row({heard_label_, take_back_button_})->setStretch(0, 1);
  add_row({next_button, next_similar_text_input_, exit_button});
  similar_target_word_label_->setStyleSheet("font-size: 28px");
  setWidget(panel);
}

void SimilarWordTraining::create_similar_words_for_all(const QStringList& short_word_list) {
  words_ = words_to_teach(short_word_list);
  show();
  set_new_word_for_similar_words();
}

void SimilarWordTraining::show_sample_count(int count) {
  const bool is_asked = !similar_target_word_.isEmpty();
  const bool can_be_translated =
      language_ == Language::English && !meaning_of(similar_target_word_).isEmpty();
  UiText heard = ui_text("Not heard yet", "还没有听到");
  if (count > 1)
    heard = ui_text("Heard %1 times", "听到 %1 次").arg(QString::number(count));
  else if (count == 1)
    heard = ui_text("Heard once", "听到 1 次");
  else if (can_be_translated)
    heard = ui_text("Say it in your own words", {});
  heard_label_->setText(is_asked ? heard.in(language_) : QString());
  take_back_button_->setEnabled(is_asked && count > 0);
}

void SimilarWordTraining::show_heard(const QString& text) {
  heard_label_->setText(ui_text("Heard: %1", "听到：%1").arg(text).in(language_));
}

void SimilarWordTraining::show_unclear() {
  if (similar_target_word_.isEmpty()) return;
  heard_label_->setText(
      ui_text("Not clear. One or two words", "没听清，请只读这个词").in(language_));
}

void SimilarWordTraining::finish_current_word_similar_create() {
  set_new_word_for_similar_words();
  emit word_finished();
}

// A typed word is looked for behind the next one.
void SimilarWordTraining::set_new_word_for_similar_words() {
  if (now_index_for_similar_word_ >= words_.size())
    return show_end(ui_text("The END.", "已全部读完。"));
  const QString typed = next_similar_text_input_->text().trimmed();
  if (!typed.isEmpty()) {
    const auto found = std::find_if(
        words_.cbegin() + now_index_for_similar_word_ + 1, words_.cend(),
        [&](const QString& word) { return word == typed || meaning_of(word) == typed; });
    if (found == words_.cend())
      return show_end(ui_text("The END. Not found.", "已到末尾，没有找到。"));
    now_index_for_similar_word_ = found - words_.cbegin();
    next_similar_text_input_->clear();
  }
  const QString word = words_[now_index_for_similar_word_];
  request_label_->setText(ui_text("Please read this word:", "请朗读这个词：").in(language_));
  place_label_->setText(QString("%1/%2").arg(now_index_for_similar_word_++).arg(words_.size()));
  similar_target_word_label_->setText(
      QString("%1&nbsp;&nbsp;<span style='font-size:15px; color:%2'>%3</span>")
          .arg(word.toHtmlEscaped(), QColor(text_color).name(), meaning_of(word)));
  ask_for(word);
}

// The next step begins again with the first word.
void SimilarWordTraining::show_end(const UiText& message) {
  now_index_for_similar_word_ = 0;
  request_label_->clear();
  place_label_->clear();
  similar_target_word_label_->setText(message.in(language_));
  ask_for({});
}

void SimilarWordTraining::ask_for(const QString& word) {
  similar_target_word_ = word;
  show_sample_count(0);
  emit target_changed(word);
}

// Nothing where the word tells it.
QString SimilarWordTraining::meaning_of(const QString& word) const {
  if (word.size() == 1 && taught_numbers.contains(word))
    return QString::number(taught_numbers.indexOf(word));
  const QString meaning = is_command_word(word) ? command_name(word).in(language_) : QString();
  return meaning == word ? QString() : meaning;
}

void SimilarWordTraining::hideEvent(QHideEvent* event) {
  if (!event->spontaneous()) ask_for({});
  QDockWidget::hideEvent(event);
}
