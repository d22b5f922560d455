#include "shell/search/search_session.h"

#include <QApplication>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_words.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/files/file_discovery.h"
#include "shell/search/canvas_search_window.h"
#include "shell/search/fuzzy_search.h"
#include "shell/search/project_jumps.h"
#include "shell/search/search_canvas_view.h"
#include "shell/search/search_result_list.h"
#include "shell/search/word_lists_panel.h"

namespace {

// `place` is what was looked through.
UiText count_text(int total_num_matched, const UiText& place) {
  const QString total = QString::number(total_num_matched);
  if (total_num_matched == 0)
    return {"0 results in " + place.english, "在" + place.chinese + "中找到 0 个结果"};
  if (total_num_matched <= MAX_SHOWN_RESULTS)
    return ui_text("%1 results matched", "找到 %1 个结果").arg(total);
  return ui_text("%1 results matched. But only %2 results shown.", "找到 %1 个结果，只显示 %2 个")
      .arg(total, QString::number(MAX_SHOWN_RESULTS));
}

UiText count_text(qsizetype errors, qsizetype tips) {
  const QString english =
      QString(errors == 1 ? "%1 error, " : "%1 errors, ") + (tips == 1 ? "%2 tip" : "%2 tips");
  return ui_text(english, "%1 个错误，%2 个提示")
      .arg(QString::number(errors), QString::number(tips));
}

}  // namespace

SearchSession::SearchSession(CanvasHost& host, CanvasRegistry& registry)
    : host_(host), registry_(registry) {}

SearchSession::~SearchSession() = default;

// Made when it is wanted first, so that the start does not wait for it.
CanvasSearchWindow& SearchSession::search_window() {
  if (search_window_) return *search_window_;
  search_window_ = std::make_unique<CanvasSearchWindow>(*host_.window(), host_.state.language);
  const CanvasSearchWindow* window = search_window_.get();
  connect(window, &CanvasSearchWindow::search_wanted, this, &SearchSession::search);
  // Whoever goes to a canvas by a command in the preview wants to see it.
  connect(&registry_, &CanvasRegistry::active_canvas_changed, this, [this] {
    if (is_in_front()) give_way();
  });
  // Words that are said in front of the window are searched, unless the user edits the preview.
  connect(qApp, &QApplication::focusChanged, window, [this, window](QWidget*, const QWidget* now) {
    if (!window->isAncestorOf(now) || now == window->search_canvas_view) return;
    host_.dictate_into(*window->search_line, DictationTarget::Command);
    host_.voice_input().backto_daima();
  });
  connect(window->word_lists_button, &QPushButton::toggled, this, [this](bool shows) {
    if (shows) update_complete_lists();
  });
  connect(window->result_list_widget, &QListWidget::itemClicked, this,
          &SearchSession::on_search_result_clicked);
  connect(window->result_list_widget, &QListWidget::itemDoubleClicked, this,
          &SearchSession::on_search_result_item_double_clicked);
  return *search_window_;
}

// The window itself says that it is active while the main window is.
bool SearchSession::is_in_front() const {
  return search_window_ && search_window_.get() == QApplication::activeWindow();
}

void SearchSession::open_search_window(const QString& folder_path) {
  QList<CanvasWidget*> canvases = registry_.canvas_widgets();
  canvases.removeIf([&folder_path](const CanvasWidget* canvas) {
    return !is_py_file_of_folder(folder_path, canvas->widget_file_path);
  });
  const UiText place = ui_text("open files in %1", "%1 中已打开的文件");
  open(canvases, place.arg(QFileInfo(folder_path).fileName()));
}

void SearchSession::open_search_window_for_widget(CanvasWidget* canvas) {
  open({canvas}, {canvas->windowTitle(), canvas->windowTitle()});
}

void SearchSession::open(const QList<CanvasWidget*>& canvases, const UiText& place) {
  close_all_scene_search();
  search_in(canvases, place);
  search();
  search_window().shiyong();
}

void SearchSession::search_in(const QList<CanvasWidget*>& canvases, const UiText& place) {
  matched_widgets_ = {canvases.begin(), canvases.end()};
  search_place_ = place;
}

void SearchSession::close_all_scene_search() {
  for (CanvasWidget* canvas : registry_.canvas_widgets()) canvas->hide_search_line();
}

void SearchSession::search() {
  CanvasSearchWindow& window = search_window();
  const UiText title = {"Fuzzy Search: " + search_place_.english,
                        "模糊搜索：" + search_place_.chinese};
  window.setWindowTitle(title.in(host_.state.language));
  note_search_scene();
  if (matched_widgets_.removeAll({}) > 0)
    host_.show_message(window.search_canvas_view,
                       ui_text("tip: canvas_widget had been deleted", "提示：画布已被删除"), 3000);
  const QString keyword = window.search_line->text().trimmed();
  if (keyword.isEmpty()) return show_matched_item_lines({});
  const SearchWords words(keyword);
  const SearchResults results =
      get_matched_results({matched_widgets_.begin(), matched_widgets_.end()}, words);
  show_matched_item_lines(results.lines, words.words());
  window.result_count->setText(
      count_text(results.total_num_matched, search_place_).in(host_.state.language));
}

void SearchSession::show_matched_item_lines(const QList<FoundLine>& lines,
                                            const QStringList& words) {
  matched_item_lines_ = lines;
  search_window().result_list_widget->show_matched_item_lines(lines, words);
  search_window().search_canvas_view->setScene(nullptr);  // it showed one of the earlier lines
  search_window().result_count->clear();
  search_window().note->hide();
  tips_scene_ = nullptr;
}

