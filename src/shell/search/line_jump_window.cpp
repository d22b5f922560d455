#include "shell/search/line_jump_window.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/line_places.h"
#include "shell/search/search_canvas_view.h"

namespace {

// The file, and the functions and classes around the line.
QString title_of(const CanvasScene& scene, const CodeLine& line) {
  QStringList names;
  for (HousePtr house = get_house_of_item(line); house && house->indent() >= 0;
       house = get_uphouse(*house->name_line()))
    names.prepend(header_name(*house->name_line()));
  const QString file = scene.canvas_widget()->windowTitle();
  return names.isEmpty() ? file : file + ": " + names.join('.');
}

}  // namespace

// Shows one place of a canvas, and others by the numbers of their lines.
class LineJumpWindow : public QWidget {
 public:
  explicit LineJumpWindow(CanvasScene& scene);

  CanvasScene* canvas_scene() const { return subWindow_canvas_view_->canvas_scene(); }
  void jump_to_item_line(const LinePtr& line);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void on_return_pressed();

  SearchCanvasView* const subWindow_canvas_view_;
  QLineEdit* const search_line_;
};

LineJumpWindow::LineJumpWindow(CanvasScene& scene)
    : QWidget(scene.main_window().window(),
              Qt::Dialog | Qt::WindowMaximizeButtonHint | Qt::WindowCloseButtonHint),
      subWindow_canvas_view_(new SearchCanvasView),
      search_line_(new QLineEdit) {
  setAttribute(Qt::WA_DeleteOnClose);
  resize(800, 480);
  subWindow_canvas_view_->setScene(&scene);
  connect(&scene, &QObject::destroyed, this, &QWidget::close);
  const Language language = scene.main_window().state.language;
  search_line_->setPlaceholderText(
      ui_text("--input line number to jump", "--输入行号跳转").in(language));
  connect(search_line_, &QLineEdit::returnPressed, this, [this] { on_return_pressed(); });
  auto* search_button = new QPushButton(ui_text("Jump", "跳转").in(language));
  connect(search_button, &QPushButton::clicked, this, [this] { on_return_pressed(); });

  auto* row = new QHBoxLayout;
  row->setContentsMargins(10, 6, 10, 6);
  row->setSpacing(6);
  row->addWidget(search_line_);
  row->addWidget(search_button);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins(0, 0, 0, 0);
  column->setSpacing(0);
  column->addLayout(row);
  column->addWidget(subWindow_canvas_view_);
  search_line_->setFocus();
}

void LineJumpWindow::jump_to_item_line(const LinePtr& line) {
  subWindow_canvas_view_->jump_to_item_line(*canvas_scene(), line,
                                            SearchCanvasView::Aim::TopLeftCorner);
  setWindowTitle(title_of(*canvas_scene(), *line));
}

void LineJumpWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape)
    close();
  else
    QWidget::keyPressEvent(event);
}

void LineJumpWindow::on_return_pressed() {
  const CanvasDocument& document = canvas_scene()->document();
  const qint64 last = document.item_line_list_as_codelineno().size();
  const qint64 number = read_integer(search_line_->text()).value_or(0);
  if (number >= 1 && number <= last) {
    jump_to_item_line(line_with_body(document.get_item_line_by_lineno_in_pyfile(int(number))));
  } else {
    const UiText hint = ui_text("Type a line number from 1 to %1.", "请输入 1 到 %1 之间的行号。");
    canvas_scene()->main_window().show_message(subWindow_canvas_view_,
                                               hint.arg(QString::number(last)));
  }
  search_line_->setFocus();
  search_line_->selectAll();
}

void LineJumpWindows::show_subwindow(CanvasScene& scene, const LinePtr& line) {
  LinePtr shown = present_line(line ? line : scene.edit().last_edit_line);
  if (!shown) shown = scene.document().structure_house()->list0().first()->list0().first();
  shown = line_with_body(shown);
  const HousePtr house = get_house_of_item(*shown);
  create_view_for_subwindow(scene).jump_to_item_line(house->indent() < 0 ? shown
                                                                         : house->name_line());
  scene.first_canvas_view()->fix_pos = true;
}

LineJumpWindow& LineJumpWindows::create_view_for_subwindow(CanvasScene& scene) {
  constexpr QPoint step(100, 50);
  auto* window = new LineJumpWindow(scene);
  connect(window, &QObject::destroyed, this, [this, window, scene = QPointer(&scene)] {
    view_subWindows_remove_window(window, scene);
  });
  window->show();
  window->move(window->pos() + int(view_subWindows_.size()) * step);
  view_subWindows_ += window;
  return *window;
}

void LineJumpWindows::view_subWindows_remove_window(const LineJumpWindow* window,
                                                    CanvasScene* scene) {
  view_subWindows_.removeOne(window);
  if (!scene || std::ranges::count(view_subWindows_, scene, &LineJumpWindow::canvas_scene)) return;
  scene->first_canvas_view()->fix_pos = false;
  scene->edit().stop_scrollContentsBy = false;
}

void LineJumpWindows::close_all() { qDeleteAll(std::exchange(view_subWindows_, {})); }
