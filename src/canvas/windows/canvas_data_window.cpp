#include "canvas/windows/canvas_data_window.h"

#include <QTextEdit>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/picture_item.h"

CanvasJsonWindow::CanvasJsonWindow(CanvasWidget* parent)
    : CanvasWindow(parent, new QTextEdit),
      canvas_widget_(parent),
      edit_(static_cast<QTextEdit*>(centralWidget())) {
  edit_->setPlaceholderText(
      ui_text("The structure of this file has not been saved yet.", "尚未保存此文件的结构。")
          .in(parent->main_window().state.language));
}

// A file's text can look like markup.
void CanvasJsonWindow::setText(const QString& value) { edit_->setPlainText(value); }

void CanvasJsonWindow::set_canvas_size(const Json& value) {
  const Json size = value["canvas_size"];
  if (size.size() == 2)
    canvas_widget_->canvas_scene()->setSceneRect(0, 0, size[0].to_double(), size[1].to_double());
}

Result<> CanvasJsonWindow::set_items(const Json& value) {
  const Json items = value["items"];
  const auto breaks_line = [](const Json& item) {
    static const QRegularExpression line_end("[\r\n]");
    return (item["white_space"].to_string() + item["text"].to_string()).contains(line_end);
  };
  if (items.type() != Json::Type::Array || std::any_of(items.begin(), items.end(), breaks_line))
    return Error{ui_text("The file holds no canvas.", "该文件不包含画布。")};
  QList<LinesState::Place> lines;
  QList<std::pair<LinePtr, Json>> pictures;
  for (const Json& item : items) {
    if (item["type"] == "line") {
      const Json white_space = item["white_space"];  // older files only have its width
      const QString beginning = white_space.type() == Json::Type::String
                                    ? white_space.to_string()
                                    : QString(item["indent"].to_integer(), ' ');
      const QString source = beginning + item["text"].to_string();
      lines += {std::make_shared<CodeLine>(source), int(lines.size()) + 1};
    } else if (item["type"] == "picture" && !lines.isEmpty()) {
      pictures += {lines.last().line, item};
    }
  }
  CanvasScene& scene = *canvas_widget_->canvas_scene();
  scene.edit().leave();
  scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
    scene.document().take_lines(scene.document().item_line_list_as_codelineno());
    put_back(scene.document(), lines);
    for (const auto& [line, picture] : pictures) {
      const QString file = picture["file"].to_string();
      const qsizetype index =
          find_name(line->text_find(), picture_name(file), picture["index"].to_integer());
      if (index >= 0) scene.pictures().insert_picture(file, line, index);
    }
  });
  return {};
}
