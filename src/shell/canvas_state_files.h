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
