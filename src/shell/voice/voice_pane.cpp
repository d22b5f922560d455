#include "shell/voice/voice_pane.h"

#include <QGridLayout>
#include <QLabel>
#include <QShortcut>
#include <QTextDocument>
#include <QToolButton>

#include "canvas/canvas_host.h"
#include "canvas/drawing/canvas_colors.h"
#include "voice/fields/cursor_marks.h"
#include "voice/fields/voice_line_edit.h"

namespace {

// What the user reads in a situation: its name, in which mode he speaks, and what he can say.
struct HintRow {
  bool (*applies)(const VoiceSituation& now);
  UiText name;
  UiText mode;
  UiText advice;
};

template <VoiceStage stage>
bool is_stage(const VoiceSituation& now) {
  return now.hearing.stage == stage;
}

// The first that applies counts.
const QList<HintRow>& hint_rows() {
  using Now = const VoiceSituation&;
  static const UiText code = ui_text("Code", "代码");
  static const UiText words = ui_text("words", "单词");
  static const UiText numbers = ui_text("numbers", "数字");
  static const QList<HintRow> hints = {
      {is_stage<VoiceStage::Training>,
       ui_text("Training", "朗读"),
       {},
       ui_text("the word in the panel", "面板中的词")},
      {[](Now now) { return now.hearing.asks_name; }, ui_text("Name", "名称"), words,
       ui_text("the name, then “confirm” or “cancel”", "名称，然后“确认”或“取消”")},
      {[](Now now) { return now.hearing.asks; }, ui_text("Question", "提问"), words,
       ui_text("“confirm” or “cancel”", "“确认”或“取消”")},
      {[](Now now) { return now.hearing.menu_open && !now.menu_has_numbers; },
       ui_text("Menu", "菜单"), words,
       ui_text("“exit”. This menu has no numbers", "“退出”。此菜单没有标号")},
      {[](Now now) { return now.hearing.menu_open; }, ui_text("Menu", "菜单"), numbers,
       ui_text("the number of an entry, or “exit”", "标号，选择操作命令；或“退出”")},

      {is_stage<VoiceStage::Menu>, ui_text("Menu", "菜单"), numbers,
       ui_text("a menu’s, a tab’s or a file’s number, or “exit”",
               "标号，选择菜单、标签或文件；或“退出”")},
      {is_stage<VoiceStage::Run>, ui_text("Run", "运行"), numbers,
       ui_text("the number of a run button, or “exit”", "标号，点击按钮；或“退出”")},
      {is_stage<VoiceStage::Paste>, ui_text("Paste", "粘贴"), numbers,
       ui_text("the number of the line to insert at, or “exit”", "标号，选择插入行；或“退出”")},
      {is_stage<VoiceStage::PastePlace>, ui_text("Place", "位置"), numbers,
       ui_text("1 above, 2 below, 3 end of the function, 4 behind it",
               "1 上方，2 下方，3 函数末尾，4 函数之后，选择插入位置")},
      {is_stage<VoiceStage::Chinese>, ui_text("Chinese text", "中文"), words,
       ui_text("what is to be written, or “exit”", "要写入的文字，或“退出”")},
      {is_stage<VoiceStage::Punctuation>, ui_text("Signs", "标点"), numbers,
       ui_text("the number or the name of a sign, or “exit”", "标号或名称，选择标点；或“退出”")},
      {is_stage<VoiceStage::Keywords>, ui_text("Keywords", "备用"), numbers,
       ui_text("the number of a word in the list, or “exit”", "标号，选择单词；或“退出”")},
      {is_stage<VoiceStage::DeleteLeft>, ui_text("Delete", "删除"), numbers,
       ui_text("how many characters before the cursor go, or “exit”",
               "数字，删除光标前几个字符；或“退出”")},
      {is_stage<VoiceStage::DeleteRight>, ui_text("Delete", "删除"), numbers,
       ui_text("how many characters behind the cursor go, or “exit”",
               "数字，删除光标后几个字符；或“退出”")},
      {is_stage<VoiceStage::Forward>, ui_text("Left", "向前"), numbers,
       ui_text("how many characters the cursor goes left, or “exit”",
               "数字，光标向前移动几个字符；或“退出”")},
      {is_stage<VoiceStage::Backward>, ui_text("Right", "向后"), numbers,
       ui_text("how many characters the cursor goes right, or “exit”",
               "数字，光标向后移动几个字符；或“退出”")},
      {is_stage<VoiceStage::Up>, ui_text("Up", "向上"), numbers,
       ui_text("how many lines the cursor goes up, or “exit”", "数字，光标向上移动几行；或“退出”")},
      {is_stage<VoiceStage::Down>, ui_text("Down", "向下"), numbers,
       ui_text("how many lines the cursor goes down, or “exit”",
               "数字，光标向下移动几行；或“退出”")},

      {[](Now now) { return now.in_duoxuan; }, ui_text("Several lines", "多选"), numbers,
       ui_text("lines’ numbers, then “copy”, “cut”, “delete” or “exit”",
               "各行的标号，然后“复制”、“剪切”、“删除”或“退出”")},
      {[](Now now) { return !now.hearing.line_takes_words; }, code, words,
       ui_text("a line’s number, or a command", "标号，选择代码行；或命令")},
      {[](Now now) { return now.in_search; }, ui_text("Search", "搜索"), words,
       ui_text("what to look for, “finish”, “down”, “up”, or “exit”",
               "要查找的文字；“完成”；“向下”“向上”；或“退出”")},
      {[](Now now) { return now.hearing.letter_mode_on; }, code, words,
       ui_text("a letter; hold Alt to say words, or click “letters”",
               "一个字母；按住 Alt 说单词，或点击“字母”")},
      {[](Now now) { return now.in_field; }, code, words,
       ui_text("words for the field below, or “finish” to put them back",
               "要写入下方输入框的单词；“完成”，放回代码")},
      {[](Now) { return true; }, code, words,
       ui_text("a line’s number, a command, or words for the line",
               "标号，选择代码行；命令；或要写入该行的单词")},
  };
  return hints;
}

}  // namespace

