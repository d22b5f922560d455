#pragma once

#include <QString>

// Printed text is what a terminal shows of a program's output. It has no colours and only line
// feeds for line ends. When it begins with a carriage return, it takes the place of the unfinished
// line before it, as progress bars do.

// Makes it from the output, read by read.
class PrintedTextDecoder {
 public:
  // No bytes at all mean the end.
  QString decode(QByteArrayView bytes);

 private:
  void take(QChar character, QString& text);

  QByteArray undecoded_;      // a character that the end of a read has cut
  char16_t command_end_ = 0;  // where a command to the terminal ends: at this letter or a later one
  bool has_returned_ = false;  // only the next character tells whether the line starts anew
};

void append_printed(QString& text, QStringView more);

// What a program has printed, in bounded room: of a long text the beginning and the end are kept.
class PrintedText {
 public:
  PrintedText() = default;
  explicit PrintedText(qsizetype end_size) : end_size_(end_size) {}

  void append(QStringView text);
  void append(const PrintedText& more);
  // With a note in place of what is missing.
  QString text() const;

  const QString& beginning() const { return beginning_; }
  // Between the beginning and the end, also in part.
  qsizetype missing_lines() const { return missing_lines_; }
  const QString& end() const { return end_; }

 private:
  void shorten_end(qsizetype size);

  qsizetype end_size_ = 150'000;
  QString beginning_;  // empty while all has room at the end
  QString end_;
  qsizetype missing_size_ = 0;
  qsizetype missing_lines_ = 0;
};
