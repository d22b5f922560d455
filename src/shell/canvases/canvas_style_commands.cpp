#include "shell/canvases/canvas_style_commands.h"

#include <QColorDialog>
#include <QDir>
#include <QFileDialog>
#include <QFontDialog>
#include <QInputDialog>
#include <QMessageBox>

#include "base/background.h"
#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/picture_item.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/scene_json.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/look/messenger.h"

namespace {

UiText json_files() { return ui_text("Files (*.json)", "文件 (*.json)"); }
UiText no_item_text() { return ui_text("Please first choose one item.", "请先选择一个元素。"); }

QInputDialog* ask_number(QWidget* window, const QString& title, const QString& label) {
  auto* dialog = new QInputDialog(window);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setInputMode(QInputDialog::DoubleInput);
  dialog->setWindowTitle(title);
  dialog->setLabelText(label);
  dialog->open();
  return dialog;
}

QMessageBox* open_box(QWidget* window, QMessageBox::Icon icon, const QString& title,
                      const QString& text, QMessageBox::StandardButtons buttons) {
  auto* box = new QMessageBox(icon, title, text, buttons, window);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->setTextFormat(Qt::PlainText);
  box->open();
  return box;
}

// The folder is created if it is missing.
QStringList pictures_in(const QString& folder) {
  QDir().mkpath(folder);
  return QDir(folder).entryList(picture_files, QDir::Files | QDir::Hidden);
}

}  // namespace

// Without one the user gets the tip.
template <typename Item>
Item* CanvasStyleCommands::chosen_item(const UiText& tip) {
  const CanvasWidget* canvas = registry_.get_active_canvas_widget();
  auto* item = canvas ? dynamic_cast<Item*>(canvas->canvas_scene()->focusItem()) : nullptr;
  if (!item) messenger_.show_tips(tip);
  return item;
}

// In all dialogs the answer goes to the item's timer, or to the canvas: when these are gone by
// then, nothing happens.
void CanvasStyleCommands::scale_item() {
  auto* item = chosen_item<CanvasItem>(
      ui_text("Please first choose one item to scale.", "请先选择要缩放的元素。"));
  if (!item) return;
  QInputDialog* dialog =
      ask_number(host_.window(), ui_text("Scale item", "缩放元素").in(host_.state.language),
                 ui_text("Please input the factor:", "请输入倍数：").in(host_.state.language));
  dialog->setDoubleRange(-INT_MAX, INT_MAX);
  dialog->setDoubleDecimals(1);
  dialog->setDoubleValue(item->graphics().scale());
  connect(dialog, &QInputDialog::doubleValueSelected, &item->effect.timer, [item](double factor) {
    if (factor != 0) item->graphics().setScale(factor);  // else nobody could choose it again
  });
}

void CanvasStyleCommands::set_item_color() {
  auto* item = chosen_item<CanvasItem>(no_item_text());
  if (!item) return;
  auto* dialog = new QColorDialog(host_.window());
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setOption(QColorDialog::ShowAlphaChannel);
  const auto set_color = [item](const QColor& color) {
    CanvasScene* scene = item->canvas_scene();
    if (item->item_type == CanvasItem::Picture)
      static_cast<PictureItem*>(item)->set_color(color);
    else if (scene)
      scene->undo().set_color(scene->upitem(*item), color);
  };
  connect(dialog, &QColorDialog::colorSelected, &item->effect.timer, set_color);
  dialog->open();
}

void CanvasStyleCommands::set_text_item_font() {
  auto* item = chosen_item<CanvasCodeLineItem>(
      ui_text("Please first choose one text item.", "请先选择一个文本元素。"));
  if (!item) return;
  auto* dialog = new QFontDialog(host_.window());
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFontDialog::fontSelected, item, [item](const QFont& font) {
    item->setFont(font);
    CanvasScene* scene = item->canvas_scene();
    if (!scene) return;
    scene->undo().record(SceneUndo::Kind::replace_content_of_lines, [&] {
      scene->changed_add_item(scene->upitem(*item));  // it needs other room
    });
  });
  dialog->open();
}

void CanvasStyleCommands::show_change_opacity_dialog() {
  const auto* item = chosen_item<CanvasItem>(no_item_text());
  if (!item) return;
  const Language language = host_.state.language;
  QInputDialog* dialog =
      ask_number(host_.window(), ui_text("Opacity", "不透明度").in(language),
                 ui_text("From 0, not to be seen, to 1:", "从 0（看不见）到 1：").in(language));
  dialog->setDoubleRange(0, 1);
  dialog->setDoubleStep(0.1);
  dialog->setDoubleValue(item->original_opacity);
  connect(dialog, &QInputDialog::doubleValueSelected, this, &CanvasStyleCommands::change_opacity);
}

void CanvasStyleCommands::change_opacity(double opacity) {
  auto* item = chosen_item<CanvasItem>(no_item_text());
  if (!item) return;
  item->graphics().setOpacity(opacity);
  item->original_opacity = opacity;
}

void CanvasStyleCommands::show_change_canvas_size_dialog() {
  if (CanvasWidget* canvas = registry_.get_active_canvas_widget()) canvas->resize_canvas();
}

