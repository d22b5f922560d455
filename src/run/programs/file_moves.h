#pragma once

#include <QList>
#include <QString>
#include <utility>

// A program names its files as they were called when it began. This knows where they are now.
class FileMoves {
 public:
  void program_begins() { moves_.clear(); }
  // Of a file or a folder. What was deleted has no new path.
  void add(const QString& old_path, const QString& new_path) {
    moves_.append({old_path, new_path});
  }
  QString present_path(QString path) const;
  QString path_at_start(QString present_path) const;

 private:
  QList<std::pair<QString, QString>> moves_;
};
