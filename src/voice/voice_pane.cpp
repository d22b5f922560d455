#include "voice/voice_pane.h"

#include <QGridLayout>
#include <QLabel>
#include <QTextDocument>
#include <QToolButton>

#include "canvas/canvas_host.h"
#include "canvas/drawing/canvas_colors.h"
#include "voice/cursor_marks.h"
#include "voice/voice_line_edit.h"

VoiceHint hint_for(bool letter_mode, bool has_target, const QString& heard) {
  const UiText advice =
      !has_target   ? ui_text("Click into a line of code or into the field below, then speak",
                              "请先点击一行代码或下方的输入框，然后说话")
      : letter_mode ? ui_text("Now say: a letter; hold Alt to say words, or click “letters”",
                              "现在可以说：一个字母；按住 Alt 说单词，或点击“字母”")
                    : ui_text("Now say: words for the line; tap Alt to spell letters",
                              "现在可以说：要写入该行的单词；按一下 Alt 可逐个说字母");
  return {ui_text("Code", "代码"),
          letter_mode ? ui_text("letters", "字母") : ui_text("words", "单词"), advice, heard};
}

VoiceHint hint_without_voice() {
  return {ui_text("Nobody is listening", "语音输入未启动"),
          {},
          ui_text("You can type into this field, too", "也可以在此输入框中打字"),
          {}};
}

VoicePane::VoicePane(CanvasHost& host)
    : command_cursor_position_label(new QLabel),
      zimu_input_edit(new VoiceLineEdit(host)),
      cursor_position_label(new CursorMarks(host)),
      language_(host.state.language) {
  constexpr int pane_width = 260;
  constexpr int hint_lines = 4;  // so that nothing below moves when the hint changes
  setFixedWidth(pane_width);
  command_cursor_position_label->setTextFormat(Qt::RichText);
  command_cursor_position_label->setWordWrap(true);
  command_cursor_position_label->setAlignment(Qt::AlignTop);
  connect(command_cursor_position_label, &QLabel::linkActivated, this,
          &VoicePane::mode_switch_wanted);
  command_cursor_position_label->setFixedHeight(hint_lines * fontMetrics().lineSpacing());
  zimu_input_edit->setFixedHeight(96);
  zimu_input_edit->setPlaceholderText(
      ui_text("Click here to dictate into this field. Copy from it what you need elsewhere.",
              "点击此处，即可听写到这个输入框，再把需要的内容复制到别处。")
          .in(language_));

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
  grid->addWidget(cursor_position_label, 2, 0);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->addWidget(upper_part);
  column->addStretch(1);
}

bool VoicePane::is_empty() const { return zimu_input_edit->document()->isEmpty(); }

void VoicePane::show_hint(const VoiceHint& hint) {
  const auto coloured = [](const QString& text, QRgb color) {
    return QString("<span style='color:%1'>%2</span>")
        .arg(QColor(color).name(), text.toHtmlEscaped());
  };
  const QString mode = hint.mode.in(language_);
  QString text = "<b>" + coloured(hint.stage.in(language_), strong_text_color) + "</b>";
  if (!mode.isEmpty())
    text += coloured(" · ", muted_text_color) + "<a href='mode' style='text-decoration:none'>" +
            coloured(mode, muted_text_color) + "</a>";
  text += "<br>" + coloured(hint.advice.in(language_), text_color);
  if (!hint.heard.isEmpty()) {
    const QString heard = ui_text("Heard: %1", "听到：%1").arg(hint.heard).in(language_);
    const int room = command_cursor_position_label->width();
    text +=
        "<br>" + coloured(fontMetrics().elidedText(heard, Qt::ElideRight, room), muted_text_color);
  }
  command_cursor_position_label->setText(text);
}
