#include "shell/ai/ai_area_dock.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "base/text_files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/conversation.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/scene_saving.h"
#include "shell/ai/ai_area_bars.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/look/code_width.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"
#include "shell/look/name_dialog.h"

namespace {

constexpr int least_area_width = 300;
constexpr int first_area_width = 520;
constexpr int code_beside_area = 500;

}  // namespace

AiAreaDock::AiAreaDock(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host,
                       Messenger& messenger, NameDialog& name_dialog,
                       const std::function<QWidget*()>& make_bottom_bar)
    : notes(window, host.state.language,
            [this] {
              show_dock(true);
              return file_canvas_widget2_;
            }),
      window_(window),
      host_(host),
      messenger_(messenger),
      name_dialog_(name_dialog),
      make_bottom_bar_(make_bottom_bar) {
  connect(menu_bar.view_menu, &QMenu::aboutToShow, this,
          [this, &menu_bar] { menu_bar.ai_area_action->setChecked(!panes_in_sight().isEmpty()); });
  connect(menu_bar.ai_area_action, &QAction::triggered, this, &AiAreaDock::show_dock);
}

AiAreaDock::~AiAreaDock() {
  notes.leave_area();
  delete file_dock_widget2_;  // its canvas needs what it talks to
}

void AiAreaDock::make_dock() {
  const Language language = host_.state.language;
  file_canvas_widget2_ = new CanvasWidget(host_, CanvasKind::AiArea);
  top_bar_ = new AiAreaTopBar(language);
  bottom_bar_ = make_bottom_bar_();
  connect_top_bar();
  show_while_empty(text_while_empty_);

  auto* content = new QWidget;
  content->setMinimumWidth(least_area_width);
  auto* column = new QVBoxLayout(content);
  column->setContentsMargins(0, 0, 0, 0);
  column->setSpacing(0);
  column->addWidget(top_bar_);
  column->addWidget(file_canvas_widget2_, 1);
  column->addWidget(bottom_bar_);

  file_dock_widget2_ = new QDockWidget(&window_);
  name_dock({});
  file_dock_widget2_->setObjectName("AiArea");
  file_dock_widget2_->setWidget(content);
  file_canvas_widget2_->setFocusProxy(file_canvas_widget2_->canvas_view());
  file_dock_widget2_->hide();
  window_.addDockWidget(Qt::RightDockWidgetArea, file_dock_widget2_);
}

void AiAreaDock::connect_top_bar() {
  const auto on_click = [this](const QPushButton* button, auto operation) {
    connect(button, &QPushButton::clicked, this, operation);
  };
  on_click(top_bar_->left_button, [this] { go_left_history_for_ai_area(); });
  on_click(top_bar_->right_button, [this] { go_right_history_for_ai_area(); });
  on_click(top_bar_->save_button, [this] { save_all_ai_lines(); });
  on_click(top_bar_->clear_button, [this] {
    show_text({});
    if (scene().hasFocus()) scene().placer().enter_text();  // for the next question
  });
  // A text that somebody writes is newer than all in the history.
  connect(&scene().saving(), &SceneSaving::text_changed, top_bar_, [this] {
    top_bar_->left_button->setEnabled(!ai_area_history_.is_empty());
    top_bar_->right_button->setEnabled(false);
  });
  connect(file_canvas_widget2_, &QWidget::windowTitleChanged, this, &AiAreaDock::name_dock);
  show_place_in_history();
}

void AiAreaDock::name_dock(const QString& file) {
  const UiText title =
      file.isEmpty() ? ui_text("AI Area", "AI区") : ui_text("AI Area: %1", "AI区：%1").arg(file);
  file_dock_widget2_->setWindowTitle(title.in(host_.state.language));
}

void AiAreaDock::show_dock(bool shows) {
  if (!file_dock_widget2_) make_dock();
  if (!shows) return file_dock_widget2_->hide();
  if (file_dock_widget2_->isHidden()) {
    const int code_width = window_.findChild<CanvasMdiArea*>()->width();
    keep_width_for_code(window_, code_width, least_area_width);
    const int old_width = file_dock_widget2_->width();
    const int width = old_width > least_area_width ? old_width : first_area_width;
    const int most = std::max(code_width - code_beside_area, least_area_width);
    file_dock_widget2_->show();
    window_.resizeDocks({file_dock_widget2_}, {std::min(width, most)}, Qt::Horizontal);
  }
  file_dock_widget2_->raise();
}

CanvasScene& AiAreaDock::scene() {
  if (!file_canvas_widget2_) make_dock();
  return *file_canvas_widget2_->canvas_scene();
}

QList<QWidget*> AiAreaDock::panes_in_sight() const {
  const bool is_in_sight = file_dock_widget2_ && !file_dock_widget2_->visibleRegion().isEmpty();
  if (!is_in_sight) return {};
  return {file_canvas_widget2_, bottom_bar_};
}

void AiAreaDock::show_while_empty(const UiText& text) {
  text_while_empty_ = text;
  if (!file_canvas_widget2_) return;
  file_canvas_widget2_->canvas_view()->empty_text = text.in(host_.state.language);
  scene().update();
}

void AiAreaDock::add_lines_for_ai_scene(const QString& text) {
  leave_file([this, text] {
    // A question about a file begins with its text, and is no part of it.
    if (!scene().pyfile_path.isEmpty()) scene().saving().take_file({}, {});
    show_dock(true);
    ::add_lines_for_ai_scene(scene(), lead_to_question(scene()) + text);
  });
}