VoiceHint hint_for(const VoiceSituation& now) {
  const HintRow& row =
      *std::ranges::find_if(hint_rows(), [&now](const HintRow& each) { return each.applies(now); });
  const bool is_elsewhere = now.hearing.is_covered();
  const UiText advice = is_elsewhere ? row.advice : now.hint.value_or(row.advice);
  const bool can_switch_mode = now.hearing.stage == VoiceStage::Code && !is_elsewhere;
  return {row.name,
          can_switch_mode && now.hearing.letter_mode_on ? ui_text("letters", "字母") : row.mode,
          {"Now say: " + advice.english, "现在通过读:" + advice.chinese},
          now.heard,
          can_switch_mode};
}

VoiceHint hint_without_voice() {
  return {ui_text("Nobody is listening", "语音输入未启动"),
          {},
          ui_text("Type here; Ctrl+Return puts the text back into its line",
                  "可以在此打字，按 Ctrl+Return 放回原来的行"),
          {}};
}

VoicePane::VoicePane(CanvasHost& host)
    : command_cursor_position_label(new QLabel),
      zimu_input_edit(new VoiceLineEdit(host)),
      cursor_position_label(new CursorMarks(host)),
      language_(host.state.language),
      place_label_(new QLabel(this)),
      below_field_(new QVBoxLayout) {
  constexpr int pane_width = 260;
  constexpr int hint_lines = 4;  // so that nothing below moves when the hint changes
  setFixedWidth(pane_width);
  command_cursor_position_label->setTextFormat(Qt::RichText);
  command_cursor_position_label->setWordWrap(true);
  command_cursor_position_label->setAlignment(Qt::AlignTop);
  connect(command_cursor_position_label, &QLabel::linkActivated, this,
          &VoicePane::mode_switch_wanted);
  auto* finish = new QShortcut(Qt::CTRL | Qt::Key_Return, zimu_input_edit);
  finish->setContext(Qt::WidgetShortcut);
  connect(finish, &QShortcut::activated, this, &VoicePane::finish_wanted);
  command_cursor_position_label->setFixedHeight(hint_lines * fontMetrics().lineSpacing());
  zimu_input_edit->setFixedHeight(96);
  zimu_input_edit->setPlaceholderText(
      ui_text(
          "Click here to dictate into this field. “edit” fetches the chosen line, “finish” puts "
          "the text back, “ask” sends it to the AI.",
          "点击此处，即可听写到这个输入框。“编辑”取出所选的行，“完成”把文字放回，“询问”向 AI "
          "提问。")
          .in(language_));

  place_label_->setTextFormat(Qt::PlainText);  // it names the file
  place_label_->setAttribute(Qt::WA_TransparentForMouseEvents);
  place_label_->setAutoFillBackground(true);
  QPalette colors;
  colors.setColor(QPalette::WindowText, QColor(muted_text_color));
  place_label_->setPalette(colors);
  place_label_->setMargin(2);

  connect(zimu_input_edit->document(), &QTextDocument::contentsChanged, cursor_position_label,
          &CursorMarks::update_cursor_position_label);

  auto* close_button = new QToolButton;
  close_button->setIcon(QIcon(":/icons/close.svg"));
  close_button->setIconSize({12, 12});
  close_button->setToolTip(ui_text("Close", "关闭").in(language_));
  close_button->setFocusPolicy(Qt::TabFocus);  // a click leaves the text cursor where it is
  connect(close_button, &QToolButton::clicked, this, &VoicePane::close_wanted);

  // What is offered for the field stays in here, above the bar.
  auto* upper_part = new QWidget;
  auto* grid = new QGridLayout(upper_part);
  grid->setContentsMargins(10, 8, 10, 20);
  grid->setVerticalSpacing(8);
  grid->addWidget(command_cursor_position_label, 0, 0);
  grid->addWidget(close_button, 0, 0,
                  Qt::AlignTop | Qt::AlignRight);  // behind the short first line
  grid->addWidget(zimu_input_edit, 1, 0);
  grid->addLayout(below_field_, 2, 0);
  grid->addWidget(cursor_position_label, 3, 0);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->addWidget(upper_part);
  column->addStretch(1);
  installEventFilter(this);
  cursor_position_label->installEventFilter(this);
}

