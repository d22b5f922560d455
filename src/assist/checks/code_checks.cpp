#include "assist/checks/code_checks.h"

#include "analysis/python/python_syntax.h"
#include "assist/checks/lint_report.h"
#include "assist/checks/pylint.h"
#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/editing/scene_saving.h"

namespace {

using std::chrono_literals::operator""ms;

using CheckFindings = Result<std::optional<QList<SyntaxTip>>>;

CheckFindings parse_code(const QString& text) {
  const Result<std::optional<SyntaxError>> error = find_syntax_error(text);
  if (!error) return Error{error.error()};
  QList<SyntaxTip> tips;
  if (*error) tips += SyntaxTip{(*error)->lineno.value_or(1), true, (*error)->message};
  return std::optional(tips);
}

CheckFindings lint_code(const LintJob& job, const std::atomic<bool>& is_outdated) {
  const Result<QString> program = find_pylint();
  if (!program) return Error{program.error()};
  const Result<std::optional<SyntaxError>> error = find_syntax_error(job.text);
  if (is_outdated || (error && *error)) return std::optional<QList<SyntaxTip>>();
  const Result<QString> report = run_pylint(*program, job, is_outdated);
  if (!report) return Error{report.error()};
  QList<SyntaxTip> tips;
  for (const LintTip& tip : parse_lint_output(*report)) {
    if (tip.tip_type == "E0001") {
      // The user's Python may well read a module that pylint's can't.
      if (tip.info.contains("Cannot import")) continue;
      return Error{
          ui_text("Only syntax errors are found: pylint runs under another Python, which "
                  "can't read this file.",
                  "只能找到语法错误：pylint 使用的 Python 版本无法读取此文件。")};
    }
    const bool is_error = tip.tip_type.startsWith('E') || tip.tip_type.startsWith('F');
    if (is_error || tip.tip_type.startsWith('W'))
      tips += SyntaxTip{tip.line_number, is_error, tip.info.sliced(tip.tip_type.size()).trimmed(),
                        tip.tip_type};
  }
  return std::optional(tips);
}

}  // namespace

CodeChecks::CodeChecks(CanvasHost& host) : host_(host) {
  pylint_thread_.setMaxThreadCount(1);
  for (const auto& [pause, length, check] : {std::tuple(&typing_pause_, 220ms, Check::Parser),
                                             std::tuple(&written_pause_, 400ms, Check::Pylint)}) {
    pause->setSingleShot(true);
    pause->setInterval(length);
    connect(pause, &QTimer::timeout, this, [this, check] { look(check); });
  }
}

CodeChecks::~CodeChecks() { *is_outdated_ = true; }

void CodeChecks::follow(CanvasScene& scene) {
  if (scene_ != &scene) {
    if (scene_) scene_->saving().disconnect(this);
    leave_text();
    scene_ = &scene;
    connect(&scene.saving(), &SceneSaving::text_changed, this, [this] {
      leave_text();
      looks_.removeIf([this](const Look& look) {  // other files can import this one
        return look.scene == scene_ || look.check == Check::Pylint;
      });
      written_pause_.stop();
      typing_pause_.start();
    });
    connect(&scene.saving(), &SceneSaving::file_written, this, [this] { written_pause_.start(); });
  }
  typing_pause_.start();
  written_pause_.start();
}

void CodeChecks::leave_text() {
  *is_outdated_ = true;
  is_outdated_ = std::make_shared<std::atomic<bool>>(false);
  begun_.clear();
}

void CodeChecks::look(Check check) {
  if (!scene_ || scene_->kind() != CanvasKind::Code || begun_.contains(check)) return;
  const LintJob job{scene_->pyfile_path, scene_->document().text(), host_.state.folder_path};
  if (check == Check::Pylint && job.file_path.isEmpty()) return;
  begun_ += check;
  const Look look{scene_, check, qHashMulti(0, scene_->load_number, job.text)};
  if (looks_.contains(look)) return;
  const auto work = [check, job, is_outdated = is_outdated_] {
    return check == Check::Parser ? parse_code(job.text) : lint_code(job, *is_outdated);
  };
  const auto done = [this, look, is_outdated = is_outdated_](const Findings& findings) {
    if (!*is_outdated && look.scene) take(look, findings);
  };
  in_background(this, work, done, check == Check::Parser ? waiting_threads() : pylint_thread_);
}

void CodeChecks::take(const Look& look, const Findings& findings) {
  if (findings && !*findings) return;
  looks_.removeIf([&look](const Look& old) {
    return !old.scene || (old.scene == look.scene && old.check == look.check);
  });
  const std::optional<UiText> old_missing = missing_check();
  if (findings) {
    looks_ += look;
    missing_.remove(look.check);
  } else {
    begun_.remove(look.check);  // it can work the next time
    missing_[look.check] = findings.error();
  }
  look.scene->syntax_tips().set_tips(look.check, findings ? **findings : QList<SyntaxTip>());
  if (missing_check() != old_missing) host_.tips_changed(*look.scene);
}

std::optional<UiText> CodeChecks::missing_check() const {
  return missing_.isEmpty() ? std::nullopt : std::optional(missing_.first());
}

void CodeChecks::close(QDeadlineTimer deadline) {
  if (scene_) scene_->saving().disconnect(this);
  scene_ = nullptr;
  leave_text();
  pylint_thread_.waitForDone(int(deadline.remainingTime()));
}
