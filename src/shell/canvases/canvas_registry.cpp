#include "shell/canvases/canvas_registry.h"

#include "base/background.h"
#include "base/paths.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "shell/canvases/canvas_state_files.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"

namespace {

CanvasSubWindow* sub_window_of(const CanvasWidget& canvas) {
  return qobject_cast<CanvasSubWindow*>(canvas.sub_window);
}

// A hidden canvas is read, but not all is made that only its display needs.
void complete_canvas_scene_content(CanvasScene& scene) {
  if (!scene.jiegou) scene.tihuan_and_arr_whole_grid();
  scene.draw_whole_grid = true;
  scene.update();
}

// Typing goes on in the line worked on last, else in the first. The view stays where it is, since
// the user may be pressing a line that is in sight.
void take_keys(const CanvasWidget& canvas) {
  canvas.canvas_view()->setFocus();
  CanvasScene& scene = *canvas.canvas_scene();
  if (scene.focusItem()) return;  // the toolkit has given it back
  LineCursor place = scene.edit().get_cursor_info_of_moving(0).value_or(LineCursor());
  place.line = present_line(place.line);
  if (!can_be_edited(place.line))
    place = {scene.document().structure_house()->list0().first()->list0().first(), 0};
  const auto [item, index] = scene.line_items().code_item_at(place.line, place.index);
  item->enter_in_edit({}, index);
}

}  // namespace

CanvasRegistry::CanvasRegistry(CanvasHost& host, CanvasMdiArea& mdi_area, FileTabBar& tab_bar)
    : host_(host), mdi_area_(mdi_area), tab_bar_(tab_bar) {
  connect(&tab_bar, &QTabBar::currentChanged, this, &CanvasRegistry::focus_on_sub_window);
  connect(&tab_bar, &QTabBar::tabBarClicked, this, [this](int index) {
    if (index == tab_bar_.currentIndex()) focus_on_sub_window(index);  // it may be minimised
  });
  connect(&tab_bar, &QTabBar::tabCloseRequested, this, &CanvasRegistry::hide_sub_window);
  connect(&mdi_area, &QMdiArea::subWindowActivated, this,
          &CanvasRegistry::on_sub_window_focus_changed);
}

CanvasWidget* CanvasRegistry::get_active_canvas_widget() const {
  const CanvasSubWindow* sub_window = get_sub_window_by_tab_index(tab_bar_.currentIndex());
  return sub_window ? sub_window->canvas_widget() : nullptr;
}

QList<CanvasWidget*> CanvasRegistry::canvas_widgets() const {
  QList<CanvasWidget*> canvases;
  for (const CanvasSubWindow* sub_window : sub_windows()) canvases += sub_window->canvas_widget();
  return canvases;
}

CanvasWidget* CanvasRegistry::canvas_of_file(const QString& path) const {
  for (CanvasWidget* canvas : canvas_widgets())
    if (canvas->widget_file_path == path) return canvas;
  return nullptr;
}

QList<CanvasWidget*> CanvasRegistry::canvases_below(const QString& path) const {
  QList<CanvasWidget*> canvases = canvas_widgets();
  canvases.removeIf([&path](const CanvasWidget* canvas) {
    return canvas->widget_file_path.isEmpty() ||
           !is_path_inside_folder(path, canvas->widget_file_path);
  });
  return canvases;
}

void CanvasRegistry::move_files(const QString& path, const std::function<Result<QString>()>& move,
                                const Moved& done) {
  const QDeadlineTimer deadline(1000);  // the window stands still, and later is early enough
  QList<FilePlacePtr> places;
  for (const CanvasWidget* canvas : canvases_below(path)) {
    SceneSaving& saving = canvas->canvas_scene()->saving();
    // What could not be written is no reason to keep the file where it is.
    std::ignore = saving.save_before_closing(deadline);
    places += saving.file_place();
  }
  const auto work = [places, path, move, up_res_path = host_.state.up_res_path] {
    const Result<QString> new_path = move_open_files(places, path, move);
    if (new_path && !new_path->isEmpty()) move_state_files(up_res_path, path, *new_path);
    return new_path;
  };
  in_background(this, work, [this, path, done](const Result<QString>& new_path) {
    if (new_path) follow_files(path, *new_path);
    done(new_path);
  });
}

