#include "canvas/windows/canvas_menu.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMessageBox>
#include <QTimer>
#include <QWidgetAction>
#include <ranges>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/structure_lines.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/search/scene_compare.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/widgets/line_number_box.h"
#include "canvas/windows/house_playback.h"

namespace {

struct Entry {
  UiText text;  // none: a line between the entries
  std::function<void(CanvasWidget&)> run;
  bool (*is_offered)(const CanvasScene&) = nullptr;  // always
  UiText why_not = {};                               // said when nothing has changed
  bool (*is_ticked)(const CanvasWidget&) = nullptr;  // never
  bool is_for_any_text = false;                      // the AI area has it, too
  const char* keys = "";                             // shown only; others listen to them
};

Entry for_any_text(Entry entry) {
  entry.is_for_any_text = true;
  return entry;
}

Entry with_keys(const char* keys, Entry entry) {
  entry.keys = keys;
  return entry;
}

bool is_on_line(const CanvasScene& scene) {
  return can_be_edited(present_line(scene.pointer().right_click_line));
}
bool has_breakpoints(const CanvasScene& scene) {
  return scene.main_window().check_debugpy_started() &&
         std::ranges::any_of(scene.breakpoints().breakpoint_lines, is_on_canvas);
}
bool is_on_breakpoint(const CanvasScene& scene) {
  return has_breakpoints(scene) && is_on_line(scene) &&
         scene.breakpoints().breakpoint_lines.contains(scene.posline_in_file());
}
bool can_get_breakpoint(const CanvasScene& scene) {
  return scene.main_window().check_debugpy_started() && is_on_line(scene) &&
         !is_on_breakpoint(scene);
}
bool is_on_column(const CanvasScene& scene) { return is_on_line(scene) && scene.poscolumn; }
bool is_on_later_column(const CanvasScene& scene) {
  return is_on_column(scene) && scene.poscolumn->upitem()->index_of(*scene.poscolumn) > 0;
}
bool is_on_function(const CanvasScene& scene) {
  const HousePtr house = scene.function_at_posline();
  return is_on_line(scene) && house && house->indent() >= 0;
}
bool is_compared(const CanvasScene& scene) { return scene.in_compare_content(); }
bool shows_difference(const CanvasScene& scene) { return scene.compare().shown_difference(); }
bool has_code_from_ai(const CanvasScene& scene) {
  return !scene.main_window().new_code_from_ai().isEmpty();
}
bool is_on_many_columns(const CanvasScene& scene) {
  return is_on_column(scene) && scene.poshouse->list0().size() > 1;
}
bool remembers_chosen_columns(const CanvasScene& scene) {
  return is_on_column(scene) && scene.main_window().state.single_code_column;
}
// What is marked or selected is copied with all that belongs to it anyway.
bool is_header_to_copy(const CanvasScene& scene) {
  const LinePtr line = scene.posline_in_file();
  return is_on_line(scene) && line && line->house() &&
         scene.highlighted_text().all_ranges().isEmpty() &&
         scene.selection().has_only_pressed_line();
}

template <typename Operation>
auto on_scene(Operation operation) {
  return [operation](CanvasWidget& canvas) { std::invoke(operation, *canvas.canvas_scene()); };
}

template <typename Part, typename Result>
auto on(Part& (CanvasScene::*part)() const, Result (Part::*operation)()) {
  return [=](CanvasWidget& canvas) { ((canvas.canvas_scene()->*part)().*operation)(); };
}

auto move_columns(SceneColumns::Follow columns) {
  return [columns](CanvasWidget& canvas) {
    canvas.canvas_scene()->columns().start_fix_y_line_manual(columns);
  };
}

template <typename Operation>
auto on_window(Operation operation) {
  return
      [operation](CanvasWidget& canvas) { std::invoke(operation, canvas.main_window(), &canvas); };
}

HousePtr house_at(const CanvasScene& scene, const std::optional<QPoint>& point) {
  if (!point) return nullptr;
  const QList<House*> houses =
      houses_in(*scene.document().canvas_whole_grid(), QRectF(*point, QSizeF(0, 0)));
  return houses.isEmpty() ? nullptr
                          : std::static_pointer_cast<House>(houses.first()->shared_from_this());
}

// Typing goes on where it was, unless a command has led elsewhere.
void enter_again(CanvasScene& scene, const LineCursor& cursor) {
  const CanvasWidget& canvas = *scene.canvas_widget();
  const LinePtr line = present_line(cursor.line);
  const bool is_placing = scene.columns().is_moving() || !scene.placer().items_followed.isEmpty();
  if (scene.edit().text_cursor() || is_placing || !can_be_edited(line) ||
      canvas.window()->focusWidget() != canvas.canvas_view())
    return;
  const int place = std::min(cursor.index, int(line->text_find().size()));
  const auto [item, index] = scene.line_items().code_item_at(line, place);
  item->enter_in_edit({}, index);  // the view stays where it is
}

// What is under the pointer is meant, whatever line is in edit. Beside all lines only marked text
// and the function or class there count.
void take_clicked_line(CanvasScene& scene) {
  if (!scene.pointer().right_click_line) {
    if (scene.highlighted_text().selection_in_line() || scene.kind() == CanvasKind::AiArea) return;
    if (const auto cursor = scene.edit().text_cursor())
      QTimer::singleShot(0, &scene, [&scene, cursor] { enter_again(scene, *cursor); });
    scene.edit().leave();
  }
  scene.posline = nullptr;
  scene.poscolumn = nullptr;
  scene.poshouse = house_at(scene, scene.pointer().right_press_position);
  scene.set_posline(present_line(scene.pointer().right_click_line));
}

auto copied_by(QString (LineClipboard::*copy)()) {
  return [copy](CanvasWidget& canvas) {
    if ((canvas.canvas_scene()->clipboard().*copy)().isEmpty())
      canvas.main_window().show_message(
          &canvas, ui_text("There is nothing to copy here.", "这里没有可复制的内容。"));
  };
}

// Into the voice's field, which belongs to the main window and takes from the canvas in use there.
auto fetched(bool clean) {
  return [clean](CanvasWidget& canvas) {
    canvas.show_in_main_window();
    CanvasScene& scene = *canvas.canvas_scene();
    take_clicked_line(scene);
    if (scene.posline || !scene.highlighted_text().all_ranges().isEmpty())
      return canvas.main_window().voice_input().chuli_bianji_command(clean);
    canvas.main_window().show_message(&canvas,
                                      ui_text("There is no code line here.", "这里没有代码行。"));
  };
}

void show_subwindow(CanvasWidget& canvas) {
  CanvasScene& scene = *canvas.canvas_scene();
  canvas.main_window().show_subwindow(scene, scene.pointer().right_click_line);
}

void split_column(CanvasWidget& canvas) {
  canvas.canvas_scene()->columns().recreate_column_group_from_line(canvas.canvas_scene()->posline);
}

bool is_maximized(const CanvasWidget& canvas) {
  return canvas.sub_window && canvas.sub_window->isMaximized();
}

void switch_maximize(CanvasWidget& canvas) {
  if (QWidget* window = canvas.sub_window)
    is_maximized(canvas) ? window->showNormal() : window->showMaximized();
}

// The text cursor can be elsewhere, since marked text and selected lines don't take it along.
void show_definition(CanvasWidget& canvas) {
  CanvasScene& scene = *canvas.canvas_scene();
  if (!scene.pointer().right_press_position) return scene.search_item_line_items_has_define();
  const LinePtr& line = scene.posline;
  const auto is_left_of_pointer = [&](int index) {
    return x_in_line(*line, index + 1) <= scene.pointer().right_press_position->x();
  };
  const auto indexes = std::views::iota(0, line ? int(line->text_find().size()) : 0);
  const auto place = std::ranges::partition_point(indexes, is_left_of_pointer);
  scene.navigation().show_definition_at({line, int(place - indexes.begin())});
}

void show_edit_history(CanvasWidget& canvas) {
  CanvasHost& host = canvas.main_window();
  if (!host.past_line_list.isEmpty()) return host.show_past_edit_lines();
  host.show_message(&canvas, ui_text("Nothing has been edited yet.", "还没有编辑过任何行。"));
}

void compare_with_clipboard(CanvasWidget& canvas) {
  const QString text = QGuiApplication::clipboard()->text();
  if (!is_blank(text)) return canvas.search_bar().open_comparison(text);
  canvas.main_window().show_message(
      &canvas, ui_text("There is no text on the clipboard.", "剪贴板中没有文本。"));
}

template <void (DifferenceSteps::*operation)()>
void on_differences(CanvasWidget& canvas) {
  (canvas.search_bar().differences().*operation)();
}

void play_house(CanvasWidget& canvas) {
  auto* playback =
      new HousePlaybackWidget(*canvas.canvas_scene(), canvas.canvas_scene()->function_at_posline());
  playback->setAttribute(Qt::WA_DeleteOnClose);
  playback->show();
  playback->play_house();
}

const QList<Entry>& entries() {
  static const UiText nothing_chosen =
      ui_text("Select lines or mark text first.", "请先选择行或标记文本。");
  static const Entry line;
  static const QList<Entry> entries = {
      {ui_text("Subwindow", "子窗口"), show_subwindow},
      for_any_text({ui_text("copy", "复制"), copied_by(&LineClipboard::copy_words_flag_fun)}),
      {ui_text("copy Function", "复制函数"), copied_by(&LineClipboard::copy_content_of_house)},
      for_any_text({ui_text("paste from system clipboard", "从系统剪切板粘贴"),
                    [](CanvasWidget& canvas) {
                      canvas.canvas_scene()->placer().paste_stored_item_lines();
                    }}),
      {ui_text("edit", "编辑当前行"), fetched(true)},
      {ui_text("add", "插入到输入框"), fetched(false)},
      for_any_text({ui_text("cut", "剪切"), on(&CanvasScene::clipboard, &LineClipboard::cut_itemss),
                    nullptr, nothing_chosen}),
      for_any_text({ui_text("delete", "删除"),
                    on(&CanvasScene::clipboard, &LineClipboard::delete_act), nullptr,
                    nothing_chosen}),
      for_any_text(line),
      {ui_text("Split code column", "分割代码列"), split_column, is_on_line,
       ui_text("The column begins with this line already.", "该代码列已经从这一行开始。")},
      {ui_text("Combine code column", "合并代码列"),
       on(&CanvasScene::columns, &SceneColumns::combine_column_by_pressmouse), is_on_later_column},
      {ui_text("Add trace-stop line", "添加追踪停止行"),
       on(&CanvasScene::traced_lines, &TracedLines::add_trace_stop_line), is_on_line,
       ui_text("This line is a trace-stop line already.", "这一行已经是追踪停止行。")},
      {ui_text("Remove trace-stop line", "移除追踪停止行"),
       on(&CanvasScene::traced_lines, &TracedLines::remove_trace_stop_line), is_on_line,
       ui_text("This line is not a trace-stop line.", "这一行不是追踪停止行。")},
      {ui_text("Adjust columns positions in current func", "更新当前函数所有代码列的位置"),
       on(&CanvasScene::columns, &SceneColumns::update_item_lineY_for_poshouse_manual), nullptr,
       ui_text("No column was moved by hand.", "没有手动移动过的代码列。")},
      {ui_text("move current code column", "移动当前代码列"), move_columns(SceneColumns::Column),
       is_on_column},
      {ui_text("move code column and its followed columns", "移动当前代码列及其子列"),
       move_columns(SceneColumns::ColumnAndRight), is_on_column},
      {ui_text("move code column and its parallel columns", "移动当前代码列及其子列和同级列"),
       move_columns(SceneColumns::ColumnsOfStrip), is_on_column},
      {ui_text("Store Function Structure", "保存函数结构"),
       on(&CanvasScene::columns,
          &SceneColumns::save_columns_structure_for_poshouse_when_single_column),
       remembers_chosen_columns},
      {ui_text("Move Function ", "移动函数"),
       on(&CanvasScene::placer, &LinePlacer::voice_move_house), is_on_function},
      line,
      {ui_text("Show Definition(Ctrl B)", "显示相关定义/跳转函数(Ctrl B)"), show_definition},
      {ui_text("show usages", "显示函数被调用处"),
       on(&CanvasScene::navigation, &SceneNavigation::show_users_of_pos_func)},
      {ui_text("show edit history", "显示历史编辑顺序"), show_edit_history},
      line,
      {ui_text("save code and structure ctrl+s", "保存代码及结构 ctrl+s"),
       [](CanvasWidget& canvas) { canvas.canvas_scene()->saving().save(); }},
      {ui_text("save as", "另存为"),
       on(&CanvasScene::saving, &SceneSaving::canvas_scene_to_another_py)},
      {ui_text("View code text", "查看代码文本"),
       [](CanvasWidget& canvas) { canvas.add_new_code_to_canvas(); }},
      {ui_text("add pic item", "添加图片项"),
       on(&CanvasScene::pictures, &ScenePictures::create_pixmap_item)},
      for_any_text({ui_text("Search (ctrl+F)", "搜索(ctrl+F)"),
                    [](CanvasWidget& canvas) {
                      canvas.show_in_main_window();
                      canvas.search_bar().open_singal_scene_text_search_no_ctrl();
                    }}),
      {ui_text("Fuzzy Search", "模糊搜索"), on_window(&CanvasHost::open_search_window_for_widget)},
      {ui_text("Maximize", "最大化"), switch_maximize, nullptr, {}, is_maximized},
      {ui_text("Clear All Breakpoints of this file", "取消本文件所有断点"),
       on(&CanvasScene::breakpoints, &Breakpoints::clear_all_breakpoints), has_breakpoints},
      {ui_text("Set Breakpoint", "设置断点"),
       on(&CanvasScene::breakpoints, &Breakpoints::set_breakpoint), can_get_breakpoint},
      {ui_text("Cancel Breakpoint", "取消断点"),
       on(&CanvasScene::breakpoints, &Breakpoints::cancel_breakpoint), is_on_breakpoint},
      {ui_text("Compare AI Answer", "与AI的答复代码进行对比"),
       [](CanvasWidget& canvas) {
         canvas.search_bar().open_comparison(canvas.main_window().new_code_from_ai());
       },
       has_code_from_ai},
      {ui_text("Compare clipboard content", "与剪切板内容进行对比"), compare_with_clipboard},
      {ui_text("Accept all comparison differences", "接受全部对比结果"),
       on_differences<&DifferenceSteps::accept_all>, is_compared},
      with_keys("Ctrl+Enter", {ui_text("Accept this comparison difference", "接受本条对比结果"),
                               on_differences<&DifferenceSteps::accept>, shows_difference}),
      {ui_text("Close current Canvas", "关闭当前画布"),
       on_window(&CanvasHost::close_huabu_from_voice)},
      // Those below came later. No other entry got a new number for them.
      {ui_text("Play block", "播放代码块"), play_house, is_on_function},
      {ui_text("export as picture", "导出为图片"),
       on(&CanvasScene::pictures, &ScenePictures::export_to_pic)},
      {ui_text("Show Columns ", "显示多列"),
       on(&CanvasScene::columns, &SceneColumns::show_as_multiple_column_groups_for_poshouse),
       is_on_column, ui_text("The function fits into its columns.", "该函数不需要更多代码列。")},
      {ui_text("Single Column ", "显示单列"),
       on(&CanvasScene::columns, &SceneColumns::show_as_single_column_group_for_poshouse),
       is_on_many_columns},
      {ui_text("copy with Function content", "复制包括函数内容"),
       copied_by(&LineClipboard::copy_with_content_of_house), is_header_to_copy}};
  return entries;
}

// What a command of the menu can change without any sign of it elsewhere.
auto state_of(CanvasWidget& canvas) {
  CanvasScene& scene = *canvas.canvas_scene();
  return std::tuple(scene.document().text(), structure_output(scene.document(), {}),
                    scene.traced_lines().trace_stop_lines);
}

void run(const Entry& entry, CanvasWidget& canvas) {
  take_clicked_line(*canvas.canvas_scene());  // the end of the menu has made another one current
  if (entry.is_offered && !entry.is_offered(*canvas.canvas_scene()))  // the canvas has changed
    return canvas.main_window().show_message(
        &canvas, ui_text("The code there has changed.", "那里的代码已经改变。"));
  if (entry.why_not == UiText()) return entry.run(canvas);
  const auto before = state_of(canvas);
  entry.run(canvas);
  if (state_of(canvas) == before) canvas.main_window().show_message(&canvas, entry.why_not);
}

}  // namespace

