#include "run/processes/program_output.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>

#include "base/python_text.h"

namespace {

constexpr int output_size = 1024 * 1024;

// In ms. The first lets a program print many lines before this thread runs again: to wake it for
// each of them costs the program more time than printing.
constexpr int read_pause = 2;
constexpr int report_pause = 100;
constexpr int report_pause_behind = 10;  // while more reports wait than the window takes at once

// What the window can take in at once. Reports wait in their file until it has done so.
constexpr qsizetype most_lines = 10'000;
constexpr qsizetype most_marked_size = 64 * 1024;
constexpr qsizetype most_question_size = 4 * 1024 * 1024;  // with a whole web page

// Python's word before it asks where it can't hide what is typed.
constexpr QStringView password_mark = u"Warning: Password input may be echoed.";

bool is_marked(QStringView line) {
  static constexpr QStringView beginnings[] = {u"settrace_call", u"eval expresstion:",
                                               u"After line local value", top_text_mark};
  return std::ranges::any_of(beginnings, [&](QStringView text) { return line.startsWith(text); });
}

}  // namespace

QStringList ProgramOutput::top_texts() const {
  QStringList texts;
  for (const QString& line : marked_lines)
    if (line.startsWith(top_text_mark)) texts += strip(line.sliced(top_text_mark.size()));
  return texts;
}

ProgramOutputReader::ProgramOutputReader(int output, const QString& report_file,
                                         bool takes_questions, std::function<void()> tell)
    : output_(output),
      takes_questions_(takes_questions),
      wake_(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)),
      tell_(std::move(tell)),
      buffer_(output_size, Qt::Uninitialized),
      report_file_(report_file) {
  ::fcntl(output_, F_SETFL, O_NONBLOCK);
  // With the usual 64 KB a program that prints much would wait for this thread.
  ::fcntl(output_, F_SETPIPE_SZ, output_size);
  if (!report_file.isEmpty() && report_file_.open(QIODevice::ReadOnly))
    report_pause_ = report_pause;
  thread_ = std::thread([this] { read_until_the_end(); });
}

ProgramOutputReader::~ProgramOutputReader() {
  {
    const std::scoped_lock lock(mutex_);
    shared_.is_stopping = true;
  }
  ::eventfd_write(wake_, 1);
  thread_.join();
  if (output_ != -1) ::close(output_);
  ::close(wake_);
}

void ProgramOutputReader::program_has_ended() {
  {
    const std::scoped_lock lock(mutex_);
    shared_.program_has_ended = true;
  }
  ::eventfd_write(wake_, 1);
}

std::optional<ProgramOutputReader::Batch> ProgramOutputReader::take() {
  const std::scoped_lock lock(mutex_);
  if (!std::exchange(shared_.is_told, false)) return {};
  return std::exchange(shared_.waiting, {});
}

void ProgramOutputReader::wait() const {
  pollfd events[]{{wake_, POLLIN, 0}, {output_, POLLIN, 0}};
  if (!has_read_much_) ::poll(events, 1, read_pause);
  ::poll(events, 2, report_pause_);
  eventfd_t ignored;
  ::eventfd_read(wake_, &ignored);
}

void ProgramOutputReader::read_until_the_end() {
  while (output_ != -1 || !program_is_over_) {
    wait();
    std::unique_lock lock(mutex_);
    if (shared_.is_stopping) return;
    const bool program_has_ended = shared_.program_has_ended;
    const bool takes_reports = shared_.waiting.reports.isEmpty();
    lock.unlock();

    Batch batch;
    const QString text = read_output();  // also all that the program had printed when it ended
    find_marked_lines(text, batch);
    if (takes_reports) batch.reports = read_reports();
    const bool has_all_reports = takes_reports && batch.reports.size() < most_lines;
    if (report_file_.isOpen()) report_pause_ = has_all_reports ? report_pause : report_pause_behind;
    if (program_has_ended && has_all_reports && !program_is_over_) {
      program_is_over_ = batch.program_has_ended = true;
      report_file_.close();
      report_pause_ = -1;
    }
    batch.is_last = output_ == -1 && program_is_over_;
    hand_over(text, batch);
  }
}

