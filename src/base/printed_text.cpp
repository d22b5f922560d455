/*
 * Turns raw program output into plain text and keeps that text in bounded room. PrintedTextDecoder
 * holds back a character cut by the end of a read, drops commands to the terminal and passes on a
 * carriage return when a line begun in earlier text is replaced; PrintedText obeys it on
 * appending. New text enters at the end; what overflows there moves to the beginning until that is
 * full, and is then merely counted.
 */
#include "base/printed_text.h"

#include <algorithm>

namespace {

constexpr qsizetype beginning_size = 50'000;

// How many bytes at the end are the beginning of a character.
int cut_character_size(const QByteArray& bytes) {
  // After the bytes E2 82 the loop passes 82, finds E2, which begins three bytes, and returns 2;
  // once AC has followed it returns 0.
  for (int size = 1; size <= std::min(3, int(bytes.size())); ++size) {
    const auto byte = uchar(bytes[bytes.size() - size]);
    if (byte < 0x80 || byte > 0xf4) return 0;  // no character begins with the latter
    if (byte < 0xc0) continue;
    const int whole_size = byte < 0xe0 ? 2 : byte < 0xf0 ? 3 : 4;
    return size < whole_size ? size : 0;
  }
  return 0;
}

bool is_control_character(QChar character) {
  return character < ' ' && character != '\n' && character != '\t';
}

void start_line_anew(QString& text) {
  text.truncate(text.lastIndexOf('\n') + 1);
  if (text.isEmpty()) text = '\r';  // the line has begun in the text before
}

}  // namespace

QString PrintedTextDecoder::decode(QByteArrayView bytes) {
  // QStringDecoder loses the next character when a read ends within a broken one.
  undecoded_.append(bytes);
  const int cut_size = bytes.isEmpty() ? 0 : cut_character_size(undecoded_);
  const QString decoded = QString::fromUtf8(QByteArrayView(undecoded_).chopped(cut_size));
  undecoded_ = undecoded_.last(cut_size);
  const bool is_plain =
      command_end_ == 0 && !has_returned_ && std::ranges::none_of(decoded, is_control_character);
  if (is_plain) return decoded;
  QString text;
  for (const QChar character : decoded) take(character, text);
  return text;
}

void PrintedTextDecoder::take(QChar character, QString& text) {
  if (character == '\x1b') {
    command_end_ = '0';
    return;
  }
  // For ESC [ 31m the end goes from '0' to '@', the digits stay below it and the m ends the
  // command. A control character ends an unfinished command and is then handled as usual.
  const char16_t command_end = std::exchange(command_end_, 0);
  if (command_end != 0 && character >= ' ') {
    if (character < command_end)
      command_end_ = command_end;
    else if (command_end == '0' && character == '[')  // colours and places
      command_end_ = '@';
    else if (command_end == '0' && character == ']')  // titles, up to a control character
      command_end_ = 0xffff;
    return;
  }
  if (character == '\r') {
    has_returned_ = true;
    return;
  }
  if (is_control_character(character)) return;
  // CR LF is an ordinary line end, but in 50% CR 60% the 6 clears the old line first.
  if (std::exchange(has_returned_, false) && character != '\n') start_line_anew(text);
  text += character;
}

void append_printed(QString& text, QStringView more) {
  if (more.startsWith('\r')) {
    start_line_anew(text);
    more = more.sliced(1);
  }
  text += more;
}

void PrintedText::append(QStringView text) {
  append_printed(end_, text);
  shorten_end(end_size_);
}

void PrintedText::append(const PrintedText& more) {
  append(more.beginning_);
  if (more.missing_lines_ > 0) {
    // Emptying the end first joins both gaps into one, ahead of the end of `more`.
    shorten_end(0);
    missing_size_ += more.missing_size_;
    missing_lines_ += more.missing_lines_;
  }
  append(more.end_);
}

// What goes from the end first fills the beginning.
void PrintedText::shorten_end(qsizetype size) {
  // With the default sizes, 210,000 characters at once leave 150,000 at the end, 50,000 at the
  // beginning and 10,000 counted as missing.
  qsizetype excess = end_.size() - size;
  if (excess <= 0) return;
  const qsizetype kept = std::min(excess, beginning_size - beginning_.size());
  append_printed(beginning_, QStringView(end_).first(kept));
  excess -= kept;
  if (excess > 0) {
    // A gap within a single line still touches that line, so the count starts at 1.
    if (missing_lines_ == 0) missing_lines_ = 1;
    missing_lines_ += QStringView(end_).sliced(kept, excess).count('\n');
    missing_size_ += excess;
  }
  end_.remove(0, kept + excess);
}

QString PrintedText::text() const {
  QString text = beginning_;
  if (missing_size_ > 0) text += QString("\n... %1 characters left out ...\n").arg(missing_size_);
  append_printed(text, end_);
  if (text.startsWith('\r')) text.remove(0, 1);
  return text;
}
