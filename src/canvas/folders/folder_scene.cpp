#include "canvas/folders/folder_scene.h"

#include <QDir>
#include <QGraphicsSceneContextMenuEvent>
#include <QKeyEvent>
#include <QScrollBar>

#include "base/background.h"
#include "base/paths.h"
#include "canvas/canvas_host.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/marks/framed_number.h"
#include "canvas/scene_view.h"
#include "canvas/widgets/spoken_labels.h"

namespace {

bool shows(const FolderRowPtr& row, const FolderEntry& entry) {
  return row->folder_path == entry.path && row->is_folder == entry.is_folder &&
         row->icon_is_right != entry.is_open;
}

}  // namespace

FolderScene::FolderScene(CanvasHost& host, SceneView* view)
    : QGraphicsScene(view), host_(host), view_(*view) {
  constexpr double first_scale = 0.85;
  view->setScene(this);
  view->scale(first_scale, first_scale);
  for (QScrollBar* bar : {view->horizontalScrollBar(), view->verticalScrollBar()}) {
    connect(bar, &QScrollBar::valueChanged, this, [this] {
      if (has_numbers()) update();  // the toolkit would move them with the rows
    });
  }
  // Not at once, or the files that programs write beside the old ones would flash up. But soon,
  // also while a program writes all the time.
  read_again_.setSingleShot(true);
  read_again_.setInterval(500);
  connect(&watcher_, &QFileSystemWatcher::directoryChanged, this, [this] {
    if (!read_again_.isActive()) read_again_.start();
  });
  connect(&read_again_, &QTimer::timeout, this, [this] { read_in_folder(folder_); });
}

void FolderScene::read_in_folder(const QString& path) {
  const QString folder = QDir(path).absolutePath();
  // A disk that does not answer gets one question at a time.
  if (folder == folder_ && is_reading_) {
    is_outdated_ = true;
    return;
  }
  if (folder != folder_) open_folders_ += folder;
  folder_ = folder;
  is_reading_ = true;
  is_outdated_ = false;
  in_background(
      this,
      [folder, open_folders = open_folders_] { return read_folder_entries(folder, open_folders); },
      [this, reading = ++last_reading_,
       open_folders = open_folders_](const QList<FolderEntry>& entries) {
        if (reading != last_reading_) return;
        is_reading_ = false;
        if (open_folders == open_folders_) show_entries(entries);
        if (is_outdated_) read_in_folder(folder_);
      });
}

void FolderScene::show_entries(const QList<FolderEntry>& entries) {
  tell_unreadable_folders(entries);
  if (!std::ranges::equal(list0_, entries, shows)) make_rows(entries);
  watch_open_folders();
  const auto row = std::ranges::find(list0_, path_to_show_, &FolderRow::folder_path);
  if (row == list0_.end() && is_outdated_) return;  // the next reading may find it
  path_to_show_.clear();
  if (row != list0_.end()) go_to(*row);
}

// Once: they count as closed from now on, but the project folder may come back.
void FolderScene::tell_unreadable_folders(const QList<FolderEntry>& entries) {
  for (const FolderEntry& entry : entries) {
    if (!entry.is_folder || entry.is_open || !open_folders_.contains(entry.path)) continue;
    if (entry.level > 0)
      open_folders_ -= entry.path;
    else if (!list0_.isEmpty() && shows(list0_[0], entry))
      continue;
    host_.message_box(
        ui_text("Could not read the folder %1.", "无法读取文件夹 %1。").arg(entry.path));
  }
}

void FolderScene::make_rows(const QList<FolderEntry>& entries) {
  const bool is_other_folder = list0_.isEmpty() || list0_[0]->folder_path != entries[0].path;
  const QString current_path = posline ? posline->folder_path : QString();
  const qsizetype current_index = is_other_folder ? 0 : list0_.indexOf(posline);
  posline = nullptr;
  list0_.clear();
  for (const FolderEntry& entry : entries) {
    list0_ += std::make_shared<FolderRow>(entry.path, entry.level, entry.is_folder);
    list0_.last()->icon_is_right = !entry.is_open;
    if (entry.path == current_path) posline = list0_.last();
  }
  if (!posline && gets_keys())
    posline = list0_[std::clamp<qsizetype>(current_index, 0, list0_.size() - 1)];
  view_.setSceneRect({{0, 0}, FolderPainter::place(list0_)});
  if (is_other_folder) view_.centerOn(0, 0);
  update();
  emit folder_read();
}