void ProgramOutputReader::hand_over(const QString& text, const Batch& batch) {
  if (text.isEmpty() && batch.reports.isEmpty() && !batch.program_has_ended && !batch.is_last)
    return;
  std::unique_lock lock(mutex_);
  Batch& waiting = shared_.waiting;
  waiting.text.append(text);
  waiting.reports += batch.reports;
  waiting.marked_lines += batch.marked_lines.mid(0, most_lines - waiting.marked_lines.size());
  waiting.block_questions += batch.block_questions;
  waiting.asks_for_password |= batch.asks_for_password;
  waiting.function_questions +=
      batch.function_questions.mid(0, most_function_questions - waiting.function_questions.size());
  waiting.program_has_ended |= batch.program_has_ended;
  waiting.is_last = batch.is_last;
  const bool was_told = std::exchange(shared_.is_told, true);
  lock.unlock();
  if (!was_told) tell_();
}

QString ProgramOutputReader::read_output() {
  if (output_ == -1) return {};
  const ssize_t size = ::read(output_, buffer_.data(), size_t(buffer_.size()));
  has_read_much_ = size > output_size / 2;
  if (size < 0) return {};
  if (size == 0) ::close(std::exchange(output_, -1));
  return decoder_.decode(QByteArrayView(buffer_).first(size));
}

void ProgramOutputReader::find_marked_lines(QStringView text, Batch& batch) {
  for (qsizetype end; (end = text.indexOf('\n')) != -1; text = text.sliced(end + 1)) {
    QStringView line = text.first(end);
    if (!unfinished_line_.isEmpty()) {
      append_printed(unfinished_line_, line);
      line = unfinished_line_;
    }
    if (line.startsWith('\r')) line = line.sliced(1);
    question_ ? take_question_line(line, batch) : take_line(line, batch);
    unfinished_line_.clear();
  }
  append_printed(unfinished_line_, text);
  const QStringView beginning = QStringView(unfinished_line_).mid(0, most_marked_size);
  const bool is_question = question_ || (takes_questions_ && beginning.contains(question_mark));
  // Others can be endless.
  unfinished_line_.truncate(is_question ? most_question_size : most_marked_size);
}

void ProgramOutputReader::take_line(QStringView line, Batch& batch) {
  if (is_marked(line)) batch.marked_lines += line.toString();
  batch.asks_for_password |= line == password_mark;
  if (takes_questions_) find_question(line, batch);
}

void ProgramOutputReader::find_question(QStringView line, Batch& batch) {
  for (qsizetype mark; (mark = line.indexOf(question_mark)) != -1;) {
    line = line.sliced(mark + question_mark.size()).trimmed();
    if (line.startsWith(u"block check")) {
      ++batch.block_questions;
      return;
    }
    for (const AskedFunction& function : asked_functions) {
      if (!line.startsWith(function.query)) continue;
      const QStringView text =
          line.sliced(function.query.size()).trimmed().mid(0, most_question_size);
      const FunctionQuestion question{function.query.toString(), text.toString(), {}};
      if (text.isEmpty())
        question_ = question;
      else
        batch.function_questions += question;
      return;
    }
  }
}

void ProgramOutputReader::take_question_line(QStringView line, Batch& batch) {
  QString& text = question_->addtion_info;
  const qsizetype end = line.indexOf(question_end);
  text += line.first(end == -1 ? line.size() : end);
  if (end == -1) text += '\n';
  text.truncate(most_question_size);
  if (end != -1) batch.function_questions += *std::exchange(question_, {});
}

// A line that is still being written stays for the next time.
QStringList ProgramOutputReader::read_reports() {
  QStringList reports;
  while (report_file_.isOpen() && reports.size() < most_lines) {
    const qint64 start = report_file_.pos();
    const QByteArray line = report_file_.readLine();
    if (!line.endsWith('\n')) {
      report_file_.seek(start);
      break;
    }
    reports += QString::fromUtf8(line.chopped(1));
  }
  return reports;
}
