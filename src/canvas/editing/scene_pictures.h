#pragma once

#include <QHash>
#include <QImage>
#include <functional>
#include <set>

#include "base/result.h"
#include "canvas/items/line_pictures.h"

class CanvasScene;

inline const QStringList picture_files{"*.png", "*.jpg", "*.jpeg", "*.gif", "*.bmp"};

// The pictures in the lines of a canvas. The file has their names.
class ScenePictures {
 public:
  explicit ScenePictures(CanvasScene& scene) : scene_(scene) {}

  struct NamedPicture {
    QString path;
    QImage image;
  };
  using PicturesByName = QHash<QString, NamedPicture>;

  // Asks for a picture file and puts it into the current line, at the text cursor or at the end.
  // The picture folder gets a copy.
  void create_pixmap_item();
  // False, with a tip for the user, when the file has no picture or its name can't stand in code.
  bool insert_picture(const QString& file_path, const LinePtr& line, qsizetype index);
  // Copies of the pictures in a line.
  static PicturePlaces pictures_of(const CodeLine& line);
  // Has a line show copies of these, and no others.
  void show(const LinePtr& line, const PicturePlaces& pictures);
  // The text of a line from `start` on has just gone to another one, where it begins at `place`.
  // Its pictures follow; the caller records it.
  void follow_text(const CodeLine& from, qsizetype start, const LinePtr& to, qsizetype place);
  // Lines with pictures whose text is another one than that recorded last.
  QList<LinePtr> changed_lines();
  // Puts a picture back to where it was in its line, with its name if that is gone.
  void recover_insert_pixmap_item(CanvasItemPtr item);
  // Shows every word that is the name of a picture in the picture folder as that picture, or, when
  // all are shown so, as text again. The folder is read in the background.
  void All_instead_line_use_pic_item();
  // The pictures in a folder whose names stand in a text.
  static PicturesByName pictures_for(const QString& text, const QString& folder);
  // What the user is told when there are none.
  UiText no_pictures_text() const;

  // The same content, place and colours, in no line and on no canvas.
  static CanvasItemPtr deepcopy_item(const CanvasItem& item);
  // Asks for a file and writes the whole canvas into it as a picture.
  void export_to_pic();
  // The whole canvas as a picture file, smaller when it would be too large for one. `done` hears
  // whether it could be written.
  void to_pic(const QString& file, const std::function<void(bool)>& done);

 private:
  bool insert_picture(const Result<NamedPicture>& picture, const LinePtr& line, qsizetype index);
  void insert(CanvasItemPtr picture, const LinePtr& line, qsizetype index);
  void show_instead_of_words(const PicturesByName& pictures);
  void set_items(const LinePtr& line, std::vector<CanvasItemPtr> items);
  void tell(const UiText& text);

  CanvasScene& scene_;
  std::set<std::weak_ptr<CodeLine>, std::owner_less<>> lines_;  // that got pictures
};