void CanvasRegistry::follow_files(const QString& old_path, const QString& new_path) {
  for (CanvasWidget* canvas : canvases_below(old_path)) {
    CanvasSubWindow* sub_window = sub_window_of(*canvas);
    if (new_path.isEmpty()) {
      sub_window->close();
      continue;
    }
    const QString path = new_path + canvas->widget_file_path.mid(old_path.size());
    canvas->canvas_scene()->saving().follow_file(path);
    canvas->current_json_save_path = json_file_path(host_.state.up_res_path, path);
    name_tab(find_tab_index_for_subwindow(*sub_window), *canvas);  // none of a hidden one
  }
  emit active_canvas_changed();
  emit files_moved(old_path, new_path);
}

bool CanvasRegistry::is_hidden(const CanvasWidget& canvas) const {
  const CanvasSubWindow* sub_window = sub_window_of(canvas);
  return !sub_window || find_tab_index_for_subwindow(*sub_window) < 0;
}

CanvasWidget* CanvasRegistry::create_new_canvas(bool hide, bool empty) {
  auto* canvas = new CanvasWidget(host_);
  auto* sub_window = new CanvasSubWindow(canvas);
  mdi_area_.add_canvas(sub_window);
  connect(sub_window, &CanvasSubWindow::closed, this, [=, this] { forget(sub_window); });
  connect(canvas, &QWidget::windowTitleChanged, this,
          [=, this] { name_tab(find_tab_index_for_subwindow(*sub_window), *canvas); });
  if (empty) canvas->canvas_scene()->create_empty_canvas_scene_content();
  if (hide) return canvas;
  canvas->setWindowTitle(ui_text("Canvas %1", "画布 %1")
                             .in(host_.state.language)
                             .arg(QString::number(sub_windows().size())));
  show_hidden_canvas(canvas);
  return canvas;
}

void CanvasRegistry::show_hidden_canvas(CanvasWidget* canvas) {
  CanvasSubWindow* sub_window = canvas ? sub_window_of(*canvas) : nullptr;
  if (!sub_window) return;
  show_tab(*canvas);
  const int index = find_tab_index_for_subwindow(*sub_window);
  // Side by side with others it is in sight already.
  if (sub_window->isHidden() || sub_window->isMinimized()) sub_window->showMaximized();
  tab_bar_.setCurrentIndex(index);
  focus_on_sub_window(index);
  emit canvas_shown();
}

void CanvasRegistry::show_tab(const CanvasWidget& canvas) {
  if (!is_hidden(canvas)) return;
  complete_canvas_scene_content(*canvas.canvas_scene());
  const QSignalBlocker no_focus_yet(tab_bar_);  // the first tab is current before it has its data
  const int index = tab_bar_.add_tab_with_index({});
  tab_bar_.setTabData(index, sub_window_of(canvas)->uuid());
  name_tab(index, canvas);
}

// Beside other tabs with the same name it gets a number.
void CanvasRegistry::name_tab(int index, const CanvasWidget& canvas) {
  tab_bar_.rename_tab(index, {});  // its own name is free
  const QString name = tab_bar_.generate_unique_tab_name(canvas.windowTitle());
  tab_bar_.rename_tab(index, name);
  tab_bar_.setTabToolTip(index, canvas.widget_file_path);
  canvas.sub_window->setWindowTitle(name);
}

void CanvasRegistry::save_all_py_files() {
  const QList<CanvasWidget*> canvases = canvas_widgets();
  for (CanvasWidget* canvas : canvases)
    if (is_hidden(*canvas)) show_hidden_canvas(canvas);
  for (const CanvasWidget* canvas : canvases)
    canvas->canvas_scene()->saving().save_python_file_for_canvas_scene();
}

// All share the time: their writers work side by side.
Result<> CanvasRegistry::save_before_closing(const QList<CanvasWidget*>& canvases,
                                             QDeadlineTimer deadline) {
  for (const CanvasWidget* canvas : canvases) canvas->canvas_scene()->saving().try_again();
  UiText errors;
  for (const CanvasWidget* canvas : canvases) {
    const Result<> saved = canvas->canvas_scene()->saving().save_before_closing(deadline);
    if (saved) continue;
    errors.english += saved.error().english + '\n';
    errors.chinese += saved.error().chinese + '\n';
  }
  if (errors == UiText()) return {};
  return Error{errors};
}