void AiAreaDock::show_text(const QString& text) {
  leave_file([this, text] {
    // That of a file is on disk.
    if (scene().pyfile_path.isEmpty()) ai_area_history_.save(ai_area_text(scene()));
    replace_text(text);
  });
}

void AiAreaDock::show_file(const QString& path, const QString& text) {
  if (path == scene().pyfile_path) return show_dock(true);  // perhaps with changes
  leave_file([this, path, text] {
    show_text(text);
    show_dock(true);
    scene().saving().take_file(path, text);
  });
}

void AiAreaDock::follow_files(const QString& old_path, const QString& new_path) {
  if (!file_canvas_widget2_) return;
  const QString path = scene().pyfile_path;
  if (path.isEmpty() || !is_path_inside_folder(old_path, path)) return;
  if (new_path.isEmpty())
    scene().saving().take_file({}, {});  // deleted; the text stays here
  else
    scene().saving().follow_file(path_after_move(path, old_path, new_path));
}

bool AiAreaDock::has_unsaved_file() {
  const QDeadlineTimer patience(500);  // the window stands still
  return file_canvas_widget2_ && !scene().saving().save_before_closing(patience);
}

void AiAreaDock::leave_file(const std::function<void()>& leave) {
  if (!has_unsaved_file()) return leave();
  show_dock(true);  // the question is about what stands there
  const UiText question = ui_text("%1 hasn't been saved. Do you want to save it first?",
                                  "%1 尚未保存。离开前要保存吗？")
                              .arg(QFileInfo(scene().pyfile_path).fileName());
  file_canvas_widget2_->ask_before_leaving(question, [this, leave] {
    if (has_unsaved_file()) scene().saving().take_file({}, {});  // and so goes into the history
    leave();
  });
}

void AiAreaDock::replace_text(const QString& text) {
  if (!text.isEmpty()) show_dock(true);
  scene().saving().take_file({}, {});
  replace_ai_lines(scene(), text);
  notes.put_away_note();  // it spoke of the text before
  show_place_in_history();
}

QString AiAreaDock::text_without_file() {
  if (!file_canvas_widget2_) return {};
  return scene().pyfile_path.isEmpty() ? ai_area_text(scene()) : ai_area_history_.older_than({});
}

void AiAreaDock::remember(const QString& text) {
  ai_area_history_.save(text);
  if (file_canvas_widget2_) show_place_in_history();
}

bool AiAreaDock::shows(const QString& text) {
  return AiAreaHistory::is_same(ai_area_text(scene()), text);
}

// Whoever writes in the area meanwhile goes on, and finds the answer in the history, too.
void AiAreaDock::receive_ai_answer(const QString& answer, const QString& question,
                                   const std::function<void()>& shown) {
  // In one piece, so that a question stays in sight above a long answer.
  const QString head = question.isEmpty() ? answer_head : question + "\n\n" + answer_head;
  const QString text = head + '\n' + break_prose(answer, readable_columns(scene()));
  const auto show = [=, this] {
    leave_file([=, this] {
      shows(question) ? replace_text(text) : show_text(text);  // which has the question, too
      shown();
    });
  };
  const QWidget* focus = file_canvas_widget2_->window()->focusWidget();
  const bool is_writing = scene().item_in_edit() && file_canvas_widget2_->isAncestorOf(focus);
  // It comes by itself, so the window does not stand still for the disk.
  const bool is_saved = !scene().saving().is_writing() && !has_unsaved_file();
  if (is_saved && (!is_writing || shows(question))) return show();
  remember(text);
  notes.show_note(ui_text("The AI has answered.", "AI 已回答。"), ui_text("Show", "显示"), show);
}

void AiAreaDock::go_left_history_for_ai_area() {
  show_text(ai_area_history_.older_than(ai_area_text(scene())));
}

void AiAreaDock::go_right_history_for_ai_area() {
  show_text(ai_area_history_.newer_than(ai_area_text(scene())));
}

void AiAreaDock::show_place_in_history() {
  const QString text = ai_area_text(scene());
  top_bar_->left_button->setEnabled(ai_area_history_.has_older_than(text));
  top_bar_->right_button->setEnabled(ai_area_history_.has_newer_than(text));
}

void AiAreaDock::save_all_ai_lines() {
  if (!scene().pyfile_path.isEmpty()) return scene().saving().save();
  const QString text = ai_area_text(scene());
  if (is_blank(text))
    return messenger_.show_message(file_canvas_widget2_->canvas_view(),
                                   ui_text("There is nothing to save.", "没有可保存的内容。"));
  const QString folder = host_.state.folder_path + "/ask_ai_history";
  // Without a name the file would be hidden, and with another ending nobody could open it.
  const auto save = [text, folder](QString name) {
    if (name.endsWith(".txt")) name.chop(4);
    if (!is_blank(name)) name += ".txt";
    QDir().mkpath(folder);
    return save_text_to_numbered_file(text, folder, {}, strip(name));
  };
  const auto tell = [this](const Result<>& saved) {
    if (!saved) return messenger_.show_tips(saved.error());
    messenger_.show_message(file_canvas_widget2_->canvas_view(), ui_text("Saved.", "已保存。"),
                            1000);
    emit file_saved();
  };
  name_dialog_.create_dialog_to_input(
      {.default_file_name = ".txt", .cancel_label = ui_text("Auto", "自动")},
      [this, save, tell](const QString& name) {
        in_background(
            this, [save, name] { return save(name); }, tell);
      });
}