CanvasMenu::CanvasMenu(CanvasWidget& canvas) : QObject(&canvas), canvas_(canvas) {}

void CanvasMenu::open(const QPoint& screen_place) {
  if (canvas_.canvas_scene()->pointer().right_click_line)
    take_clicked_line(*canvas_.canvas_scene());
  fill(make_menu());
  // Later the canvas would lose the focus, and with it the line in edit.
  if (line_number_box_) line_number_box_->setFocus();
  canvas_.main_window().context_menu.popup(*menu_, screen_place);
}

QMenu& CanvasMenu::make_menu() {
  delete menu_;
  menu_ = new QMenu(&canvas_);
  menu_->setStyleSheet("QMenu::item { padding: 1px 24px; }");  // has room on a small screen
  return *menu_;
}

void CanvasMenu::fill(QMenu& menu) {
  const CanvasScene& scene = *canvas_.canvas_scene();
  const bool has_code = scene.kind() == CanvasKind::Code;
  menu.addActions({canvas_.undo_action_menu, canvas_.redo_action_menu});
  for (const Entry& entry : entries()) {
    if (!has_code && !entry.is_for_any_text) continue;
    if (entry.is_offered && !entry.is_offered(scene)) continue;
    if (entry.text == UiText()) {
      menu.addSeparator();
      continue;
    }
    QAction* action = menu.addAction(entry.text.in(canvas_.main_window().state.language), this,
                                     [this, &entry] { run(entry, canvas_); });
    action->setShortcut(QKeySequence(entry.keys));
    action->setCheckable(entry.is_ticked);
    action->setChecked(entry.is_ticked && entry.is_ticked(canvas_));
  }
  if (has_code) add_line_number_box(menu);
}

