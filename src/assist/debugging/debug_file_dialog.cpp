#include "assist/debugging/debug_file_dialog.h"

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/python_text.h"
#include "base/text_files.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/widgets/dialog_parts.h"

namespace {

class DebugFileDialog : public QDialog {
 public:
  DebugFileDialog(const DebugFileFields& fields, Language language,
                  const std::function<void(const QString&)>& chosen, QWidget* parent);

  void accept() override;

 protected:
  void changeEvent(QEvent* event) override;

 private:
  void set_up_input();
  QPushButton* make_browse_button();
  void show_working_file();
  void look_for_file();

  const DebugFileFields fields_;
  const Language language_;
  const std::function<void(const QString& file)> chosen_;
  QComboBox* const input_;
  QLabel* const no_file_label_;
};

DebugFileDialog::DebugFileDialog(const DebugFileFields& fields, Language language,
                                 const std::function<void(const QString&)>& chosen, QWidget* parent)
    : QDialog(parent),
      fields_(fields),
      language_(language),
      chosen_(chosen),
      input_(new QComboBox),
      no_file_label_(new QLabel(ui_text("No Python file.", "没有Python文件。").in(language))) {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowTitle(fields.window_title.in(language));
  setMinimumWidth(700);
  no_file_label_->setStyleSheet("color: " + QColor(danger_color).name());
  no_file_label_->hide();

  auto* input_row = new QHBoxLayout;
  input_row->addWidget(input_, 1);
  input_row->addWidget(make_browse_button());
  auto* rows = new QVBoxLayout(this);
  rows->addLayout(input_row);
  rows->addWidget(no_file_label_);
  rows->addWidget(make_dialog_buttons(*this, ui_text("OK", "确定").in(language),
                                      ui_text("Cancel", "取消").in(language)));
  set_up_input();
}

void DebugFileDialog::set_up_input() {
  input_->setEditable(true);
  input_->setInsertPolicy(QComboBox::NoInsert);
  input_->setCompleter(nullptr);  // it would change what the user has typed
  input_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  input_->setEditText(fields_.file);
  input_->lineEdit()->selectAll();
  connect(input_, &QComboBox::editTextChanged, no_file_label_, &QLabel::hide);
  show_working_file();
  in_background(
      this, [path = fields_.history_file] { return read_recent_lines(path); },
      [this](const Result<QStringList>& files) {
        input_->setPlaceholderText(" ");  // or the first one would be taken
        input_->addItems(files.value_or({}));
      });
}

QPushButton* DebugFileDialog::make_browse_button() {
  auto* button = new QPushButton(ui_text("Browse...", "浏览...").in(language_));
  button->setAutoDefault(false);
  connect(button, &QPushButton::clicked, this, &DebugFileDialog::look_for_file);
  return button;
}

// The user can have gone to another file meanwhile.
void DebugFileDialog::changeEvent(QEvent* event) {
  QDialog::changeEvent(event);
  if (event->type() == QEvent::ActivationChange && isActiveWindow()) show_working_file();
}

void DebugFileDialog::show_working_file() {
  input_->lineEdit()->setPlaceholderText(QFileInfo(fields_.working_file()).fileName());
}

void DebugFileDialog::look_for_file() {
  auto* dialog = new QFileDialog(this, ui_text("Open File", "打开文件").in(language_),
                                 fields_.folder, "Python (*.py)");
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setFileMode(QFileDialog::ExistingFile);
  connect(dialog, &QFileDialog::fileSelected, input_, &QComboBox::setEditText);
  dialog->open();
}

void DebugFileDialog::accept() {
  const QString typed = strip(input_->currentText());
  const QString file = typed.isEmpty()
                           ? fields_.working_file()
                           : QDir::cleanPath(QDir(fields_.folder).absoluteFilePath(typed));
  if (file.isEmpty()) return no_file_label_->show();
  in_background([path = fields_.history_file, file] {
    constexpr int most_files = 50;
    if (const Result<> added = add_recent_line(path, file, most_files); !added)
      log_error(added.error().english);
  });
  QDialog::accept();
  chosen_(file);
}

}  // namespace

QDialog* choose_debug_file(QWidget* parent, Language language, const DebugFileFields& fields,
                           const std::function<void(const QString& file)>& chosen) {
  auto* dialog = new DebugFileDialog(fields, language, chosen, parent);
  show_with_keyboard(*dialog);
  return dialog;
}
