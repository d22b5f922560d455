#include "voice/recogniser/recogniser_link.h"

#include <QCoreApplication>
#include <QDir>
#include <QSocketNotifier>
#include <cerrno>
#include <csignal>

#include "base/background.h"
#include "base/files.h"
#include "base/python_text.h"
#include "voice/recogniser/listener_process.h"

namespace {

constexpr char pipe_name[] = "voice_%1.pipe";  // of the program with this process number

// Nobody speaks so much at once. A writer that does has gone wrong, and the rest is left out.
constexpr qsizetype most_bytes = 10000;  // of an utterance
constexpr qsizetype most_waiting = 500;

void remove_old_pipes(const QString& folder) {
  const QDir dir(folder);
  for (const QString& name :
       dir.entryList({QString(pipe_name).arg("*")}, QDir::System | QDir::Files)) {
    const pid_t process = name.section('_', 1).section('.', 0, 0).toInt();
    if (process > 0 && ::kill(process, 0) == -1 && errno == ESRCH)
      QFile::remove(dir.filePath(name));
  }
}

Result<std::unique_ptr<FifoReader>> open_reader(const QString& path) {
  if (QFileInfo(path).isFile()) QFile::remove(path);  // somebody wrote while there was no pipe
  return FifoReader::open(path);
}

}  // namespace

RecogniserLink::RecogniserLink() {
  next_utterance_.setSingleShot(true);
  connect(&next_utterance_, &QTimer::timeout, this, &RecogniserLink::check_queue_for_voice_input);
}

// It may have been made while nobody reads it yet.
RecogniserLink::~RecogniserLink() {
  if (!fifo_path_.isEmpty()) QFile::remove(fifo_path_);
}

QString RecogniserLink::pipe_path(const QString& folder) {
  return folder + '/' + QString(pipe_name).arg(QCoreApplication::applicationPid());
}

void RecogniserLink::open_pipe(const QString& folder) {
  fifo_path_ = pipe_path(folder);
  const auto open = [folder, path = fifo_path_] {
    remove_old_pipes(folder);
    return open_reader(path);
  };
  in_background(this, open, [this](Result<std::unique_ptr<FifoReader>> reader) {
    begin_reading(std::move(reader));
  });
}

void RecogniserLink::begin_reading(Result<std::unique_ptr<FifoReader>> reader) {
  if (notifier_) {  // this may be its call
    notifier_->setEnabled(false);
    notifier_->deleteLater();
  }
  if (!reader) return log_error(reader.error().english);
  reader_ = std::move(*reader);
  notifier_ = new QSocketNotifier(reader_->descriptor(), QSocketNotifier::Read, this);
  connect(notifier_, &QSocketNotifier::activated, this, &RecogniserLink::read_lines);
}

// Without what no text can have.
auto RecogniserLink::utterance_in(const QByteArray& line) -> std::optional<Utterance> {
  if (line.size() >= most_bytes) return {};
  const std::optional<QString> text = decode_utf8(line);
  if (!text) return {};
  QStringList words;
  for (const QString& word : text->split('\t')) words += word.simplified();
  if (!std::ranges::all_of(words.join(' ').toUcs4(), is_printable)) return {};
  return Utterance{words.first(), words.sliced(1)};
}

void RecogniserLink::take_line(const QByteArray& line) {
  if (const auto utterance = utterance_in(line); utterance && queue_.size() < most_waiting)
    queue_.enqueue(utterance);
  next_utterance_.start(0);
}

void RecogniserLink::read_lines() {
  const std::optional<QByteArray> data = reader_->read_data();
  if (!data) return;
  const bool has_ended = data->isEmpty();
  unfinished_line_ += has_ended && !unfinished_line_.isEmpty() ? "\n" : *data;
  QList<QByteArray> lines = unfinished_line_.split('\n');
  unfinished_line_ = lines.takeLast().left(most_bytes);
  for (const QByteArray& line : lines) take_line(line);
  if (has_ended) {
    if (!is_listening()) queue_.enqueue(std::nullopt);
    // A pipe without a writer reports its end again and again, one that was opened anew does not.
    begin_reading(open_reader(fifo_path_));
  }
  next_utterance_.start(0);
}

void RecogniserLink::check_queue_for_voice_input() {
  if (queue_.isEmpty()) return;
  const std::optional<Utterance> utterance = queue_.dequeue();
  if (!queue_.isEmpty()) next_utterance_.start(0);
  if (!utterance)
    emit ended();
  else if (!utterance->text.isEmpty())
    emit heard(utterance->text, utterance->alternatives);
}

void RecogniserLink::launch_recognizer(const QStringList& arguments) {
  arguments_ = arguments;
  may_start_again_ = {};
  start_listener();
}

void RecogniserLink::start_listener() {
  listener_ = new ListenerProcess(arguments_, this);
  connect(listener_, &ListenerProcess::printed, this, [this](const QByteArray& line) {
    const QStringList fields = QString::fromUtf8(line).split(' ');
    if (fields.size() == 3 && fields[0] == "@*taught")
      emit sample_count_told(fields[1], fields[2].toInt());
    else
      take_line(line);
  });
  connect(listener_, &ListenerProcess::complained, this, &RecogniserLink::complained);
  connect(listener_, &ListenerProcess::ended, this, &RecogniserLink::listener_ended);
  for (const auto& [order, words] : orders_.asKeyValueRange()) listener_->tell(order + ' ' + words);
}

void RecogniserLink::stop_recognizer() {
  if (!listener_) return;
  listener_->leave();
  listener_ = nullptr;
  queue_.clear();
  queue_.enqueue(std::nullopt);
  next_utterance_.start(0);
}

void RecogniserLink::listener_ended(bool broke_down) {
  if (broke_down && may_start_again_.hasExpired()) {
    may_start_again_.setRemainingTime(std::chrono::minutes(10));
    listener_->deleteLater();
    start_listener();
    return emit started_again();
  }
  const bool is_own = arguments_.size() <= 1;
  if (broke_down)
    emit complained(
        is_own
            ? ui_text("Voice input has broken down. “Start” in the menu “Voice” tries again.",
                      "语音输入已中断。可在“语音”菜单中重新启动。")
            : ui_text("The recogniser chosen with “Kaldi Model” in the menu “Voice” breaks down.",
                      "在“语音”菜单的“Kaldi 模型”中选择的识别器无法正常工作。"));
  stop_recognizer();
}

void RecogniserLink::tell(const QString& order, const QString& words) {
  if (std::exchange(orders_[order], words) == words) return;
  if (listener_) listener_->tell(order + ' ' + words);
}

void RecogniserLink::forget(const QString& word) {
  if (listener_) listener_->tell("forget " + word);
}