void FolderScene::watch_open_folders() {
  QStringList closed = watcher_.directories();
  QStringList opened;
  for (const FolderRowPtr& row : list0_)
    if (row->is_folder && !row->icon_is_right && !closed.removeOne(row->folder_path))
      opened += row->folder_path;
  if (!closed.isEmpty()) watcher_.removePaths(closed);
  if (!opened.isEmpty()) watcher_.addPaths(opened);
}

void FolderScene::open_folder_state(const QStringList& paths) {
  open_folders_ += QSet<QString>(paths.begin(), paths.end());
  read_in_folder(folder_);
}

void FolderScene::show_path(const QString& path) {
  path_to_show_ = path;
  for (QString around = path; around.size() > folder_.size() && around.startsWith(folder_);) {
    around.truncate(around.lastIndexOf('/'));
    open_folders_ += around;
  }
  read_in_folder(folder_);
}

void FolderScene::follow_folder(const QString& old_path, const QString& new_path) {
  for (const QString& path : QSet(open_folders_)) {
    if (!is_path_inside_folder(old_path, path)) continue;
    open_folders_ -= path;
    open_folders_ += new_path + path.mid(old_path.size());
  }
}

void FolderScene::toggleButtonIcon(const FolderRowPtr& row) {
  if (!row->is_folder) return;
  row->icon_is_right = !row->icon_is_right;
  if (row->icon_is_right)
    open_folders_ -= row->folder_path;
  else
    open_folders_ += row->folder_path;
  update();
  read_in_folder(folder_);
  emit folder_toggled();
}

void FolderScene::mark_file(const QString& path) {
  if (std::exchange(file_in_front_, path) != path) update();
}

void FolderScene::update() { view_.viewport()->update(); }

bool FolderScene::event(QEvent* event) {
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) update();
  const bool comes_by_key = event->type() == QEvent::FocusIn &&
                            static_cast<QFocusEvent*>(event)->reason() == Qt::TabFocusReason;
  if (comes_by_key && !posline && !list0_.isEmpty()) posline = list0_[0];
  return QGraphicsScene::event(event);
}

void FolderScene::drawBackground(QPainter* painter, const QRectF& exposed) {
  const bool shows_chosen = gets_keys() || has_numbers();
  painter_.draw(*painter, exposed, list0_, shows_chosen ? posline.get() : nullptr, file_in_front_);
  if (has_numbers()) draw_numbers(*painter, exposed);
}

void FolderScene::draw_numbers(QPainter& painter, const QRectF& exposed) const {
  CodePainter code(painter, exposed);
  if (code.shows_bars()) return;
  for (const auto& [label, row] : numbered_rows()) {
    const FramedNumber number(label, row->right(), row->y, row->h, view_);
    if (row == posline)
      number.draw(painter, code, chosen_text_color, chosen_text_color);
    else
      number.draw(painter, code);
  }
  code.draw();
}

bool FolderScene::has_numbers() const {
  return view_.isVisible() && host_.voice_input().numbered() == VoiceInput::Numbered::Folders;
}

QList<std::pair<int, FolderRowPtr>> FolderScene::numbered_rows() const {
  constexpr int last_label = 54;  // beyond are other commands
  const QRectF visible = view_.visible_scene_rect();
  const auto middle = [](const FolderRowPtr& row) { return row->y + row->h / 2; };
  auto row = std::ranges::lower_bound(list0_, visible.top(), {}, middle);
  const auto first = std::find(row, list0_.end(), first_numbered_);
  if (first != list0_.end() && middle(first_numbered_) < visible.bottom()) row = first;
  QList<std::pair<int, FolderRowPtr>> rows;
  for (int label = 1; label <= last_label; ++label) {
    if (place_of_label(label) < 0) continue;
    if (row == list0_.end() || middle(*row) > visible.bottom()) break;
    rows.emplaceBack(label, *row++);
  }
  return rows;
}

bool FolderScene::choose_by_label(int label) {
  if (!has_numbers()) return false;
  for (const auto& [number, row] : numbered_rows()) {
    if (number != label) continue;
    go_to(row);
    return true;
  }
  return false;
}

