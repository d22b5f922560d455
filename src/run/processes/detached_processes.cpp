#include "run/processes/detached_processes.h"

#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QDir>
#include <QSet>
#include <algorithm>
#include <optional>

#include "base/files.h"

namespace {

struct Process {
  pid_t number = 0;
  pid_t parent = 0;
  pid_t group = 0;
  pid_t session = 0;
  qulonglong start_time = 0;

  bool operator==(const Process&) const = default;
};

// Its name comes first, in brackets, and may hold anything.
std::optional<Process> read_process(const QString& number) {
  const QByteArray line = read_file("/proc/" + number + "/stat").value_or({});
  const QByteArrayList fields = line.sliced(line.lastIndexOf(')') + 1).split(' ');
  if (fields.size() < 21) return std::nullopt;
  return Process{number.toInt(), fields[2].toInt(), fields[3].toInt(), fields[4].toInt(),
                 fields[20].toULongLong()};
}

std::vector<Process> running_processes() {
  std::vector<Process> processes;
  for (const QString& name : QDir("/proc").entryList({"[1-9]*"}, QDir::Dirs, QDir::Unsorted))
    if (const std::optional<Process> process = read_process(name)) processes.push_back(*process);
  return processes;
}

}  // namespace

DetachedProcesses::~DetachedProcesses() {
  for (const int process : processes_) ::close(process);
}

void DetachedProcesses::find(pid_t program) {
  const std::vector<Process> running = running_processes();
  QSet<pid_t> family;
  for (qsizetype size = -1; size < family.size();) {
    size = family.size();
    for (const Process& process : running)
      if (process.session == program || family.contains(process.parent)) family += process.number;
  }
  for (const Process& process : running) {
    if (process.group == program || !family.contains(process.number)) continue;
    const int descriptor = int(::syscall(SYS_pidfd_open, process.number, 0));
    if (descriptor == -1) continue;  // it has just ended, or the system is older than Linux 5.3
    if (read_process(QString::number(process.number)) == process)
      processes_.push_back(descriptor);
    else
      ::close(descriptor);
  }
}

void DetachedProcesses::signal_all(int signal) const {
  for (const int process : processes_)
    ::syscall(SYS_pidfd_send_signal, process, signal, nullptr, 0);
}

bool DetachedProcesses::live() const {
  return std::ranges::any_of(processes_, [](int process) {
    pollfd end{process, POLLIN, 0};
    return ::poll(&end, 1, 0) == 0;
  });
}
