#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "voice/listener/child_process.h"
#include "voice/listener/endpointer.h"
#include "voice/listener/known_words.h"
#include "voice/listener/listener.h"
#include "voice/listener/user_message.h"

namespace {

void print(const std::vector<std::string>& lines) {
  for (const std::string& line : lines) std::cout << line << '\n';
  std::cout.flush();
}

bool on_search_path(const std::string& program) {
  const char* const path = std::getenv("PATH");
  std::istringstream folders(path ? path : "");
  for (std::string folder; std::getline(folders, folder, ':');)
    if (access((folder + "/" + program).c_str(), X_OK) == 0) return true;
  return false;
}

// Without a sound server or a microphone, most recorders end at once.
bool keeps_running(const ChildProcess& recorder) {
  constexpr int patience = 300;  // milliseconds
  pollfd output = {recorder.output(), POLLIN, 0};
  return poll(&output, 1, patience) == 0 || (output.revents & POLLIN);
}

// Cuts what the recorder delivers into utterances and prints what was heard.
class Microphone {
 public:
  explicit Microphone(Listener& listener) : listener_(listener) {}

  // False when the recorder has ended.
  bool read_from(int recorder) {
    char* const frame = reinterpret_cast<char*>(frame_);
    const ssize_t count = read(recorder, frame + filled_, sizeof frame_ - filled_);
    if (count <= 0) {
      if (endpointer_.talking()) end_utterance();
      return false;
    }
    filled_ += count;
    if (filled_ < sizeof frame_) return true;
    filled_ = 0;
    has_delivered_ = true;
    const bool is_silent = std::ranges::count(frame_, 0) == frame_samples;
    silent_frames_ = is_silent ? silent_frames_ + 1 : 0;
    if (silent_frames_ == 100 * silent_seconds) report_silence();
    if (endpointer_.accept(frame_)) end_utterance();
    return true;
  }

  bool has_delivered() const { return has_delivered_; }

  static constexpr int silent_seconds = 3;  // even a quiet room is not silent
  bool may_report_silence() const { return !has_reported_silence_; }
  void report_silence() {
    if (std::exchange(has_reported_silence_, true)) return;  // some deliver none between words
    tell("The microphone delivers no sound. Is it connected and not muted?",
         "麦克风没有声音。请检查麦克风是否已连接、是否已静音。");
  }

  void ignore_present_utterance() { ignores_utterance_ = endpointer_.talking(); }

 private:
  void end_utterance() {
    const double seconds = endpointer_.spoken_seconds();
    const Samples utterance = endpointer_.take();
    if (!std::exchange(ignores_utterance_, false)) print(listener_.hear(utterance, seconds));
  }

  Listener& listener_;
  Endpointer endpointer_;
  int16_t frame_[frame_samples];
  size_t filled_ = 0;
  int silent_frames_ = 0;
  bool has_delivered_ = false;
  bool has_reported_silence_ = false;
  bool ignores_utterance_ = false;
};

// Until the program closes our standard input; false when the recorder ends before.
bool obey_and_hear(Listener& listener, Microphone& microphone, int recorder) {
  std::string orders;
  pollfd sources[] = {{STDIN_FILENO, POLLIN, 0}, {recorder, POLLIN, 0}};
  while (true) {
    const int patience = microphone.may_report_silence() ? 1000 * Microphone::silent_seconds : -1;
    if (poll(sources, 2, patience) == 0) microphone.report_silence();
    if (sources[0].revents) {
      char buffer[4096];
      const ssize_t count = read(STDIN_FILENO, buffer, sizeof buffer);
      if (count <= 0) return true;
      orders.append(buffer, count);
      for (size_t end; (end = orders.find('\n')) != std::string::npos; orders.erase(0, end + 1)) {
        // It belongs to the word that was to be learned before.
        if (orders.starts_with("learn")) microphone.ignore_present_utterance();
        print(listener.obey(orders.substr(0, end)));
      }
    }
    if (sources[1].revents && !microphone.read_from(recorder)) return false;
  }
}

// The exit status.
int listen(Listener& listener) {
  const std::vector<std::string> recorders[] = {
      // Without the last argument it delivers every two seconds.
      {"parec", "--format=s16le", "--rate=16000", "--channels=1", "--latency-msec=50"},
      {"pw-record", "--format=s16", "--rate=16000", "--channels=1", "-"},
      {"arecord", "-q", "-t", "raw", "-f", "S16_LE", "-r", "16000", "-c", "1"}};
  bool found = false;
  bool ready = false;
  for (const auto& command : recorders) {
    if (!on_search_path(command[0])) continue;
    found = true;
    const ChildProcess recorder(command);
    if (!keeps_running(recorder)) continue;
    if (!std::exchange(ready, true)) print({"ready@@**"});
    Microphone microphone(listener);
    if (obey_and_hear(listener, microphone, recorder.output())) return EXIT_SUCCESS;
    if (microphone.has_delivered()) {
      tell("The microphone has stopped.", "麦克风已停止。");
      return EXIT_FAILURE;
    }
  }
  if (found)
    tell("No microphone found. Is it connected, and is the sound server running?",
         "未找到麦克风。请检查麦克风是否已连接、声音服务是否在运行。");
  else
    tell("No program to record sound found (parec, pw-record or arecord).",
         "未找到录音程序（parec、pw-record 或 arecord）。");
  return EXIT_FAILURE;
}

}  // namespace

int main(int argc, char** argv) {
  umask(077);  // the samples are the user's voice
  try {
    if (argc == 2 && std::string(argv[1]) == "known") {
      print_known_words(std::cin, std::cout);
      return EXIT_SUCCESS;
    }
    Listener listener({argc > 1 ? argv[1] : "", argc > 3 ? argv[2] : "", argc > 3 ? argv[3] : ""});
    return listen(listener);
  } catch (const std::runtime_error& error) {
    const std::string missing = error.what();
    tell("Voice input can't start: " + missing + " is missing or can't be used.",
         "语音输入无法启动：" + missing + " 缺失或无法使用。");
    return EXIT_FAILURE;
  }
}
