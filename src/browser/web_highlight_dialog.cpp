#include "browser/web_highlight_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/python_text.h"
#include "browser/dialog_parts.h"
#include "browser/highlight_keyword_table.h"
#include "browser/highlight_word_list.h"

namespace {

HighlightWordList* new_banned_list(Language language) {
  return new HighlightWordList({.add_title = ui_text("Add Banned Keyword", "添加禁止关键词"),
                                .edit_title = ui_text("Edit Banned Keyword", "编辑禁止关键词"),
                                .label = ui_text("Enter banned keyword:", "输入禁止关键词:")},
                               Qt::black, language);
}

HighlightWordList* new_confidential_list(Language language) {
  return new HighlightWordList(
      {.add_title = ui_text("Add Confidential Keyword", "添加机密关键词"),
       .edit_title = ui_text("Edit Confidential Keyword", "编辑机密关键词"),
       .label = ui_text("Enter confidential keyword:", "输入机密关键词:")},
      QColor("lightgray"), language);
}

// A click leaves the focus to another widget, so that Return is for OK again.
QPushButton* new_button(const QString& text, QWidget* next_focus,
                        const std::function<void()>& action) {
  auto* button = new QPushButton(text);
  QObject::connect(button, &QPushButton::clicked, next_focus, [next_focus, action] {
    next_focus->setFocus();
    action();
  });
  return button;
}

QHBoxLayout* new_row(const QList<QWidget*>& widgets) {
  auto* row = new QHBoxLayout;
  row->setSpacing(6);
  for (QWidget* widget : widgets) row->addWidget(widget);
  return row;
}

}  // namespace

WebHighlightDialog::WebHighlightDialog(Language language, const QString& config_dir,
                                       const std::function<QPoint()>& score_place, QWidget* parent)
    : QDialog(parent),
      language_(language),
      config_dir_(config_dir),
      score_place_(score_place),
      checkbox_(new QCheckBox(ui_text("Enable Web Highlight", "启用网页高亮").in(language))),
      keywords_table_(new HighlightKeywordTable(language)),
      banned_list_(new_banned_list(language)),
      confidential_list_(new_confidential_list(language)),
      coords_input_(new QLineEdit),
      layout_(new QVBoxLayout(this)) {
  setWindowTitle(ui_text("Edit Web Highlight Parameters", "编辑网页高亮参数").in(language));
  layout_->setContentsMargins(16, 14, 16, 16);
  layout_->setSpacing(6);
  layout_->addWidget(checkbox_);
  add_section(
      keywords_table_, 152,
      {.heading = ui_text("Keywords (Keyword: Score):", "关键词 (关键词: 分数):"),
       .add_button = ui_text("Add ", "添加关键词"),
       .edit_warning = ui_text("Select a keyword to edit.", "请选择一个关键词进行编辑。"),
       .delete_warning = ui_text("Select a keyword to delete.", "请选择一个关键词进行删除。")});
  add_section(banned_list_, 62,
              {.heading = ui_text("Banned Keywords:", "禁止关键词:"),
               .add_button = ui_text("Add ", "添加禁止"),
               .edit_warning =
                   ui_text("Select a banned keyword to edit.", "请选择一个禁止关键词进行编辑。"),
               .delete_warning = ui_text("Select a banned keyword to delete.",
                                         "请选择一个禁止关键词进行删除。")});
  add_section(confidential_list_, 62,
              {.heading = ui_text("Hide Keywords:", "隐藏关键词:"),
               .add_button = ui_text("Add ", "添加隐藏"),
               .edit_warning = ui_text("Select a confidential keyword to edit.",
                                       "请选择一个机密关键词进行编辑。"),
               .delete_warning = ui_text("Select a confidential keyword to delete.",
                                         "请选择一个机密关键词进行删除。")});
  add_configuration_buttons();
  add_position_row();
  add_ok_button();
  setMinimumWidth(400);
  const int title_height = 40;
  resize(440, std::min(673, screen()->availableGeometry().height() - title_height));
}

