#include "run/debugger/debugger_panel.h"

#include <QGuiApplication>
#include <QSplitter>
#include <QVBoxLayout>

#include "canvas/widgets/bar_button.h"
#include "canvas/widgets/wrapping_layout.h"
#include "run/console/console_text.h"
#include "run/console/dock_height.h"
#include "run/console/password_line.h"
#include "run/debugger/debugger.h"
#include "run/debugger/variables_tree.h"

namespace {

using State = DebugSession::State;

constexpr int least_height = 260;  // at first; for some lines of output and variables

}  // namespace

DebuggerPanel::DebuggerPanel(Debugger& debugger, CanvasHost& host)
    : QDockWidget(ui_text("Debugger", "调试器").in(host.state.language)),
      output_text(new ConsoleText(host.state.language)),
      command_input(new QLineEdit),
      variablesTree(new VariablesTree(host.state.language)),
      debugger_(debugger),
      host_(host) {
  setup_ui();
  connect_signals();
}

void DebuggerPanel::setup_ui() {
  auto* content = new QWidget;
  auto* column = new QVBoxLayout(content);
  auto* views = new QSplitter;
  views->setChildrenCollapsible(false);
  views->addWidget(output_text);
  views->addWidget(variablesTree);
  column->addWidget(views, 1);
  column->addWidget(command_input);
  command_input->setPlaceholderText(
      ui_text("While the program is paused: Python code. While it runs: its input",
              "程序暂停时：Python代码；程序运行时：给它的输入")
          .in(host_.state.language));
  column->addLayout(make_buttons());
  setWidget(content);
  setFocusProxy(command_input);
  fit_content();
}

QLayout* DebuggerPanel::make_buttons() {
  auto* buttons = new WrappingLayout;
  const auto add = [&](const UiText& text, const std::function<bool()>& is_useful, auto operation) {
    QPushButton* button = make_bar_button(text.in(host_.state.language));
    buttons->addWidget(button);
    connect(button, &QPushButton::clicked, this, operation);
    buttons_.emplace_back(button, is_useful);
  };
  const auto in_state = [this](State state) {
    return [this, state] { return debugger_.state() == state; };
  };
  const auto is_paused = in_state(State::Paused);
  const auto is_running = in_state(State::Running);
  add(ui_text("Run Code", "运行代码"), in_state(State::Attached),
      [this] { say_why_not(debugger_.start_debugging_run()); });
  add(
      ui_text("Clear All Breakpoints", "清除所有断点"),
      [this] { return debugger_.has_breakpoints(); },
      [this] { debugger_.clear_all_breakpoints(); });
  add(
      ui_text("Send Command", "发送命令"), [=] { return is_paused() || is_running(); },
      [this] { send_command(); });
  add(ui_text("Continue to Next Breakpoint", "执行到下个断点"), is_paused,
      [this] { say_why_not(debugger_.continue_execution()); });
  add(ui_text("Step Over (Don't enter function)", "单步执行(不进入函数)"), is_paused,
      [this] { say_why_not(debugger_.step_over()); });
  add(ui_text("Step Into (Enter function)", "单步执行(进入函数)"), is_paused,
      [this] { say_why_not(debugger_.step_into()); });
  add(ui_text("Step Out of Function", "跳出函数"), is_paused,
      [this] { say_why_not(debugger_.step_out()); });
  add(
      ui_text("Restart Debugging", "重新开始调试"), [this] { return debugger_.can_restart(); },
      [this] { say_why_not(debugger_.restart_debug()); });
  add(
      ui_text("Exit Debugging", "退出调试"), [this] { return debugger_.in_debugging; },
      [this] { debugger_.close_process(); });
  return buttons;
}

void DebuggerPanel::connect_signals() {
  connect(this, &QDockWidget::visibilityChanged, this, &DebuggerPanel::share_height);
  button_timer_.setSingleShot(true);
  connect(&button_timer_, &QTimer::timeout, this, &DebuggerPanel::update_buttons);
  connect(&debugger_, &Debugger::state_changed, this, [this] {
    if (debugger_.state() == State::Running) return button_timer_.start(step_patience);
    button_timer_.stop();
    update_buttons();
  });
  update_buttons();
  connect(command_input, &QLineEdit::returnPressed, this, &DebuggerPanel::send_command);
  const auto hide_answer = [this] { hide_password(*command_input, debugger_.awaits_password()); };
  connect(&debugger_, &Debugger::printed, command_input, hide_answer);
  connect(&debugger_, &Debugger::state_changed, command_input, hide_answer);
  connect(&debugger_, &Debugger::noted, output_text, &ConsoleText::write_note);
  connect(&debugger_, &Debugger::told, output_text,
          [this](const QString& line) { output_text->write_lines(line, strong_text_color); });
  connect(&debugger_, &Debugger::printed, output_text,
          qOverload<const PrintedText&>(&ConsoleText::write));
  connect(&debugger_, &Debugger::paused, variablesTree, &VariablesTree::show_scopes);
  connect(&debugger_, &Debugger::variables_told, variablesTree, &VariablesTree::show_variables);
  connect(&debugger_, &Debugger::values_changed, variablesTree, &VariablesTree::renew);
  connect(&debugger_, &Debugger::continued, variablesTree, &VariablesTree::forget_values);
  connect(variablesTree, &VariablesTree::variables_wanted, &debugger_, &Debugger::get_variables);
}

// The text stays for another time; what is typed next takes its place.
void DebuggerPanel::send_command() {
  say_why_not(debugger_.send_command(command_input->text()));
  command_input->selectAll();
}

void DebuggerPanel::update_buttons() {
  for (const auto& [button, is_useful] : buttons_) {
    // The toolkit would give the keyboard to another button, and the next blank would press it.
    if (!is_useful() && window()->focusWidget() == button) command_input->setFocus();
    button->setEnabled(is_useful());
  }
}

void DebuggerPanel::say_why_not(const UiText& reason) {
  if (reason != UiText()) host_.show_message(this, reason, 2000);
}

void DebuggerPanel::closeEvent(QCloseEvent* event) {
  debugger_.close_process();
  QDockWidget::closeEvent(event);
}

void DebuggerPanel::resizeEvent(QResizeEvent* event) {
  QDockWidget::resizeEvent(event);
  fit_content();
  const bool is_dragged = QGuiApplication::mouseButtons().testFlag(Qt::LeftButton);
  if (is_in_front_ && is_dragged) height_in_front_ = height();
}

// Docks behind one another share one height, and the highest content would count.
void DebuggerPanel::fit_content() {
  QWidget& content = *widget();
  content.setMaximumHeight(is_in_front_ ? QWIDGETSIZE_MAX : 1);
  content.setMinimumHeight(is_in_front_ ? content.layout()->minimumHeightForWidth(content.width())
                                        : 1);
}

void DebuggerPanel::share_height(bool is_in_front) {
  if (!is_in_front && !is_in_front_) return;
  if (!is_in_front) height_in_front_ = height();
  is_in_front_ = is_in_front;
  const int height_left = height_in_front_;
  fit_content();
  layout()->activate();  // or the main window would still take the old content into account
  height_in_front_ = height_left;  // the mouse button may be down on the dock's tab
  take_height();
}

void DebuggerPanel::take_height() {
  if (is_in_front_)
    set_dock_height(*this, height_in_front_ > 0 ? height_in_front_
                                                : std::max(window()->height() / 3, least_height));
}
