#include "run/console/console_dock.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMainWindow>
#include <QSettings>

#include "canvas/widgets/bar_button.h"
#include "canvas/widgets/wrapping_layout.h"
#include "run/console/dock_height.h"
#include "run/console/text_search.h"
#include "run/processes/child_program.h"

namespace {

// The ground is the theme's, or buttons would not change under the pointer.
constexpr char console_style[] = R"(
QWidget { color: white; }
QTextBrowser { background-color: #000000; }
QTextBrowser QScrollBar::handle:vertical { background: red; min-height: 20px; border-radius: 6px; }
QLineEdit { background-color: #4f4f4f; outline: none; padding-left: 10px; }
)";

constexpr int three_lines = 56;
constexpr int traceback_height = 240;  // of the dock, for an error in a called function

constexpr char geometry_key[] = "ConsoleOutputWindow/geometry";
constexpr char floating_key[] = "ConsoleOutputWindow/floating";
QSettings window_settings() { return QSettings("dromble_video", "MyApp"); }

ChildProgram::Command shell_command(const QString& command, const QString& folder) {
  ChildProgram::Command shell{.program = "zsh", .arguments = {"-c", command}, .folder = folder};
  shell.environment.insert("TERM", "dumb");  // the console knows few of a terminal's commands
  const QString home = shell.environment.value("HOME");
  if (!home.isEmpty())  // before the others, so that the user's own choice of a Python holds
    shell.environment.insert("PATH", home + "/.pyenv/shims:" + shell.environment.value("PATH"));
  return shell;
}

}  // namespace

ConsoleOutputDock::ConsoleOutputDock(const UserSettings& settings, const QString& window_name)
    : console_output(new ConsoleText(settings.language)),
      search_line_edit(new QLineEdit),
      terminal_command_button(
          make_bar_button(ui_text("Terminal Command", "终端命令").in(settings.language))),
      clear_button(make_bar_button(ui_text("Clear", "清空").in(settings.language))),
      language_(settings.language),
      has_floated_(window_settings().value(floating_key).toBool()) {
  setWindowTitle(window_name);
  setAttribute(Qt::WA_ShowWithoutActivating);  // a program can start by itself
  setStyleSheet(console_style);
  search_line_edit->setMinimumWidth(70);
  search_line_edit->setPlaceholderText(
      ui_text("Command or text to find", "命令或要查找的文字").in(language_));
  auto* content = new QWidget;
  auto* column = new QVBoxLayout(content);
  column->addLayout(make_controls());
  column->addWidget(console_output);
  console_output->setMinimumHeight(three_lines);
  setWidget(content);
  setFocusProxy(console_output);
  // When the window of a floating console becomes active, the first one gets the keys.
  setTabOrder(search_line_edit, terminal_command_button);
}

QLayout* ConsoleOutputDock::make_controls() {
  auto* search = new TextSearch(console_output);
  auto* search_layout = new WrappingLayout;
  const auto add = [&](QPushButton* button, auto* receiver, auto operation) {
    search_layout->addWidget(button);
    connect(button, &QPushButton::clicked, receiver, operation);
  };
  const auto perform_search = [this, search] { search->perform_search(search_line_edit->text()); };
  connect(search_line_edit, &QLineEdit::returnPressed, search, perform_search);

  const auto add_new = [&](const UiText& text, auto operation) {
    add(make_bar_button(text.in(language_)), search, operation);
  };
  add(terminal_command_button, this, &ConsoleOutputDock::run_command);
  search_layout->addWidget(search_line_edit);
  add_new(ui_text("Search", "搜索"), perform_search);
  add_new(ui_text("Previous", "上一个"), &TextSearch::find_previous);
  add_new(ui_text("Next", "下一个"), &TextSearch::find_next);
  add_new(ui_text("Clear Highlights", "清除高亮"), &TextSearch::dis_highlight_matched_text);
  add(clear_button, console_output.data(), &ConsoleText::clear_content);

  auto* result_label = new QLabel(ui_text("0 matches", "0个匹配").in(language_));
  search_layout->addWidget(result_label);
  connect(search, &TextSearch::match_shown, result_label, [this, result_label](int number, int of) {
    const UiText text = ui_text("Current match %1/%2 of matches", "当前第%1/%2个匹配");
    result_label->setText(text.arg(QString::number(number), QString::number(of)).in(language_));
    fit_content();
  });
  return search_layout;
}

void ConsoleOutputDock::run_command() {
  search_line_edit->setFocus();  // for the next one, also when the button was pressed by a key
  const QString command = search_line_edit->text();
  if (command.trimmed().isEmpty()) return;
  if (console_output) console_output->show_end();  // the user may have scrolled back
  if (execute_command(command)) search_line_edit->clear();
}

bool ConsoleOutputDock::execute_command(const QString& command) {
  if (!console_output) return false;
  const auto note = [this](const UiText& text) { console_output->write_note(text.in(language_)); };
  if (command_ && command_->is_running()) {
    note(ui_text("A command is still running. \"Stop\" ends it.",
                 "仍有命令在运行。按“停止”即可结束它。"));
    return false;
  }
  console_output->write_note("\n$ " + command);
  command_ = new ChildProgram(this);
  connect(command_, &ChildProgram::printed, console_output,
          [this](const ProgramOutput& output) { console_output->write(output.text); });
  connect(command_, &ChildProgram::failed, console_output, [=, this](const QString& reason) {
    note(ui_text("Could not start the shell: %1", "无法启动 shell：%1").arg(reason));
    if (search_line_edit->text().isEmpty()) search_line_edit->setText(command);
  });
  connect(command_, &ChildProgram::finished, this, &ConsoleOutputDock::command_finished);
  command_->start(shell_command(command, folder_));
  return true;
}

void ConsoleOutputDock::close_processes() {
  for (ChildProgram* command : findChildren<ChildProgram*>()) command->end();
  emit processes_closing();
}

void ConsoleOutputDock::reDockConsoleWindow(QDockWidget* run_code_window) {
  auto* main_window = qobject_cast<QMainWindow*>(parentWidget());
  if (!main_window) return;
  setFloating(false);
  main_window->addDockWidget(Qt::BottomDockWidgetArea, this);
  main_window->addDockWidget(Qt::BottomDockWidgetArea, run_code_window);
  main_window->splitDockWidget(this, run_code_window, Qt::Vertical);
}

// The place of a docked console is the main window's business, but it forgets the height.
void ConsoleOutputDock::keep_place() {
  if (isHidden()) return;
  if (!features().testFlag(DockWidgetFloatable)) return;  // built into a window: another's place
  if (!isFloating()) docked_height_ = height();
  if (!isFloating() && !has_floated_) return;
  has_floated_ = isFloating();
  QSettings settings = window_settings();
  settings.setValue(floating_key, has_floated_);
  if (has_floated_) settings.setValue(geometry_key, saveGeometry());
}

void ConsoleOutputDock::setVisible(bool visible) {
  const bool comes_up = visible && !isVisible();
  if (!visible) keep_place();
  QDockWidget::setVisible(visible);
  if (!comes_up) return;
  if (isFloating()) restoreGeometry(window_settings().value(geometry_key).toByteArray());
  auto* main_window = qobject_cast<QMainWindow*>(parentWidget());
  if (!main_window || isFloating()) return;
  main_window->resizeDocks({this}, {wanted_height()}, Qt::Vertical);
}

int ConsoleOutputDock::wanted_height() const {
  return docked_height_ > 0 ? docked_height_ : std::max(window()->height() / 3, traceback_height);
}

void ConsoleOutputDock::take_height() {
  auto* main_window = qobject_cast<QMainWindow*>(parentWidget());
  const int wanted = wanted_height();
  if (!main_window || isFloating() || height() >= wanted) return;
  grow_window(*main_window, wanted - height());
  main_window->resizeDocks({this}, {wanted}, Qt::Vertical);
}

void ConsoleOutputDock::closeEvent(QCloseEvent* event) {
  close_processes();
  QDockWidget::closeEvent(event);
}

void ConsoleOutputDock::resizeEvent(QResizeEvent* event) {
  QDockWidget::resizeEvent(event);
  fit_content();
}

// Docks do not ask how high their content is when its buttons break into two rows.
void ConsoleOutputDock::fit_content() {
  widget()->setMinimumHeight(widget()->layout()->minimumHeightForWidth(widget()->width()));
}

void ConsoleOutputDock::enterEvent(QEnterEvent* event) {
  QDockWidget::enterEvent(event);
  emit pointer_entered();
}