void CanvasMenu::add_line_number_box(QMenu& menu) {
  auto* action = new QWidgetAction(&menu);
  line_number_box_ = new LineNumberBox(menu);
  line_number_box_->setPlaceholderText(
      ui_text("*input line number in .py file to jump", "*输入 .py 文件的行号以跳转")
          .in(canvas_.main_window().state.language));
  connect(line_number_box_, &LineNumberBox::number_typed, this, &CanvasMenu::handle_lineno_input);
  connect(line_number_box_, &LineNumberBox::typing_paused, this, &CanvasMenu::go_to_typed_line);
  connect(line_number_box_, &QLineEdit::textChanged, &menu,
          [&menu, action] { menu.setActiveAction(action); });  // scrolls to it
  action->setDefaultWidget(line_number_box_);
  menu.addAction(action);
}

bool CanvasMenu::go_to_typed_line() {
  bool is_number = false;
  const int number = line_number_box_->text().toInt(&is_number);
  return is_number && canvas_.canvas_scene()->navigation().go_to(number);
}

void CanvasMenu::handle_lineno_input() {
  if (go_to_typed_line()) {
    menu_->close();
    return;
  }
  // A box closes the menu, which is still wanted.
  const Language language = canvas_.main_window().state.language;
  const qsizetype count = canvas_.canvas_scene()->document().item_line_list_as_codelineno().size();
  const bool is_beyond_end = line_number_box_->text().toInt() > count;
  const UiText text =
      is_beyond_end
          ? ui_text("Lines in this file: %1", "此文件的行数：%1").arg(QString::number(count))
          : ui_text("Please enter a valid number.", "请输入有效的行号。");
  auto* warning =
      new QMessageBox(QMessageBox::Warning, ui_text("Invalid Input", "输入无效").in(language),
                      text.in(language), QMessageBox::Ok, &canvas_);
  warning->setAttribute(Qt::WA_DeleteOnClose);
  connect(warning, &QMessageBox::finished, menu_, [this] {
    menu_->popup(menu_->pos());
    line_number_box_->setFocus();
    line_number_box_->selectAll();
  });
  warning->open();
}