void CanvasStyleCommands::clear() {
  if (CanvasWidget* canvas = registry_.get_active_canvas_widget()) clear(*canvas);
}

void CanvasStyleCommands::clear(CanvasWidget& canvas) {
  canvas.canvas_scene()->clear();
  canvas.widget_file_path.clear();
  canvas.current_json_save_path.clear();
  canvas.setWindowTitle(ui_text("Canvas", "画布").in(canvas.main_window().state.language));
}

void CanvasStyleCommands::new_file() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  when_saved(*canvas, [canvas] {
    clear(*canvas);
    canvas->resize_canvas();
  });
}

void CanvasStyleCommands::when_saved(CanvasWidget& canvas, const std::function<void()>& then) {
  if (canvas.canvas_scene()->saving().save_before_closing()) return then();
  const Language language = host_.state.language;
  const QMessageBox* box =
      open_box(host_.window(), QMessageBox::Question, ui_text("Tip", "提示").in(language),
               ui_text("Canvas hasn't been saved. Do you want to save?", "画布尚未保存。要保存吗？")
                   .in(language),
               QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
  connect(box, &QMessageBox::finished, &canvas, [&canvas, then](int answer) {
    if (answer == QMessageBox::No ||
        (answer == QMessageBox::Yes &&
         canvas.canvas_scene()->saving().canvas_scene_to_py_complete()))
      then();
  });
}

void CanvasStyleCommands::import_file() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  when_saved(*canvas, [this, canvas] {
    auto* dialog =
        new QFileDialog(host_.window(), ui_text("Import File", "导入文件").in(host_.state.language),
                        "./", json_files().in(host_.state.language));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFile);
    connect(dialog, &QFileDialog::fileSelected, canvas,
            [this, canvas](const QString& path) { import_file(*canvas, path); });
    dialog->open();
  });
}

void CanvasStyleCommands::import_file(CanvasWidget& canvas, const QString& path) {
  const auto read = [path]() -> Result<Json> {
    const Result<QByteArray> content = read_file(path);
    return content ? parse_json(*content) : Error{content.error()};
  };
  in_background(&canvas, read, [this, &canvas](const Result<Json>& data) {
    if (data) canvas.json_window()->set_canvas_size(*data);
    const Result<> shown = data ? canvas.json_window()->set_items(*data) : Error{data.error()};
    if (!shown)
      open_box(host_.window(), QMessageBox::Critical,
               ui_text("Error", "错误").in(host_.state.language),
               ui_text("File Open Error: ", "打开文件出错：").in(host_.state.language) +
                   shown.error().in(host_.state.language),
               QMessageBox::Ok);
  });
}

void CanvasStyleCommands::choose_file(CanvasWidget& canvas, const QString& suffix,
                                      const UiText& filter,
                                      const std::function<void(const QString&)>& then) {
  auto* dialog =
      new QFileDialog(host_.window(), ui_text("Save File", "保存文件").in(host_.state.language),
                      "./", filter.in(host_.state.language));
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setDefaultSuffix(suffix);
  connect(dialog, &QFileDialog::fileSelected, &canvas, then);
  dialog->open();
}

bool CanvasStyleCommands::save_json() {
  const CanvasWidget* canvas = registry_.get_active_canvas_widget();
  return canvas && canvas->canvas_scene()->saving().canvas_scene_to_py_complete();
}

void CanvasStyleCommands::save_structure() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  const auto write_lines = [this, canvas](const QString& file) {
    canvas->current_json_save_path = file;
    CanvasScene& scene = *canvas->canvas_scene();
    scene.saving().save_structure();
    if (file != json_file_path(host_.state.up_res_path, scene.pyfile_path))  // written already
      write(file, scene.saving().structure_list.join('\n'));
  };
  if (canvas->current_json_save_path.isEmpty())
    choose_file(*canvas, "json", json_files(), write_lines);
  else
    write_lines(canvas->current_json_save_path);
}

void CanvasStyleCommands::save_json_as() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  choose_file(*canvas, "json", json_files(), [this, canvas](const QString& file) {
    canvas->current_json_save_path = file;
    write(file, canvas_scene_to_json(*canvas->canvas_scene()));
  });
}

void CanvasStyleCommands::write(const QString& file, const QString& text) {
  in_background(
      this, [=] { return write_file(file, text.toUtf8()); },
      [this](const Result<>& written) {
        if (!written) messenger_.show_tips(written.error());
      });
}

void CanvasStyleCommands::load_pics_to_index() {
  in_background(
      this, [folder = host_.state.pics_path] { return pictures_in(folder); },
      [this](const QStringList& names) { pics_names_list_to_code += names; });
}

void CanvasStyleCommands::add_pics_in_folder_to_cache() {
  const auto read = [folder = host_.state.pics_path] {
    QHash<QString, QImage> images;
    for (const QString& name : pictures_in(folder))
      images[picture_name(name)] = QImage(folder + '/' + name);
    return images;
  };
  in_background(this, read, [this](const QHash<QString, QImage>& images) {
    for (const auto& [name, image] : images.asKeyValueRange())
      pixmap_dict[name] = QPixmap::fromImage(image);
  });
}