void CanvasRegistry::hide_sub_window(int tab_index) {
  CanvasSubWindow* sub_window = get_sub_window_by_tab_index(tab_index);
  if (!sub_window) return;
  tab_bar_.remove_tab_with_index(tab_index);  // the next one gets the focus
  sub_window->hide();
  mdi_area_.fill_gap();
}

void CanvasRegistry::close_sub_window(int tab_index) {
  if (CanvasSubWindow* sub_window = get_sub_window_by_tab_index(tab_index)) sub_window->close();
}

void CanvasRegistry::hide_canvas(const CanvasWidget& canvas) {
  hide_sub_window(find_tab_index_for_subwindow(*sub_window_of(canvas)));
}

void CanvasRegistry::forget(CanvasSubWindow* sub_window) {
  const int index = find_tab_index_for_subwindow(*sub_window);
  if (index >= 0) tab_bar_.remove_tab_with_index(index);
  sub_window->hide();
  mdi_area_.fill_gap();
  sub_window->deleteLater();  // with the canvas
}

void CanvasRegistry::focus_on_sub_window(int tab_index) {
  CanvasSubWindow* sub_window = get_sub_window_by_tab_index(tab_index);
  if (sub_window && sub_window->isHidden()) sub_window->showMaximized();  // it had only a tab
  mdi_area_.setActiveSubWindow(sub_window);
  if (sub_window) {
    if (sub_window->isMinimized()) sub_window->showNormal();
    take_keys(*sub_window->canvas_widget());
    append_the_last_paint_scene(sub_window->canvas_widget()->canvas_scene());
  }
  emit active_canvas_changed();
}

// When the user comes back to the program, the toolkit goes to the canvas that was added last, even
// if that has only a tab.
void CanvasRegistry::on_sub_window_focus_changed(QMdiSubWindow* activated) {
  if (activated && activated->isHidden()) return;
  const auto* sub_window = qobject_cast<CanvasSubWindow*>(activated);
  const int index = sub_window ? find_tab_index_for_subwindow(*sub_window) : -1;
  if (index < 0) return;
  tab_bar_.setCurrentIndex(index);
  append_the_last_paint_scene(sub_window->canvas_widget()->canvas_scene());
}

void CanvasRegistry::append_the_last_paint_scene(CanvasScene* scene) {
  constexpr int most_remembered = 10;
  QList<QPointer<CanvasScene>>& scenes = the_last_paint_scene_list_;
  if (scenes.isEmpty() || scenes.last() != scene) scenes += scene;
  if (scenes.size() > most_remembered) scenes.removeFirst();
}

CanvasScene* CanvasRegistry::get_non_folder_the_last_paint_scene() const {
  const auto is_on_display = [this](const QPointer<CanvasScene>& scene) {
    return scene && !is_hidden(*scene->canvas_widget());
  };
  const auto& scenes = the_last_paint_scene_list_;
  const auto found = std::find_if(scenes.rbegin(), scenes.rend(), is_on_display);
  return found == scenes.rend() ? nullptr : found->data();
}

CanvasSubWindow* CanvasRegistry::get_sub_window_by_tab_index(int index) const {
  return get_sub_window_by_uuid(tab_bar_.tabData(index).toUuid());
}

CanvasSubWindow* CanvasRegistry::get_sub_window_by_uuid(const QUuid& uuid) const {
  for (CanvasSubWindow* sub_window : sub_windows())
    if (sub_window->uuid() == uuid) return sub_window;
  return nullptr;
}

int CanvasRegistry::find_tab_index_for_subwindow(const CanvasSubWindow& sub_window) const {
  for (int index = 0; index < tab_bar_.count(); ++index)
    if (tab_bar_.tabData(index).toUuid() == sub_window.uuid()) return index;
  return -1;
}

QList<CanvasSubWindow*> CanvasRegistry::sub_windows() const {
  QList<CanvasSubWindow*> open;
  for (QMdiSubWindow* each : mdi_area_.subWindowList())
    if (auto* sub_window = qobject_cast<CanvasSubWindow*>(each);
        sub_window && sub_window->canvas_widget())
      open += sub_window;
  return open;
}
