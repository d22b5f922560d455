#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>
#include <algorithm>
#include <cstdio>

#include "base/files.h"
#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/marks/breakpoints.h"
#include "python_source.h"
#include "quiet_host.h"
#include "run/debugger/debugger.h"

namespace {

constexpr int patience_ms = 10'000;
constexpr int program_count = 7;
constexpr int step_count = 10;  // in each program

// Can be stepped for as long as anybody likes, but ends when it is left alone.
constexpr const char* loop = R"(for number in range(1_000_000):
    double = 2 * number
    text = str(double)
    length = len(text)
raise SystemExit

)";
constexpr int breakpoint_line = 2;

// A file of 10,000 lines that begins with the loop, in a canvas that is shown.
class DebuggedCanvas : QuietHost {
 public:
  explicit DebuggedCanvas(const QString& file) {
    const QString text = read_text(file).value_or(QString());
    scene_.create_canvas_scene_content_from_py(text);
    scene_.saving().take_file(file, text);
    canvas_.resize(1200, 800);
    canvas_.show();
    canvas_.canvas_view()->viewport()->installEventFilter(&paints_);
    QObject::connect(&debugger_, &Debugger::noted, &paints_, [this](const QString& line) {
      is_connected_ |= line == "Successfully connected to the server.";
    });
    QObject::connect(&debugger_, &Debugger::variables_told, &paints_,
                     [this] { has_values_ = true; });
    scene_.posline = scene_.document().get_item_line_by_lineno_in_pyfile(breakpoint_line);
    scene_.breakpoints().set_breakpoint();
  }
  ~DebuggedCanvas() override { debugger_.wait_for_program(); }

  bool connect() {
    is_connected_ = false;
    debugger_.debug_current_file();
    return wait_for([this] { return is_connected_; });
  }
  bool run() { return wait_for_mark(debugger_.start_debugging_run()); }
  bool step() { return wait_for_mark(debugger_.step_over()); }
  // As a user does before the next step. The connections come to rest then, as those of the bare
  // client do while it waits for its turn.
  bool look_at_values() {
    if (!wait_for([this] { return has_values_; })) return false;
    const QDeadlineTimer look(100);
    while (!look.hasExpired()) QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return true;
  }

 private:
  // Notices when the view paints the mark.
  class MarkWatch : public QObject {
   public:
    explicit MarkWatch(const CanvasScene& scene) : scene_(scene) {}
    bool is_painted = false;

   private:
    bool eventFilter(QObject*, QEvent* event) override {
      if (event->type() == QEvent::Paint && scene_.breakpoints().pause_line) is_painted = true;
      return false;
    }
    const CanvasScene& scene_;
  };

  static bool wait_for(const std::function<bool()>& is_done) {
    QTimer patience;
    patience.setSingleShot(true);
    patience.start(patience_ms);
    while (!is_done() && patience.isActive())
      QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return is_done();
  }
  bool wait_for_mark(const UiText& refusal) {
    paints_.is_painted = has_values_ = false;
    return refusal == UiText() && wait_for([this] { return paints_.is_painted; });
  }

  QList<CanvasWidget*> canvas_widgets() override { return {&canvas_}; }
  CanvasScene* get_non_folder_the_last_paint_scene() override { return &scene_; }
  bool check_debugpy_started() override { return debugger_.check_debugpy_started(); }
  void breakpoints_changed(CanvasScene& scene) override { debugger_.breakpoints_changed(scene); }

  CanvasWidget canvas_{*this};
  CanvasScene& scene_ = *canvas_.canvas_scene();
  const ScraperSupport scrapers_;
  Debugger debugger_{*this, scrapers_};
  MarkWatch paints_{scene_};
  bool is_connected_ = false;
  bool has_values_ = false;
};

// Sends the same requests and waits for each answer.
class BareClient {
 public:
  explicit BareClient(const QString& file) : file_(file) {}
  ~BareClient() {
    program_.kill();
    program_.waitForFinished();
  }

