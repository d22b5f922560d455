#include "canvas/editing/scene_pictures.h"

#include <QBuffer>
#include <QDir>
#include <QFileDialog>
#include <QTextCursor>

#include "base/background.h"
#include "base/files.h"
#include "base/paths.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/canvas_animated_image_item.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

using NamedPicture = ScenePictures::NamedPicture;

Result<NamedPicture> read_picture(const QString& file_path) {
  const QString file_name = QFileInfo(file_path).fileName();
  if (!is_picture_name(picture_name(file_path)))
    return Error{ui_text("%1 can't stand in code: the name of a picture has to be a Python name.",
                         "%1 不能放进代码：图片的文件名必须是 Python 标识符。")
                     .arg(file_name)};
  const QImage image = read_picture_for_line(file_path);
  if (image.isNull())
    return Error{
        ui_text("%1 has no picture that can be read.", "无法读取图片 %1。").arg(file_name)};
  return NamedPicture{file_path, image};
}

// Puts a copy into the folder, in which pictures are looked for by their names.
Result<NamedPicture> keep_picture(const QString& file_path, const QString& folder) {
  Result<NamedPicture> picture = read_picture(file_path);
  if (!picture || folder.isEmpty()) return picture;
  const QString copy = QDir(folder).filePath(QFileInfo(file_path).fileName());
  for (const QString& file : QDir(folder).entryList(picture_files, QDir::Files)) {
    if (picture_name(file) != picture_name(file_path)) continue;
    picture->path = QDir(folder).filePath(file);
    if (read_file(picture->path).value_or({}) == read_file(file_path).value_or({})) return picture;
    return Error{ui_text("Another picture has this name already: %1. Rename yours first.",
                         "已有另一张同名图片：%1。请先重命名您的图片。")
                     .arg(QDir::toNativeSeparators(picture->path))};
  }
  if (!QDir().mkpath(folder) || !QFile::copy(file_path, copy))
    return Error{ui_text("Could not write the picture %1.", "无法写入图片 %1。")
                     .arg(QDir::toNativeSeparators(copy))};
  picture->path = copy;
  return picture;
}

CanvasItemPtr make_picture(const QString& file_path, const QPixmap& pixmap) {
  if (is_gif(file_path)) return CanvasItemPtr(new CanvasAnimatedImageItem(file_path));
  return CanvasItemPtr(new CanvasPixmapItem(file_path, {}, pixmap));
}

using PlacedNames = std::map<qsizetype, QString>;

PlacedNames names_in(QStringView text, const QStringList& names) {
  PlacedNames places;
  for (const QString& name : names)
    for (qsizetype at = find_name(text, name); at >= 0; at = find_name(text, name, at + 1))
      places.emplace(at, name);
  return places;
}

}  // namespace

void ScenePictures::create_pixmap_item() {
  const LinePtr line = scene_.posline;
  if (!line || line->codelineno_with_comment() == 0)
    return tell(ui_text("Click the line that shall get the picture.", "请先点击要插入图片的行。"));
  qsizetype index = line->text_find().size();
  const CanvasCodeLineItem* item = scene_.edit().in_edit_text_item;
  if (item && item->line_belongto.lock() == line)
    index = item->get_pos_of_self().second + item->textCursor().position();

  const Language language = scene_.main_window().state.language;
  auto* dialog = new QFileDialog(
      scene_.canvas_widget(), ui_text("Add a picture", "添加图片").in(language), {},
      ui_text("Pictures", "图片").in(language) + " (" + picture_files.join(' ') + ')');
  dialog->setFileMode(QFileDialog::ExistingFile);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  const auto add_picture = [this, line, index](const QString& file_path) {
    in_background(
        &scene_,
        [file_path, folder = scene_.main_window().state.pics_path] {
          return keep_picture(file_path, folder);
        },
        [this, line, index](const Result<NamedPicture>& picture) {
          if (insert_picture(picture, line, index))
            tell(ui_text("When the file is opened again, Ctrl+G shows its pictures.",
                         "再次打开文件时，按 Ctrl+G 显示其中的图片。"));
        });
  };
  QObject::connect(dialog, &QFileDialog::fileSelected, &scene_, add_picture);
  dialog->open();
}

bool ScenePictures::insert_picture(const QString& file_path, const LinePtr& line, qsizetype index) {
  return insert_picture(read_picture(file_path), line, index);
}

bool ScenePictures::insert_picture(const Result<NamedPicture>& picture, const LinePtr& line,
                                   qsizetype index) {
  if (!picture) tell(picture.error());
  if (!picture || !is_on_canvas(line)) return false;  // taken out while the user chose the file
  insert(make_picture(picture->path, QPixmap::fromImage(picture->image)), line, index);
  return true;
}