// The heights are those in the first size of the window; they grow and shrink in proportion.
template <typename Words>
void WebHighlightDialog::add_section(Words* words, int height, const SectionTexts& texts) {
  words->setMinimumHeight(height / 3);
  words->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
  auto* heading = new QLabel(texts.heading.in(language_));
  heading->setBuddy(words);
  const auto with_selected = [this, words](const UiText& warning, const auto& action) {
    return [=, this] {
      const QModelIndexList selected = words->selectionModel()->selectedRows();
      if (selected.isEmpty()) return show_warning(warning, language_, this);
      action(selected[0].row());
    };
  };
  QHBoxLayout* buttons = new_row(
      {new_button(texts.add_button.in(language_), words, [words] { words->add_word(); }),
       new_button(ui_text("Edit Selected", "编辑选中").in(language_), words,
                  with_selected(texts.edit_warning, [words](int row) { words->edit_word(row); })),
       new_button(ui_text("Delete Selected", "删除选中").in(language_), words,
                  with_selected(texts.delete_warning,
                                [words](int row) { words->model()->removeRow(row); }))});
  buttons->addStretch();
  layout_->addSpacing(6);
  layout_->addWidget(heading);
  layout_->addWidget(words, height);
  layout_->addLayout(buttons);
}

void WebHighlightDialog::add_configuration_buttons() {
  QHBoxLayout* row = new_row({new_button(ui_text("💾 Save Config", "💾 保存配置").in(language_),
                                         checkbox_, [this] { save_parameters(); }),
                              new_button(ui_text("📂 Load Config", "📂 加载配置").in(language_),
                                         checkbox_, [this] { load_parameters(); })});
  row->addStretch();
  layout_->addSpacing(6);
  layout_->addLayout(row);
}

void WebHighlightDialog::add_position_row() {
  auto* heading = new QLabel(
      ui_text("Move the score display position (X Y):", "移动分数显示位置 (X Y):").in(language_));
  heading->setBuddy(coords_input_);
  QPushButton* move = new_button(ui_text("Move", "移动").in(language_), coords_input_,
                                 [this] { move_dialog_to_coords(); });
  layout_->addSpacing(6);
  layout_->addLayout(new_row({heading, coords_input_, move}));
  coords_input_->setPlaceholderText(" 100 200");
}

void WebHighlightDialog::add_ok_button() {
  auto* buttons = new QDialogButtonBox;
  layout_->addSpacing(8);
  layout_->addWidget(buttons);
  buttons->addButton(ui_text("OK", "确定").in(language_), QDialogButtonBox::AcceptRole)
      ->setDefault(true);
  connect(buttons, &QDialogButtonBox::accepted, this, &WebHighlightDialog::apply_changes);
}

void WebHighlightDialog::closeEvent(QCloseEvent* event) {
  QDialog::closeEvent(event);
  if (!event->spontaneous()) return;  // "cancel" was said, which only hides the window
  emit highlight_unwanted();
  is_on_ = false;
  if (checkbox_->isChecked())
    emit noted(ui_text("Web highlight is off: the window was closed without “OK”.",
                       "网页高亮已关闭：窗口不是用“确定”关闭的。"));
  checkbox_->setChecked(false);
}

void WebHighlightDialog::keyPressEvent(QKeyEvent* event) {
  const bool is_return = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (is_return && focusWidget() == coords_input_) return move_dialog_to_coords();
  QDialog::keyPressEvent(event);
}

Result<HighlightParameters> WebHighlightDialog::get_updated_values() const {
  const Result<ScoredKeywords> keywords = keywords_table_->keywords();
  if (!keywords) return Error{keywords.error()};
  return HighlightParameters{{*keywords, banned_list_->words(), confidential_list_->words()},
                             checkbox_->isChecked()};
}

void WebHighlightDialog::apply_changes() {
  const Result<HighlightParameters> parameters = get_updated_values();
  if (!parameters) return show_warning(parameters.error(), language_, this);
  const bool has_words = !parameters->words.isEmpty();
  const bool was_on = std::exchange(is_on_, parameters->enable_highlight && has_words);
  if (is_on_)
    emit highlight_wanted(parameters->words);
  else
    emit highlight_unwanted();
  accept();
  if (is_on_ || was_on) return;
  if (parameters->enable_highlight)
    emit noted(
        ui_text("No word is marked yet: the lists are empty.", "尚未标记任何词：列表是空的。"));
  else if (has_words)
    emit noted(ui_text("No word is marked yet: “Enable Web Highlight” is not ticked.",
                       "尚未标记任何词：未勾选“启用网页高亮”。"));
}

