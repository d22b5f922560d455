#include "app/resource_folder.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include "base/files.h"
#include "base/python_value.h"

namespace {

bool is_usable(const QString& folder) {
  const QString settings = folder + "/Plenwick_res";
  return QDir().mkpath(settings) && QFileInfo(folder).isWritable() &&
         QFileInfo(settings).isWritable();
}

Result<> fill(const QString& folder) {
  for (const QString name :
       {"main.py", "1.icns", "Plenwick_res/images/English.png", "Plenwick_res/images/中文.png",
        "simple_video_config/student_teacher.png", "simple_video_config/student_teacher_cn.json",
        "simple_video_config/student_teacher_en.json"}) {
    const QString path = folder + "/" + name;
    if (QFileInfo::exists(path)) continue;
    QDir().mkpath(QFileInfo(path).path());
    Result<QByteArray> content = read_file(":/resource/" + name);
    if (!content) return Error{content.error()};
    const QString program = PythonValue(QCoreApplication::applicationFilePath()).repr();
    content->replace("\"@program@\"", program.toUtf8());
    if (Result<> written = write_file(path, *content); !written) return written;
  }
  return {};
}

}  // namespace

QStringList resource_folder_places() {
  return {QCoreApplication::applicationDirPath(),
          QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/dromble"};
}

Result<QString> ensure_resource_folder(const QStringList& places) {
  Q_INIT_RESOURCE(resource);
  for (const QString& place : places) {
    const QString folder = place + "/dromble_resource";
    if (!is_usable(folder)) continue;
    if (const Result<> filled = fill(folder); !filled) return Error{filled.error()};
    return folder;
  }
  return Error{ui_text("No place for the program's settings can be written: %1",
                       "没有可写入的位置来保存程序设置：%1")
                   .arg(places.join(", "))};
}
