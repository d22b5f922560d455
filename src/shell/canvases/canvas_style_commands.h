#pragma once

#include <QHash>
#include <QObject>
#include <QPixmap>
#include <functional>

#include "base/ui_text.h"

class CanvasHost;
class CanvasRegistry;
class CanvasWidget;
class Messenger;

// Changes the look of the canvas in front, and writes it into files of the user's choice.
class CanvasStyleCommands : public QObject {
  Q_OBJECT
 public:
  CanvasStyleCommands(CanvasRegistry& registry, CanvasHost& host, Messenger& messenger)
      : registry_(registry), host_(host), messenger_(messenger) {}

  // For the item that has the keyboard focus. Each asks how it shall be.
  void scale_item();
  void set_item_color();
  void set_text_item_font();
  void show_change_opacity_dialog();
  void change_opacity(double opacity);

  void show_change_canvas_size_dialog();
  // Leaves an empty canvas without a file.
  void clear();
  // The same for the user, who is asked first when the text can't be saved.
  void new_file();
  // Shows on this canvas what save_json_as() has written, also after asking.
  void import_file();

  // The text of the program; true when it is on disk.
  bool save_json();
  // How the houses are arranged.
  void save_structure();
  // What stands where.
  void save_json_as();

  // The pictures in the picture folder, read in the background.
  void load_pics_to_index();
  void add_pics_in_folder_to_cache();
  QStringList pics_names_list_to_code;
  QHash<QString, QPixmap> pixmap_dict;  // by name without extension

 private:
  template <typename Item>
  Item* chosen_item(const UiText& tip);
  void choose_file(CanvasWidget& canvas, const QString& suffix, const UiText& filter,
                   const std::function<void(const QString&)>& then);
  void write(const QString& file, const QString& text);
  static void clear(CanvasWidget& canvas);
  void when_saved(CanvasWidget& canvas, const std::function<void()>& then);
  void import_file(CanvasWidget& canvas, const QString& path);

  CanvasRegistry& registry_;
  CanvasHost& host_;
  Messenger& messenger_;
};