void WebHighlightDialog::save_parameters() {
  const Result<HighlightParameters> parameters = get_updated_values();
  if (!parameters) return show_warning(parameters.error(), language_, this);
  const QString proposed = current_config_name_.isEmpty()
                               ? ui_text("default_config", "默认配置").in(language_)
                               : current_config_name_;
  const QInputDialog* prompt =
      ask_for_text(ui_text("Save Configuration", "保存配置"),
                   ui_text("Enter a name for this configuration:", "输入此配置的名称:"), proposed,
                   language_, this);
  connect(prompt, &QInputDialog::textValueSelected, this,
          [this, parameters = *parameters](const QString& text) {
            const QString name = in_one_line(text);
            if (!name.isEmpty()) save_as(name, parameters);
          });
  connect(prompt, &QDialog::rejected, this, [this] {
    show_message(QMessageBox::Information, ui_text("Save Cancelled", "保存取消"),
                 ui_text("Configuration save cancelled.", "配置保存已取消。"), language_, this);
  });
}

void WebHighlightDialog::save_as(const QString& name, HighlightParameters parameters) {
  current_config_name_ = name;
  parameters.position = std::optional(score_place_());
  in_background(
      this,
      [=, config_dir = config_dir_] {
        return write_highlight_parameters(parameters, config_dir, name);
      },
      [this](const Result<QString>& path) {
        if (!path)
          return show_error(ui_text("Failed to save configuration:\n", "保存配置失败:\n"),
                            path.error());
        show_message(
            QMessageBox::Information, ui_text("Success", "成功"),
            ui_text("Configuration saved successfully to:\n%1", "配置保存成功到:\n%1").arg(*path),
            language_, this);
      });
}

void WebHighlightDialog::load_parameters() {
  QDir().mkpath(config_dir_);  // or the user is shown another folder
  auto* dialog =
      new QFileDialog(this, ui_text("Load Configuration", "加载配置").in(language_), config_dir_,
                      ui_text("Highlight Config Files (*.json);;All Files (*)",
                              "高亮配置文件 (*.json);;所有文件 (*)")
                          .in(language_));
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setFileMode(QFileDialog::ExistingFile);
  connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
    in_background(
        this, [path] { return read_highlight_parameters(path); },
        [this](const Result<std::optional<HighlightParameters>>& parameters) {
          if (!parameters) return show_load_error(parameters.error());
          if (*parameters) show_values(**parameters);
        });
  });
  dialog->open();
}

void WebHighlightDialog::show_values(const HighlightParameters& parameters) {
  keywords_table_->set_keywords(parameters.words.keywords);
  banned_list_->set_words(parameters.words.banned_keywords);
  confidential_list_->set_words(parameters.words.confidential_keywords);
  checkbox_->setChecked(parameters.enable_highlight);
  if (!parameters.position) return show_load_error(parameters.position.error());
  if (*parameters.position) emit score_moved(**parameters.position);
}

void WebHighlightDialog::show_load_error(const UiText& reason) {
  show_error(ui_text("An unexpected error occurred during load:\n", "加载时发生意外错误:\n"),
             reason);
}

void WebHighlightDialog::show_error(const UiText& text, const UiText& reason) {
  show_message(QMessageBox::Critical, ui_text("Error", "错误"),
               {text.english + reason.english, text.chinese + reason.chinese}, language_, this);
}

void WebHighlightDialog::move_dialog_to_coords() {
  const auto refuse = [this](QMessageBox::Icon icon, const UiText& problem) {
    show_message(icon, ui_text("Input Error", "输入错误"), problem, language_, this);
  };
  const QString text = strip(coords_input_->text());
  if (text.isEmpty())
    return refuse(QMessageBox::Warning, ui_text("Please enter coordinates in the format X Y.",
                                                "请输入坐标，格式为 X Y。"));
  const QStringList parts = text.split(' ');
  if (parts.size() != 2)
    return refuse(QMessageBox::Warning, ui_text("Needs exactly two space-separated values (X Y).",
                                                "需要正好两个空格分隔的值 (X Y)。"));
  int place[2];
  for (int i = 0; i < 2; ++i) {
    const std::optional<qint64> number = read_integer(parts[i]);
    if (!number || !std::in_range<int>(*number))
      return refuse(
          QMessageBox::Critical,
          ui_text("Invalid coordinate format. Ensure X and Y are integers.\nDetails: “%1”",
                  "坐标格式无效。请确保 X 和 Y 是整数。\n详情: “%1”")
              .arg(parts[i]));
    place[i] = int(*number);
  }
  emit score_moved({place[0], place[1]});
}