  bool connect() {
    const int port = find_free_port();
    program_.start("/usr/bin/python3",
                   {"-u", "-m", "debugpy", "--listen", QString::number(port),
                    "--configure-subProcess", "False", "--wait-for-client", file_});
    const QDeadlineTimer patience(patience_ms);
    do socket_.connectToHost(QHostAddress::LocalHost, quint16(port));
    while (!socket_.waitForConnected() && !patience.hasExpired());
    socket_.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    request("initialize", {{"adapterID", "pydevd"}});
    if (!wait_for("command", "initialize")) return false;
    request("attach", {{"name", "bare client"}});
    return wait_for("event", "initialized");
  }
  bool run() {
    request("setBreakpoints",
            {{"source", QJsonObject{{"path", file_}}},
             {"breakpoints", QJsonArray{QJsonObject{{"line", breakpoint_line}}}}});
    request("configurationDone", {});
    return wait_for_line();
  }
  bool step() {
    request("next", {{"threadId", 1}});
    return wait_for_line();
  }

 private:
  static int find_free_port() {
    QTcpServer probe;
    probe.listen(QHostAddress::LocalHost);
    return probe.serverPort();
  }

  void request(const char* command, const QJsonObject& arguments) {
    const QJsonObject message{
        {"seq", ++count_}, {"type", "request"}, {"command", command}, {"arguments", arguments}};
    const QByteArray text = QJsonDocument(message).toJson(QJsonDocument::Compact);
    socket_.write("Content-Length: " + QByteArray::number(text.size()) + "\r\n\r\n" + text);
  }
  bool wait_for_line() {
    if (!wait_for("event", "stopped")) return false;
    request("stackTrace", {{"threadId", 1}});
    return wait_for("command", "stackTrace");
  }
  bool wait_for(const char* member, const char* value) {
    while (true) {
      while (!socket_.canReadLine())
        if (!socket_.waitForReadyRead(patience_ms)) return false;
      const int length = socket_.readLine().trimmed().split(' ').last().toInt();
      while (socket_.bytesAvailable() < length + 2)
        if (!socket_.waitForReadyRead(patience_ms)) return false;
      if (QJsonDocument::fromJson(socket_.read(length + 2))[member] == value) return true;
    }
  }

  const QString file_;
  QProcess program_;
  QTcpSocket socket_;
  int count_ = 0;
};

// What one thing has taken in the debugger and in the bare client.
class Comparison {
 public:
  bool measure(const std::function<bool()>& work, const std::function<bool()>& reference) {
    const std::optional<double> time = milliseconds(work);
    const std::optional<double> reference_time = milliseconds(reference);
    if (!time || !reference_time) return false;
    times_.push_back(*time);
    reference_times_.push_back(*reference_time);
    return true;
  }
  bool keeps(double at_most, const char* name) {
    const double time = median(times_);
    const double ratio = time / median(reference_times_);
    std::printf("%-28s %9.3f ms %8.2f x bare client (at most %.2f)%s\n", name, time, ratio, at_most,
                ratio <= at_most ? "" : "  TOO SLOW");
    return ratio <= at_most;
  }

 private:
  static std::optional<double> milliseconds(const std::function<bool()>& work) {
    QElapsedTimer timer;
    timer.start();
    if (!work()) return std::nullopt;
    return timer.nsecsElapsed() * 1e-6;
  }
  static double median(std::vector<double>& times) {
    std::ranges::sort(times);
    return times[times.size() / 2];
  }

  std::vector<double> times_;
  std::vector<double> reference_times_;
};

bool run_debugger() {
  const QTemporaryDir folder;
  const QString file = folder.filePath("main.py");
  const QString rest = python_source(9'994);
  if (!write_file(file, loop + rest.first(rest.lastIndexOf("\nclass ") + 1).toUtf8())) return false;
  qputenv("PATH", "/usr/bin:" + qgetenv("PATH"));
  Comparison connecting;
  Comparison first_line;
  Comparison steps;
  for (int program = 0; program < program_count; ++program) {
    DebuggedCanvas canvas(file);
    BareClient client(file);
    bool is_good =
        connecting.measure([&] { return canvas.connect(); }, [&] { return client.connect(); }) &&
        first_line.measure([&] { return canvas.run(); }, [&] { return client.run(); });
    for (int step = 0; step < step_count; ++step)
      is_good = is_good && canvas.look_at_values() &&
                steps.measure([&] { return canvas.step(); }, [&] { return client.step(); });
    if (!is_good) qFatal("The debug server did not answer.");
  }
  return connecting.keeps(1.2, "debug/connect") & first_line.keeps(1.2, "debug/first line") &
         steps.keeps(1.5, "debug/step over");
}

const AddBenchmark debugger("debug/", run_debugger);

}  // namespace
