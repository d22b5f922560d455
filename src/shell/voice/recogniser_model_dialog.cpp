#include "shell/voice/recogniser_model_dialog.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "base/background.h"
#include "base/python_text.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/widgets/dialog_parts.h"
#include "voice/words/word_lists.h"

namespace {

Result<> check_model(const QString& library, const QString& model_folder) {
  if (library.isEmpty() && model_folder.isEmpty()) return {};
  // Otherwise code could be loaded from the folder in which the program was started.
  if (!QDir::isAbsolutePath(library) || !QDir::isAbsolutePath(model_folder))
    return Error{ui_text("Please write both paths in full, from the “/” at their beginning.",
                         "请写出两个完整的路径，以“/”开头。")};
  if (!QFileInfo(library).isFile())
    return Error{ui_text("There is no such library.", "没有这个库文件。")};
  if (!QFileInfo::exists(model_folder + "/tokens.txt"))
    return Error{
        ui_text("The model folder has no file tokens.txt.", "模型文件夹中没有 tokens.txt 文件。")};
  return {};
}

}  // namespace

RecogniserModelDialog::RecogniserModelDialog(const WordLists& word_lists, const QString& res_path,
                                             Language language, QWidget* parent)
    : QDialog(parent),
      res_path_(res_path),
      language_(language),
      library_(new QLineEdit(word_lists.recognizer_install_path)),
      model_folder_(new QLineEdit(word_lists.recognizer_model_path)),
      problem_(new QLabel) {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowTitle(ui_text("Kaldi Model", "Kaldi 模型").in(language));

  auto* purpose = new QLabel(
      ui_text("Free Chinese text needs sherpa-ncnn with its model. While both fields are empty, "
              "the program uses its own recogniser.",
              "输入任意中文需要 sherpa-ncnn 及其模型。两项都留空时，程序使用自带的识别器。")
          .in(language));
  purpose->setWordWrap(true);
  problem_->setWordWrap(true);
  problem_->setTextFormat(Qt::PlainText);
  problem_->setStyleSheet("color: " + QColor(danger_color).name());
  problem_->hide();

  auto* layout = new QGridLayout(this);
  layout->setColumnMinimumWidth(1, 400);
  layout->addWidget(purpose, 0, 0, 1, 3);
  const auto add_path = [&](int row, const UiText& name, QLineEdit* path,
                            QFileDialog::FileMode mode) {
    auto* label = new QLabel(name.in(language));
    label->setBuddy(path);
    auto* button = new QPushButton(ui_text("Browse...", "浏览...").in(language));
    button->setAutoDefault(false);  // Return is for OK
    connect(button, &QPushButton::clicked, this, [this, name, path, mode] {
      auto* dialog = new QFileDialog(this, name.in(language_), path->text());
      dialog->setAttribute(Qt::WA_DeleteOnClose);
      dialog->setFileMode(mode);
      connect(dialog, &QFileDialog::fileSelected, path, &QLineEdit::setText);
      dialog->open();
    });
    layout->addWidget(label, row, 0);
    layout->addWidget(path, row, 1);
    layout->addWidget(button, row, 2);
  };
  add_path(1, ui_text("Library", "库文件"), library_, QFileDialog::ExistingFile);
  add_path(2, ui_text("Model folder", "模型文件夹"), model_folder_, QFileDialog::Directory);
  layout->addWidget(problem_, 3, 0, 1, 3);

  auto* buttons = make_dialog_buttons(*this, ui_text("OK", "确定").in(language),
                                      ui_text("Cancel", "取消").in(language));
  ok_button_ = buttons->buttons().first();
  layout->addWidget(buttons, 4, 0, 1, 3);
}

void RecogniserModelDialog::accept() {
  const QString library = strip(library_->text());
  const QString model_folder = strip(model_folder_->text());
  if (library.isEmpty() != model_folder.isEmpty())
    return show_problem(
        ui_text("Please first install kaldi and write in model_path first through the menu bar "
                "'Kaldi Model'.",
                "请先安装 kaldi，并通过菜单栏“Kaldi 模型”填写模型路径。"));
  const auto write_paths = [=, res_path = res_path_]() -> Result<QStringList> {
    if (const Result<> usable = check_model(library, model_folder); !usable)
      return Error{usable.error()};
    QStringList paths = {library, model_folder};
    paths.removeAll(QString());
    return write_word_list_and_recreate_recognizer(res_path, "kaldi_model", paths, false, false);
  };
  ok_button_->setEnabled(false);
  in_background(this, write_paths, [this](const Result<QStringList>& paths) {
    ok_button_->setEnabled(true);
    if (!paths) return show_problem(paths.error());
    emit model_chosen(paths->value(0), paths->value(1));
    QDialog::accept();
  });
}

void RecogniserModelDialog::show_problem(const UiText& problem) {
  problem_->setText(problem.in(language_));
  problem_->show();
  adjustSize();
}
