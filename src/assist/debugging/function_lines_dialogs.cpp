#include "assist/debugging/function_lines_dialogs.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

#include "canvas/drawing/canvas_colors.h"
#include "canvas/widgets/dialog_parts.h"

namespace {

// In what the two dialogs differ.
struct LinesQuestion {
  UiText title;
  UiText labeltext;
  QList<UiText> field_labels;
  bool fills_fields;  // with the lines of the clicked functions
  UiText accept_text;
  UiText cancel_text = {};  // the user can only close it without one
};

class FunctionLinesDialog : public QDialog {
 public:
  FunctionLinesDialog(const LinesQuestion& question, const OfferedLines& lines, Language language,
                      QWidget* parent);

  QString typed_lines(int field) const { return fields_[field]->text(); }
  const QList<int>& removed_lines() const { return removed_lines_; }

  std::function<bool()> take_lines = [] { return true; };  // false: they have to be corrected
  void accept() override {
    if (take_lines()) QDialog::accept();
  }

 private:
  QWidget* make_functions(const QList<std::pair<int, QString>>& functions);
  QPushButton* make_function_button(int lineno, const QString& name);
  void jump_to_function(int lineno);
  void remove_or_put_back(QPushButton* button, int lineno);

  const bool fills_fields_;
  const std::function<int(int lineno)> jump_to_lineno_from_outside_;
  QList<QLineEdit*> fields_;
  QList<int> removed_lines_;
};

FunctionLinesDialog::FunctionLinesDialog(const LinesQuestion& question, const OfferedLines& lines,
                                         Language language, QWidget* parent)
    : QDialog(parent),
      fills_fields_(question.fills_fields),
      jump_to_lineno_from_outside_(lines.jump_to_lineno_from_outside) {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowTitle(question.title.in(language));
  setMinimumWidth(500);
  auto* rows = new QFormLayout(this);
  auto* label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setText(question.labeltext.in(language));
  label->setWordWrap(true);
  label->setMaximumWidth(700);
  rows->addRow(label);
  if (!lines.functions.isEmpty()) rows->addRow(make_functions(lines.functions));
  for (const UiText& field_label : question.field_labels) {
    auto* field = new QLineEdit;
    field->setPlaceholderText(ui_text("Optional", "可选").in(language));
    rows->addRow(field_label.in(language), field);
    fields_ += field;
  }
  rows->addRow(make_dialog_buttons(*this, question.accept_text.in(language),
                                   question.cancel_text.in(language)));
  fields_.first()->setFocus();
}

// They scroll when there are many.
QWidget* FunctionLinesDialog::make_functions(const QList<std::pair<int, QString>>& functions) {
  constexpr int column_count = 4;
  constexpr int enough_height = 150;  // on a small screen
  auto* content = new QWidget;
  auto* grid = new QGridLayout(content);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(6);
  for (int i = 0; i < functions.size(); ++i)
    grid->addWidget(make_function_button(functions[i].first, functions[i].second), i / column_count,
                    i % column_count);
  auto* area = new QScrollArea;
  area->setFrameShape(QFrame::NoFrame);
  area->setFocusPolicy(Qt::NoFocus);  // or it takes the keyboard when a button in it is clicked
  area->setWidgetResizable(true);
  area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  area->setWidget(content);
  const QSize size = content->minimumSizeHint();
  area->setMinimumSize(size.width() + area->verticalScrollBar()->sizeHint().width(),
                       std::min(size.height(), enough_height));
  area->setMaximumHeight(size.height());
  return area;
}

QPushButton* FunctionLinesDialog::make_function_button(int lineno, const QString& name) {
  constexpr int widest_name = 150;
  auto* button = new QPushButton;
  button->ensurePolished();  // has its font from the theme
  const QString shown = button->fontMetrics().elidedText(name, Qt::ElideMiddle, widest_name);
  button->setText(shown.isEmpty() ? QString::number(lineno)
                                  : shown + ' ' + QString::number(lineno));
  if (shown != name) button->setToolTip(name);
  button->setAutoDefault(false);
  button->setFocusPolicy(Qt::TabFocus);  // a click leaves the keyboard in its field
  button->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(button, &QPushButton::clicked, this, [this, lineno] { jump_to_function(lineno); });
  connect(button, &QPushButton::customContextMenuRequested, this,
          [this, button, lineno] { remove_or_put_back(button, lineno); });
  return button;
}

void FunctionLinesDialog::jump_to_function(int lineno) {
  auto* field = qobject_cast<QLineEdit*>(focusWidget());
  const int shown_lineno = jump_to_lineno_from_outside_(lineno);
  activateWindow();  // the jump can have led the keyboard to the code
  if (!fills_fields_ || !field || shown_lineno == 0) return;
  const bool needs_blank = !field->text().isEmpty() && !field->text().endsWith(' ');
  field->end(false);
  field->insert((needs_blank ? " " : "") + QString::number(shown_lineno));
}

void FunctionLinesDialog::remove_or_put_back(QPushButton* button, int lineno) {
  const bool is_back = removed_lines_.removeOne(lineno);
  if (!is_back) removed_lines_ += lineno;
  button->setStyleSheet(is_back ? QString()
                                : QString("color: %1; text-decoration: line-through;")
                                      .arg(QColor(muted_text_color).name()));
}

}  // namespace

QDialog* input_function_lines_dialog(QWidget* parent, Language language, const UiText& labeltext,
                                     const OfferedLines& lines, const GivenLineRange& given) {
  const UiText usual_text = ui_text("Please enter function start and end line numbers:",
                                    "请输入函数的起始行号和结束行号：");
  const LinesQuestion question{
      .title = ui_text("-Input Line Numbers", "-输入行号"),
      .labeltext = labeltext.in(language).isEmpty() ? usual_text : labeltext,
      .field_labels = {ui_text("Start Line:", "起始行："), ui_text("End Line:", "结束行：")},
      .fills_fields = true,
      .accept_text = ui_text("Finish", "完成"),
      .cancel_text = ui_text("Cancel", "取消")};
  auto* dialog = new FunctionLinesDialog(question, lines, language, parent);
  dialog->take_lines = [=] { return given(dialog->typed_lines(0), dialog->typed_lines(1)); };
  show_with_keyboard(*dialog);
  return dialog;
}

QDialog* select_function_lines_dialog(QWidget* parent, Language language, const OfferedLines& lines,
                                      const GivenSelection& given) {
  const LinesQuestion question{
      .title = ui_text("Select Line Numbers", "选择行号"),
      .labeltext = ui_text("Right-click the buttons of unrelated functions to remove them. Line "
                           "numbers of further related functions can be typed into the field, "
                           "separated by spaces:",
                           "请右键点击按钮删除不相关函数，也可以添加额外的相关函数的行号到输入框，"
                           "以空格分割:"),
      .field_labels = {ui_text("Add functions:", "添加函数：")},
      .fills_fields = false,
      .accept_text = ui_text("Accept", "接受")};
  auto* dialog = new FunctionLinesDialog(question, lines, language, parent);
  QObject::connect(dialog, &QDialog::finished, dialog, [=](int result) {
    if (result != QDialog::Accepted) return given({});
    given(SelectedLines{dialog->typed_lines(0), dialog->removed_lines()});
  });
  show_with_keyboard(*dialog);
  return dialog;
}