void CanvasMenu::show_context_menu() {
  CanvasScene& scene = *canvas_.canvas_scene();
  const LinePtr line =
      present_line(scene.posline ? scene.posline : scene.navigation().matched_item_need_show);
  SceneView& view = scene.view_in_use();
  const QRect room = view.viewport()->rect();
  QPoint place(room.center().x(), room.height() / 4);
  if (line) {
    const QPoint corner = view.mapFromScene(line->right() - 1, line->bottom() - 1);
    place = {std::clamp(corner.x(), room.left(), room.right()),
             std::clamp(corner.y(), room.top(), room.bottom())};
  }
  scene.pointer().right_click_line = line;
  scene.pointer().right_press_position.reset();
  open(view.viewport()->mapToGlobal(place));
}

void CanvasMenu::show_search_results_menu(const QString& path_file, const CodeLine& item_line,
                                          const QList<SearchResult>& result) {
  CanvasHost& host = canvas_.main_window();
  CanvasScene& scene = *canvas_.canvas_scene();
  QMenu& menu = make_menu();
  menu.setTitle(ui_text("24 Search result", "24 搜索结果").in(host.state.language));
  for (const auto& [text, owners] : result) {
    const SoughtName sought{.file_path = path_file,
                            .name = remove_suffix(text),
                            .line_no = item_line.codelineno_with_comment(),
                            .parent_list = owners,
                            .folder_path = host.state.folder_path};
    const QString around = owners.isEmpty() ? QString() : "    /" + owners.join('.') + '.';
    menu.addAction(text + around, this,
                   [&scene, sought] { scene.navigation().get_and_show_define_position(sought); });
  }
  const QPoint place = scene.pointer().last_clicked_position.value_or(QPoint());
  host.context_menu.popup(menu, scene.scene_point_to_screen_point(place.x(), place.y()), false);
}

QString remove_suffix(const QString& text) {
  for (const QStringView suffix : {u"(class)", u"(function)", u"(variable)"})
    if (text.endsWith(suffix)) return text.chopped(suffix.size()).trimmed();
  return text;
}
