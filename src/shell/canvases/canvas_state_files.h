#pragma once

#include <QStringList>

// What the program keeps of a canvas from one start to the next. Safe to call on every thread.

struct CanvasStateFiles {
  QString json;
  QString pkl;
};
CanvasStateFiles get_json_pkl_paths_from_py(const QString& up_res_path,
                                            const QString& py_file_path);

// Creates the files where they are missing and gives what they tell of the places of the houses.
QStringList check_json_file_existed(const QString& up_res_path, const QString& py_file_path);

// The Python file, or the folder with all that are in it, has moved, and what is kept of them goes
// along.
void move_state_files(const QString& up_res_path, const QString& old_path, const QString& new_path);

// The way back from a JSON file, where folders named "json" and "pkl" stand side by side in a
// project and hold its tree once more.
QString get_pkl_path_from_json(const QString& json_file_path);
QString get_py_path_from_json(const QString& folder_path, const QString& json_file_path);