void ScenePictures::recover_insert_pixmap_item(CanvasItemPtr item) {
  const LinePtr line = item->line_belongto.lock();
  const int index = static_cast<PictureItem&>(*item).posindex;
  if (is_on_canvas(line)) insert(std::move(item), line, index);
}

void ScenePictures::insert(CanvasItemPtr picture, const LinePtr& line, qsizetype index) {
  const QString name = picture->toPlainText();
  QString text = line->text_find().toString();
  index = std::clamp<qsizetype>(index, 0, text.size());
  if (index < text.size() && continues_name(text[index]))  // never within a name
    while (index > 0 && continues_name(text[index - 1])) --index;
  qsizetype grown = 0;
  qsizetype place = index;
  if (find_name(text, name, index) != index) {
    const QString before = index > 0 && continues_name(text[index - 1]) ? " " : "";
    const QString after = index < text.size() && continues_name(text[index]) ? " " : "";
    text.insert(index, before + name + after);
    grown = before.size() + name.size() + after.size();
    place += before.size();
  }
  scene_.undo().record(SceneUndo::Kind::add_items, [&] {
    scene_.undo().old_line_stored(line);
    std::vector<CanvasItemPtr> code = std::exchange(record_of(*line).items, {});
    PicturePlaces pictures;
    for (auto& [start, old_picture] : take_pictures(code))
      pictures.emplace(start < index ? start : start + grown, std::move(old_picture));
    static_cast<PictureItem&>(*picture).posindex = int(place);
    pictures.insert_or_assign(place, std::move(picture));
    scene_.document().set_text(line, text);
    set_items(line, items_with_pictures(text, std::move(pictures), std::move(code)));
  });
}

PicturePlaces ScenePictures::pictures_of(const CodeLine& line) {
  PicturePlaces copies;
  if (!LineItems::has_items(line)) return copies;
  qsizetype start = 0;
  for (const CanvasItemPtr& item : find_record(line)->items) {
    if (item->item_type == CanvasItem::Picture) copies.emplace(start, deepcopy_item(*item));
    start += item->toPlainText().size();
  }
  return copies;
}

void ScenePictures::show(const LinePtr& line, const PicturePlaces& pictures) {
  PicturePlaces copies;
  for (const auto& [start, picture] : pictures) copies.emplace(start, deepcopy_item(*picture));
  std::vector<CanvasItemPtr> code = std::exchange(record_of(*line).items, {});
  take_pictures(code);
  set_items(line,
            items_with_pictures(line->text_find().toString(), std::move(copies), std::move(code)));
}

void ScenePictures::follow_text(const CodeLine& from, qsizetype start, const LinePtr& to,
                                qsizetype place) {
  PicturePlaces moved;
  for (auto& [at, picture] : pictures_of(from))
    if (at >= start) moved.emplace(at - start + place, std::move(picture));
  if (moved.empty()) return;
  scene_.undo().old_line_stored(to);
  moved.merge(pictures_of(*to));
  show(to, moved);
}

QList<LinePtr> ScenePictures::changed_lines() {
  QList<LinePtr> lines;
  std::erase_if(lines_, [&](const std::weak_ptr<CodeLine>& entry) {
    const LinePtr line = entry.lock();
    if (!line || !LineItems::size_with_pictures(*line)) return true;
    // Until the document is settled, only one line of a header has the new text.
    const LinePtr in_file = line_in_file(line);
    const QString old_source = scene_.document().recorded_source(in_file);
    if (old_source != line->source() || old_source != in_file->source()) lines += line;
    return false;
  });
  return lines;
}

void ScenePictures::All_instead_line_use_pic_item() {
  in_background(
      &scene_,
      [folder = scene_.main_window().state.pics_path, text = scene_.document().text()] {
        return pictures_for(text, folder);
      },
      [this](const PicturesByName& pictures) { show_instead_of_words(pictures); });
}

ScenePictures::PicturesByName ScenePictures::pictures_for(const QString& text,
                                                          const QString& folder) {
  PicturesByName pictures;
  if (folder.isEmpty()) return pictures;  // QDir would take the current one
  for (const QString& file : QDir(folder).entryList(picture_files, QDir::Files)) {
    const QString name = picture_name(file);
    if (!is_picture_name(name) || find_name(text, name) < 0) continue;
    const QString path = QDir(folder).filePath(file);
    if (const QImage image = read_picture_for_line(path); !image.isNull())
      pictures.insert(name, {path, image});
  }
  return pictures;
}

UiText ScenePictures::no_pictures_text() const {
  return ui_text("No picture in %1 is named like a word on this canvas.",
                 "%1 中没有与此画布上的单词同名的图片。")
      .arg(QDir::toNativeSeparators(scene_.main_window().state.pics_path));
}

