#include <poll.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <iostream>
#include <stdexcept>

#include "voice/listener/child_process.h"
#include "voice/listener/endpointer.h"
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

ChildProcess start_recorder() {
  const std::vector<std::string> recorders[] = {
      // Without the last argument it delivers every two seconds.
      {"parec", "--format=s16le", "--rate=16000", "--channels=1", "--latency-msec=50"},
      {"pw-record", "--format=s16", "--rate=16000", "--channels=1", "-"},
      {"arecord", "-q", "-t", "raw", "-f", "S16_LE", "-r", "16000", "-c", "1"}};
  for (const auto& recorder : recorders)
    if (on_search_path(recorder[0])) return ChildProcess(recorder);
  return ChildProcess();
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
      if (endpointer_.talking()) print_utterance();
      return false;
    }
    filled_ += count;
    if (filled_ < sizeof frame_) return true;
    filled_ = 0;
    ++frame_count_;
    for (const int16_t sample : frame_) silent_ = silent_ && sample == 0;
    if (silent_ && frame_count_ == 300)
      tell("The microphone delivers no sound. Is it muted?", "麦克风没有声音。是否已静音？");
    if (endpointer_.accept(frame_)) print_utterance();
    return true;
  }

  bool has_delivered() const { return frame_count_ > 0; }

 private:
  void print_utterance() {
    const double seconds = endpointer_.spoken_seconds();
    print(listener_.hear(endpointer_.take(), seconds));
  }

  Listener& listener_;
  Endpointer endpointer_;
  int16_t frame_[kFrameSamples];
  size_t filled_ = 0;
  int frame_count_ = 0;
  bool silent_ = true;
};

// Until the program closes our standard input, or the recorder ends.
void listen(Listener& listener, const ChildProcess& recorder) {
  Microphone microphone(listener);
  std::string orders;
  pollfd sources[] = {{STDIN_FILENO, POLLIN, 0}, {recorder.output(), POLLIN, 0}};
  while (poll(sources, 2, -1) > 0) {
    if (sources[0].revents) {
      char buffer[4096];
      const ssize_t count = read(STDIN_FILENO, buffer, sizeof buffer);
      if (count <= 0) return;
      orders.append(buffer, count);
      for (size_t end; (end = orders.find('\n')) != std::string::npos; orders.erase(0, end + 1))
        print(listener.obey(orders.substr(0, end)));
    }
    if (sources[1].revents && !microphone.read_from(recorder.output())) {
      if (microphone.has_delivered())
        tell("The microphone has stopped.", "麦克风已停止。");
      else
        tell("No microphone found.", "未找到麦克风。");
      return;
    }
  }
}

}  // namespace

// listener [SAMPLES_FOLDER [SHERPA_LIBRARY MODEL_FOLDER]]
int main(int argc, char** argv) {
  umask(077);  // the samples are the user's voice
  signal(SIGPIPE, SIG_IGN);
  try {
    Listener listener({argc > 1 ? argv[1] : "", argc > 3 ? argv[2] : "", argc > 3 ? argv[3] : ""});
    const ChildProcess recorder = start_recorder();
    if (!recorder.running()) {
      tell("No program to record sound found (parec, pw-record or arecord).",
           "未找到录音程序（parec、pw-record 或 arecord）。");
      return EXIT_FAILURE;
    }
    std::cout << "ready@@**" << std::endl;
    listen(listener, recorder);
  } catch (const std::runtime_error& error) {
    tell(std::string("Voice input can't start: ") + error.what(),
         std::string("语音输入无法启动：") + error.what());
    return EXIT_FAILURE;
  }
}
