#include "run/project_runner_dock.h"

#include <QKeyEvent>
#include <QTextEdit>
#include <QVBoxLayout>

#include "canvas/widgets/bar_button.h"
#include "canvas/widgets/wrapping_layout.h"
#include "run/console/dock_height.h"
#include "run/console/password_line.h"
#include "run/debugger/debugger.h"
#include "run/programs/project_runner.h"

ProjectRunnerDock::ProjectRunnerDock(ProjectRunner& runner, Debugger& debugger,
                                     const UserSettings& settings)
    : QDockWidget(ui_text("Run", "运行").in(settings.language)),
      AI_suggestions_button(make_bar_button(ui_text("AI Codes", "AI 代码").in(settings.language))),
      runner_(runner),
      input_line_(new QLineEdit) {
  auto* content = new QWidget;
  setWidget(content);
  auto* column = new QVBoxLayout(content);
  auto* buttons = new WrappingLayout;
  column->addLayout(buttons);
  column->addWidget(input_line_);

  const auto add = [&](const UiText& text, auto* receiver, auto operation, const QIcon& icon = {}) {
    QPushButton* button = make_bar_button(text.in(settings.language));
    buttons->addWidget(button);
    button->setIcon(icon);
    connect(button, &QPushButton::clicked, receiver, operation);
  };
  const QIcon run(":/icons/run.svg");
  add(ui_text("Run Project 31", "运行项目 31"), &runner, &ProjectRunner::run_folder_project, run);
  add(ui_text("Run File", "运行当前文件"), &runner, &ProjectRunner::run_current_file_project, run);
  add(ui_text("Run Other 33", "运行其他项目 33"), &runner,
      &ProjectRunner::select_and_run_other_py_project);
  add(ui_text("Stop", "停止"), &runner, &ProjectRunner::stop, QIcon(":/icons/stop.svg"));
  add(ui_text("Trace Parameters 34", "追踪参数 34"), &runner.trace, &RunTrace::get_trace_paremeter);
  add(ui_text("Clear Trace 35", "清除追踪记录 35"), &runner.trace, &RunTrace::clear_trace_record);
  add(ui_text("Print Trace 36", "打印追踪记录 36"), &runner, &ProjectRunner::print_trace_record);
  add(
      ui_text("Debug 37", "调试 37"), &debugger, [&debugger] { debugger.debug_current_file(); },
      QIcon(":/icons/breakpoint.svg"));

  AI_suggestions_button->setObjectName("AI_suggestions_button");
  buttons->addWidget(AI_suggestions_button);

  connect(this, &QDockWidget::visibilityChanged, this, &ProjectRunnerDock::share_height);
  connect(&runner, &ProjectRunner::running_changed, this,
          [this, title = windowTitle()](const QString& file_name) {
            setWindowTitle(file_name.isEmpty() ? title : title + ": " + file_name);
          });
  connect(&runner, &ProjectRunner::password_wanted, input_line_,
          [this](bool is_wanted) { hide_password(*input_line_, is_wanted); });
  input_line_->setPlaceholderText(
      ui_text("Input for the running program", "给正在运行的程序输入").in(settings.language));
  input_line_->installEventFilter(this);
  setFocusProxy(input_line_);
  connect(input_line_, &QLineEdit::returnPressed, this, [this] {
    if (runner_.write_line(input_line_->text())) input_line_->clear();
  });
}

void ProjectRunnerDock::resizeEvent(QResizeEvent* event) {
  QDockWidget::resizeEvent(event);
  fit_content();
}

// Docks do not ask how high their content is when its buttons break into two rows.
void ProjectRunnerDock::fit_content() {
  widget()->setFixedHeight(widget()->heightForWidth(widget()->width()));
}

// The dock in front of it may be higher.
void ProjectRunnerDock::share_height(bool is_in_front) {
  if (!is_in_front) return widget()->setMaximumHeight(QWIDGETSIZE_MAX);
  fit_content();
  layout()->activate();
  set_dock_height(*this, minimumHeight());
}

void ProjectRunnerDock::take_answers_from(QTextEdit& output) {
  output.installEventFilter(this);
  // What an input method composes can't move on to the line: whoever clicks there is there at once.
  output.viewport()->installEventFilter(this);
  output_ = &output;
}

bool ProjectRunnerDock::eventFilter(QObject* receiver, QEvent* event) {
  if (output_ && receiver == output_->viewport()) {
    if (event->type() == QEvent::MouseButtonRelease && !output_->textCursor().hasSelection() &&
        runner_.is_running() && input_line_->isVisible()) {
      input_line_->activateWindow();  // the console can float
      input_line_->setFocus();
    }
    return false;
  }
  if (event->type() != QEvent::KeyPress) return QDockWidget::eventFilter(receiver, event);
  const auto* key = static_cast<const QKeyEvent*>(event);
  if (receiver != input_line_) {
    const bool is_text = !key->text().isEmpty() && key->text().front().isPrint();
    if (!is_text || !runner_.is_running() || !input_line_->isVisible()) return false;
    input_line_->activateWindow();  // the console can float
    input_line_->setFocus();
    QCoreApplication::sendEvent(input_line_, event);
    return true;
  }
  // As in a terminal, Control+D in an empty line ends the input.
  if (!input_line_->text().isEmpty()) return false;
  if (key->key() != Qt::Key_D || key->modifiers() != Qt::ControlModifier) return false;
  runner_.close_input();
  return true;
}