void ScenePictures::show_instead_of_words(const PicturesByName& pictures) {
  std::vector<std::pair<LinePtr, PlacedNames>> lines;
  for (const LinePtr& line : scene_.document().get_all_item_lines_from_canvas_scene(true)) {
    PlacedNames names = names_in(line->text_find(), pictures.keys());
    if (!names.empty()) lines.emplace_back(line, std::move(names));
  }
  if (lines.empty()) return tell(no_pictures_text());
  const bool all_shown = std::all_of(lines.begin(), lines.end(), [&](const auto& entry) {
    const std::vector<CanvasItemPtr>& items = record_of(*entry.first).items;
    const auto is_shown = [&](const CanvasItemPtr& item) {
      return item->item_type == CanvasItem::Picture && pictures.contains(item->toPlainText());
    };
    return std::count_if(items.begin(), items.end(), is_shown) == std::ssize(entry.second);
  });
  QHash<QString, QPixmap> pixmaps;  // one for all words
  for (const auto& [name, picture] : pictures.asKeyValueRange())
    pixmaps[name] = QPixmap::fromImage(picture.image);
  for (const auto& [line, names] : lines) {
    std::vector<CanvasItemPtr> code = std::exchange(record_of(*line).items, {});
    PicturePlaces shown = take_pictures(code);
    for (const auto& [place, name] : names) {
      if (all_shown)
        shown.erase(place);
      else if (!shown.contains(place))
        shown.emplace(place, make_picture(pictures[name].path, pixmaps[name]));
    }
    const QString text = line->text_find().toString();
    set_items(line, items_with_pictures(text, std::move(shown), std::move(code)));
  }
  // The line in edit may be no header any more, so that its house goes now.
  scene_.undo().record(SceneUndo::Kind::replace_content_of_lines, [] {});
}

void ScenePictures::set_items(const LinePtr& line, std::vector<CanvasItemPtr> items) {
  scene_.line_items().set_items(line, std::move(items));
  lines_.insert(line);
  scene_.changed_add_item(line);  // it may be higher now
}

CanvasItemPtr ScenePictures::deepcopy_item(const CanvasItem& item) {
  CanvasItemPtr copy;
  if (item.item_type == CanvasItem::Picture) {
    copy = static_cast<const PictureItem&>(item).copy();
    static_cast<PictureItem&>(*copy).set_color(static_cast<const PictureItem&>(item).color());
  } else {
    const auto& old_code = static_cast<const CanvasCodeLineItem&>(item);
    auto* code = new CanvasCodeLineItem(old_code.toPlainText(), old_code.fix_color);
    copy.reset(code);
    code->setFont(old_code.font());
    if (const LinePtr line = item.line_belongto.lock()) code->set_lexer_state(line->lexer_state());
  }
  copy->setPos(item.graphics().pos());
  copy->graphics().setScale(item.graphics().scale());
  copy->original_opacity = item.original_opacity;
  copy->graphics().setOpacity(item.original_opacity);
  return copy;
}

void ScenePictures::export_to_pic() {
  const Language language = scene_.main_window().state.language;
  const QString& python_path = scene_.pyfile_path;
  auto* dialog = new QFileDialog(
      scene_.canvas_widget(), ui_text("Save File", "保存文件").in(language),
      python_path.isEmpty() ? "canvas.png" : split_extension(python_path).first + ".png",
      ui_text("Files (*.jpg *.jpeg *.png *.bmp)", "文件 (*.jpg *.jpeg *.png *.bmp)").in(language));
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setDefaultSuffix("png");
  QObject::connect(dialog, &QFileDialog::fileSelected, &scene_, [this](const QString& file) {
    to_pic(file, [this, file](bool is_written) {
      if (is_written) return tell(ui_text("Export successfully!", "导出成功！"));
      scene_.main_window().message_box(
          ui_text("Could not write the picture %1.", "无法写入图片 %1。").arg(file));
    });
  });
  dialog->open();
}

void ScenePictures::to_pic(const QString& file, const std::function<void(bool)>& done) {
  constexpr double longest_side = 32767;  // painters draw no further
  constexpr double most_pixels = 3e7;     // many programs open no more
  const QSizeF size = scene_.sceneRect().size();
  const double scale = std::min({1.0, longest_side / std::max(size.width(), size.height()),
                                 std::sqrt(most_pixels / (size.width() * size.height()))});
  QImage image((size * scale).toSize(), QImage::Format_RGB32);
  if (image.isNull()) return done(false);
  QPainter painter(&image);
  scene_.render(&painter);
  painter.end();
  const auto write = [image, file] {
    QBuffer content;
    return image.save(&content, QFileInfo(file).suffix().toLatin1()) &&
           write_file(file, content.data()).has_value();
  };
  in_background(&scene_, write, done);
}

void ScenePictures::tell(const UiText& text) {
  scene_.main_window().show_message(scene_.canvas_widget(), text);
}
