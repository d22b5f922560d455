#include "assist/debugging/question_dialogs.h"

#include <QAbstractTextDocumentLayout>
#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QTextEdit>

#include "canvas/widgets/dialog_parts.h"

namespace {

// Rows of text boxes, which are as high as their texts.
class QuestionDialog : public QDialog {
 public:
  QuestionDialog(const UiText& title, const UiText& labeltext, Language language, QWidget* parent);

  // That the question is about, and a button behind it unless that is null.
  void add_file(const QString& path, QPushButton* button);
  QCheckBox* add_check_box(const UiText& text, const UiText& tool_tip);
  // With a text that the user goes on with.
  QTextEdit* add_text_box(const UiText& label, const QString& text, const UiText& placeholder);
  void add_buttons(const UiText& accept_text, const UiText& cancel_text);
  // Return in a text box whose events come here ends the dialog.
  bool eventFilter(QObject* text_edit, QEvent* event) override;
  void begin_with(QTextEdit* text_edit);

 private:
  void fit_text_edit_height(QTextEdit& text_edit);

  const Language language_;
  QFormLayout* const rows_;
};

QuestionDialog::QuestionDialog(const UiText& title, const UiText& labeltext, Language language,
                               QWidget* parent)
    : QDialog(parent), language_(language), rows_(new QFormLayout(this)) {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowTitle(title.in(language));
  setMinimumWidth(700);
  if (labeltext.in(language).isEmpty()) return;
  auto* label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setText(labeltext.in(language));
  label->setWordWrap(true);
  label->setMaximumWidth(1000);  // a long path is one word
  label->setTextInteractionFlags(Qt::TextSelectableByMouse);
  rows_->addRow(label);
}

void QuestionDialog::add_file(const QString& path, QPushButton* button) {
  constexpr int most_width = 440;  // has room before the button
  auto* label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setText(label->fontMetrics().elidedText(path, Qt::ElideMiddle, most_width));
  label->setToolTip("<p>" + path.toHtmlEscaped() + "</p>");  // in several lines
  auto* row = new QHBoxLayout;
  row->addWidget(label, 1);
  if (button) row->addWidget(button);
  rows_->addRow(ui_text("Analyze For:", "分析文件：").in(language_), row);
}

QCheckBox* QuestionDialog::add_check_box(const UiText& text, const UiText& tool_tip) {
  auto* check_box = new QCheckBox(text.in(language_));
  check_box->setToolTip(tool_tip.in(language_));
  rows_->addRow(check_box);
  return check_box;
}

QTextEdit* QuestionDialog::add_text_box(const UiText& label, const QString& text,
                                        const UiText& placeholder) {
  auto* text_edit = new QTextEdit;
  text_edit->setAcceptRichText(false);
  text_edit->setTabChangesFocus(true);
  text_edit->setPlainText(text);
  text_edit->moveCursor(QTextCursor::End);
  QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Ignored);
  policy.setVerticalStretch(1);
  text_edit->setSizePolicy(policy);
  rows_->addRow(ui_text("%1:", "%1：").arg(label.in(language_)).in(language_), text_edit);
  text_edit->setPlaceholderText(placeholder.in(language_));
  fit_text_edit_height(*text_edit);
  connect(text_edit->document()->documentLayout(),
          &QAbstractTextDocumentLayout::documentSizeChanged, text_edit,
          [this, text_edit] { fit_text_edit_height(*text_edit); });
  return text_edit;
}

void QuestionDialog::add_buttons(const UiText& accept_text, const UiText& cancel_text) {
  auto* buttons = make_dialog_buttons(*this, accept_text.in(language_), cancel_text.in(language_));
  rows_->addRow(buttons);
  accept_with_ctrl_return(*this, *buttons->buttons().first());
}

bool QuestionDialog::eventFilter(QObject* text_edit, QEvent* event) {
  if (event->type() != QEvent::KeyPress ||
      !static_cast<QKeyEvent*>(event)->matches(QKeySequence::InsertParagraphSeparator))
    return QDialog::eventFilter(text_edit, event);
  accept();
  return true;
}

void QuestionDialog::begin_with(QTextEdit* text_edit) {
  text_edit->setFocus();
  show_with_keyboard(*this);
}

// The window grows and shrinks with it; by how much the user has enlarged it stays.
void QuestionDialog::fit_text_edit_height(QTextEdit& text_edit) {
  const QMargins margins = text_edit.contentsMargins();
  const int height =
      int(text_edit.document()->size().height()) + margins.top() + margins.bottom() + 10;
  const int others_height = this->height() - text_edit.minimumHeight();
  text_edit.setMinimumHeight(std::clamp(height, 30, 150));
  rows_->activate();  // takes back the old limit of the window
  if (isVisible()) resize(width(), others_height + text_edit.minimumHeight());
}

}  // namespace

QDialog* ask_ai_dialog(QWidget* parent, Language language, const QuestionFields& fields,
                       const GivenText& answer) {
  auto* dialog = new QuestionDialog(fields.title, fields.labeltext, language, parent);
  QTextEdit* question =
      dialog->add_text_box(fields.Question_label, fields.question, fields.placeholder);
  if (fields.has_lines)
    keep_draft(*dialog, *question);
  else
    question->installEventFilter(dialog);
  dialog->add_buttons(fields.accept_text, fields.cancel_text);
  QObject::connect(dialog, &QDialog::finished, dialog, [question, answer](int result) {
    answer(result == QDialog::Accepted ? std::optional(question->toPlainText()) : std::nullopt);
  });
  dialog->begin_with(question);
  return dialog;
}

QDialog* show_debug_agent_dialog(QWidget* parent, Language language, const DebugQuestion& fields,
                                 const std::function<void(const GivenQuestion&)>& given) {
  constexpr int other_file = QDialog::Accepted + 1;
  auto* dialog =
      new QuestionDialog(ui_text("Debug Agent", "调试智能体"), fields.labeltext, language, parent);
  if (!fields.trace_target_file.isEmpty()) {
    QPushButton* button = nullptr;
    if (fields.can_start_anew) {
      button = new QPushButton(ui_text("Other File...", "其他文件...").in(language));
      button->setAutoDefault(false);
      QObject::connect(button, &QPushButton::clicked, dialog,
                       [dialog] { dialog->done(other_file); });
    }
    dialog->add_file(fields.trace_target_file, button);
  }
  const QCheckBox* should_restart = nullptr;
  if (fields.can_start_anew)
    should_restart = dialog->add_check_box(
        ui_text("Start a new conversation (clears previous context)",
                "开始新的对话（清除之前的上下文）"),
        ui_text("If checked, the agent will start a fresh analysis. If unchecked, it will continue "
                "from the previous turn.",
                "勾选后，智能体将重新开始分析；不勾选则接着上一轮继续。"));
  const UiText placeholder = ui_text("Optional", "可选");
  QTextEdit* question =
      dialog->add_text_box(ui_text("Question", "问题"), fields.question, placeholder);
  keep_draft(*dialog, *question);
  const QTextEdit* additional_info = dialog->add_text_box(ui_text("Additional Info", "补充信息"),
                                                          fields.additional_info, placeholder);
  dialog->add_buttons(ui_text("Finish", "完成"), ui_text("Cancel", "取消"));
  QObject::connect(dialog, &QDialog::finished, dialog, [=](int result) {
    if (result != QDialog::Rejected)
      given({question->toPlainText(), additional_info->toPlainText(),
             should_restart && should_restart->isChecked(), result == other_file});
  });
  dialog->begin_with(question);
  return dialog;
}