// What is typed then is searched in all open files.
void SearchSession::show_matched_info(const UiText& title, const QList<FoundLine>& lines) {
  search_in(registry_.canvas_widgets(), ui_text("all open files", "所有已打开的文件"));
  note_search_scene();
  QList<FoundLine> present = lines;
  present.removeIf([](const FoundLine& found) { return !line_on_canvas(found); });
  search_window().search_line->clear();  // these lines are no answer to it
  show_matched_item_lines(present);
  search_window().setWindowTitle(title.in(host_.state.language));
  search_window().shiyong();
}

void SearchSession::show_past_edit_lines() {
  show_matched_info(ui_text("Edit history", "历史编辑顺序"), host_.past_line_list);
}

void SearchSession::show_tips_of_syntax(CanvasScene& scene, const std::optional<UiText>& missing) {
  const QString name = scene.canvas_widget()->windowTitle();
  show_matched_info(ui_text("Tips: %1", "提示：%1").arg(name), {});
  tips_scene_ = &scene;
  list_tips(missing);
  choose_first_error();
  // The rows tell where their lines stand now.
  connect(&scene.saving(), &SceneSaving::text_changed,
          search_window().result_list_widget->viewport(), qOverload<>(&QWidget::update),
          Qt::UniqueConnection);
}

// A file can have hundreds of tips around it.
void SearchSession::choose_first_error() {
  const auto found = tips_scene_->syntax_tips().found();
  if (found.isEmpty()) return;
  const auto is_error = [](const auto& each) { return each.tip.is_error; };
  const auto error = std::ranges::find_if(found, is_error);
  const int number = error == found.end() ? 1 : int(error - found.begin()) + 1;
  SearchResultList& list = *search_window().result_list_widget;
  list.setCurrentItem(list.get_result_item_by_index(number));
  on_search_result_clicked(list.currentItem());
}

void SearchSession::tips_changed(CanvasScene& scene, const std::optional<UiText>& missing) {
  if (tips_scene_ == &scene && search_window().isVisible()) list_tips(missing);
}

void SearchSession::list_tips(const std::optional<UiText>& missing) {
  const Language language = host_.state.language;
  CanvasSearchWindow& window = search_window();
  QList<SyntaxTip> tips;
  matched_item_lines_.clear();
  for (const auto& [line, tip] : tips_scene_->syntax_tips().found()) {
    matched_item_lines_ += found_line(*tips_scene_, line);
    tips += tip;
  }
  const QString title = tips.isEmpty() ? ui_text("No tips.", "没有提示。").in(language)
                                       : tips_scene_->canvas_widget()->windowTitle() + ':';
  window.result_list_widget->show_tips(title, matched_item_lines_, tips);
  const qsizetype errors = std::ranges::count(tips, true, &SyntaxTip::is_error);
  window.result_count->setText(
      tips.isEmpty() ? QString() : count_text(errors, tips.size() - errors).in(language));
  window.note->setText(missing ? missing->in(language) : QString());
  window.note->setVisible(missing.has_value());
}

void SearchSession::note_search_scene() {
  if (const CanvasWidget* canvas = registry_.get_active_canvas_widget())
    search_scene_ = canvas->canvas_scene();
}

void SearchSession::update_complete_lists() {
  if (search_scene_) search_window().word_lists->show_names(search_scene_->words());
}

const FoundLine* SearchSession::found_at(const QListWidgetItem& row) {
  const int number = row.data(Qt::UserRole).toInt();
  if (number == 0) return nullptr;  // a title
  const FoundLine& found = matched_item_lines_[number - 1];
  const Result<LinePtr> line = line_on_canvas(found);
  if (line) return &found;
  host_.show_message(search_window().search_canvas_view, line.error());
  return nullptr;
}

bool SearchSession::goto_next_folder_search_line(int steps) {
  if (!is_in_front() || matched_item_lines_.isEmpty()) return false;
  SearchResultList& list = *search_window_->result_list_widget;
  const int last = int(matched_item_lines_.size());
  int number = (list.currentItem() ? list.currentItem()->data(Qt::UserRole).toInt() : 0) + steps;
  if (number > last) number = 1;
  if (number < 1) number = last;
  QListWidgetItem* row = list.get_result_item_by_index(number);
  list.setCurrentItem(row);
  emit list.itemClicked(row);
  list.selected_item = row;
  return true;
}

bool SearchSession::search_typed_text() {
  if (!is_in_front()) return false;
  emit search_window_->search_line->returnPressed();
  return true;
}

bool SearchSession::close_search_window() {
  if (!search_window_ || !search_window_->isVisible()) return false;
  give_way();
  return true;
}

void SearchSession::on_search_result_clicked(const QListWidgetItem* row) {
  search_window().result_list_widget->selected_item = nullptr;
  if (const FoundLine* found = found_at(*row))
    search_window().search_canvas_view->jump_to_item_line(*found->scene, *line_on_canvas(*found));
}

void SearchSession::on_search_result_item_double_clicked(const QListWidgetItem* row) {
  const FoundLine* found = found_at(*row);
  if (!found) return;
  give_way();
  jump_and_show_line(registry_, *line_on_canvas(*found));
  SceneNavigation& navigation = found->scene->navigation();
  navigation.set_jump_from({search_scene_, {}, {}});
  found->scene->edit().enter({navigation.matched_item_need_show});  // what is typed goes there
}

void SearchSession::give_way() {
  search_window_->hide();
  host_.window()->activateWindow();
}