bool VoicePane::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::Move || event->type() == QEvent::Resize) emit lower_part_moved();
  return QWidget::eventFilter(watched, event);
}

bool VoicePane::is_empty() const { return zimu_input_edit->document()->isEmpty(); }

void VoicePane::show_below_field(QWidget* strip) { below_field_->addWidget(strip); }

// On the upper edge of the field, where it covers no text.
void VoicePane::show_place(const QString& place) {
  constexpr int gap = 10;
  place_label_->setText(place);
  place_label_->adjustSize();
  const QPoint corner = zimu_input_edit->mapTo(this, zimu_input_edit->rect().topRight());
  place_label_->move(corner - QPoint(place_label_->width() + gap, place_label_->height() / 2));
  place_label_->setVisible(!place.isEmpty() && !is_empty());
  place_label_->raise();
}

void VoicePane::show_hint(const VoiceHint& hint) {
  const auto coloured = [](const QString& text, QRgb color) {
    return QString("<span style='color:%1'>%2</span>")
        .arg(QColor(color).name(), text.toHtmlEscaped());
  };
  QString mode = coloured(hint.mode.in(language_), muted_text_color);
  if (hint.can_switch_mode) mode = "<a href='mode' style='text-decoration:none'>" + mode + "</a>";
  QString text = "<b>" + coloured(hint.stage.in(language_), strong_text_color) + "</b>";
  if (!hint.mode.english.isEmpty()) text += coloured(" · ", muted_text_color) + mode;
  text += "<br>" + coloured(hint.advice.in(language_), text_color);
  if (!hint.heard.isEmpty()) {
    const QString heard = ui_text("Heard: %1", "听到：%1").arg(hint.heard).in(language_);
    const int room = command_cursor_position_label->width();
    text +=
        "<br>" + coloured(fontMetrics().elidedText(heard, Qt::ElideRight, room), muted_text_color);
  }
  command_cursor_position_label->setText(text);
}