// In a high window more rows are in sight than there are numbers.
bool FolderScene::scroll_numbers(int direction) {
  if (!has_numbers()) return false;
  const auto rows = numbered_rows();
  if (rows.isEmpty()) return false;
  const qsizetype first = list0_.indexOf(rows.first().second) + direction * rows.size();
  first_numbered_ = list0_[std::clamp<qsizetype>(first, 0, list0_.size() - rows.size())];
  const double distance = first_numbered_->y - view_.visible_scene_rect().top();
  QScrollBar& bar = *view_.verticalScrollBar();
  bar.setValue(bar.value() + int(distance * view_.transform().m22()));
  update();
  return true;
}

// Also while a menu or a dialog is open.
bool FolderScene::gets_keys() const { return view_.window()->focusWidget() == &view_; }

FolderRowPtr FolderScene::row_at(const QPointF& point) const {
  const auto row = std::ranges::upper_bound(list0_, point.y(), {}, &FolderRow::bottom);
  return row != list0_.end() && (*row)->y <= point.y() ? *row : nullptr;
}

void FolderScene::choose(const FolderRowPtr& row) {
  posline = row;
  update();
}

void FolderScene::go_to(const FolderRowPtr& row) {
  choose(row);
  const int left_edge = int(list0_[0]->x);
  view_.ensureVisible({row->x, row->y, 1, row->h}, left_edge, 0);
}

void FolderScene::press(const FolderRowPtr& row, bool is_click) {
  choose(row);
  row->is_folder ? toggleButtonIcon(row) : emit file_chosen(row->folder_path, is_click);
}

void FolderScene::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  event->accept();  // or the view would draw a box
  const FolderRowPtr row = row_at(event->scenePos());
  if (row && event->button() == Qt::LeftButton) press(row, true);
}

// Of a folder or a text its first press has done what the user wants, but the second one takes the
// keyboard away from a Python file.
void FolderScene::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) {
  event->accept();
  const FolderRowPtr row = row_at(event->scenePos());
  if (row && !row->is_folder && event->button() == Qt::LeftButton) press(row);
}

void FolderScene::contextMenuEvent(QGraphicsSceneContextMenuEvent* event) {
  event->accept();
  if (list0_.isEmpty()) return;
  const bool is_key = event->reason() == QGraphicsSceneContextMenuEvent::Keyboard;
  const FolderRowPtr pressed = is_key ? nullptr : row_at(event->scenePos());
  const FolderRowPtr row = pressed ? pressed : posline ? posline : list0_[0];
  pressed ? choose(row) : go_to(row);
  if (is_key)
    show_menu();
  else
    emit menu_wanted(row, event->screenPos());
}

bool FolderScene::show_menu() {
  const FolderRowPtr row = posline;
  if (!row || !view_.isVisible()) return false;
  go_to(row);
  const QPoint corner = view_.mapFromScene(row->x + 2, row->bottom() - 1);
  emit menu_wanted(row, view_.viewport()->mapToGlobal(corner));
  return true;
}

// What is left over scrolls the view.
void FolderScene::keyPressEvent(QKeyEvent* event) {
  event->ignore();
  if (list0_.isEmpty() || event->modifiers() & ~Qt::KeypadModifier) return;
  const FolderRowPtr row = posline;
  const int key = event->key();
  const int toggling_key =
      row && row->is_folder ? row->icon_is_right ? Qt::Key_Right : Qt::Key_Left : 0;
  if (row && (key == Qt::Key_Return || key == Qt::Key_Enter || key == toggling_key)) {
    event->accept();
    press(row);
  } else if (const std::optional<qsizetype> index = index_after(key)) {
    event->accept();
    go_to(list0_[std::clamp<qsizetype>(*index, 0, list0_.size() - 1)]);
  }
}

std::optional<qsizetype> FolderScene::index_after(int key) const {
  qsizetype index = list0_.indexOf(posline);
  const int page = int(view_.visible_scene_rect().height() / list0_[0]->h);
  switch (key) {
    case Qt::Key_Up:
      return index - 1;
    case Qt::Key_Down:
      return index + 1;
    case Qt::Key_PageUp:
      return index - page;
    case Qt::Key_PageDown:
      return index + page;
    case Qt::Key_Home:
      return 0;
    case Qt::Key_End:
      return list0_.size() - 1;
    case Qt::Key_Left:  // to the folder around it
      while (index > 0 && list0_[--index]->level >= posline->level) {
      }
      return index;
    default:
      return {};
  }
}
