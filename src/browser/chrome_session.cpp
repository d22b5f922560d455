#include "browser/chrome_session.h"

#include <signal.h>

#include <QDir>
#include <QElapsedTimer>
#include <QPointer>
#include <QProcess>
#include <QStandardPaths>
#include <QTimer>
#include <cerrno>

#include "base/background.h"
#include "base/paths.h"
#include "base/printing.h"
#include "browser/browser_profile.h"
#include "browser/cdp_client.h"

// Outside the anonymous namespace, because `ChromeSession::Opening` has one as a member.
struct BrowserProgram {
  QString path;
  bool is_chrome = false;
};

namespace {

using Found = CdpClient::Found;

QString first_program(const QStringList& programs) {
  for (const QString& program : programs)
    if (const QString path = QStandardPaths::findExecutable(program); !path.isEmpty()) return path;
  return {};
}

std::optional<BrowserProgram> find_chrome(const BrowserPlaces& places) {
  const QString path = first_program(places.chrome_programs);
  if (path.isEmpty()) return std::nullopt;
  emit_message("[SETUP] Found system Chrome at: " + path);
  return BrowserProgram{path, true};
}

std::optional<BrowserProgram> find_browser_program(const BrowserPlaces& places,
                                                   bool use_system_chrome) {
  if (use_system_chrome) {
    emit_message("[SETUP] Attempting to find system's Google Chrome executable.");
    if (const auto chrome = find_chrome(places)) return chrome;
    if (places.chrome_programs.isEmpty())
      emit_message("[SETUP] Unsupported OS for system Chrome path: " + QSysInfo::kernelType() +
                   ". Falling back to Playwright Chromium.");
    else
      emit_message("[SETUP] System Chrome not found. Falling back to Playwright Chromium.");
  }
  const QString path = first_program(places.chromium_programs);
  if (path.isEmpty()) return use_system_chrome ? std::nullopt : find_chrome(places);
  emit_message("[SETUP] Using Playwright Chromium at: " + path);
  return BrowserProgram{path, false};
}

QStringList browser_arguments(const BrowserProgram& program, int port, const QString& profile) {
  QStringList arguments{"--remote-debugging-port=" + QString::number(port),
                        "--user-data-dir=" + profile, "--start-maximized",
                        "--disable-blink-features=AutomationControlled"};
  if (!program.is_chrome)
    arguments.append(
        "--user-agent=Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, "
        "like Gecko) Chrome/129.0.0.0 Safari/537.36");
  return arguments;
}

// Gives the number of the process. With a pipe of ours, whoever reads what this program prints
// would wait for the browser's end.
Result<qint64> launch_browser(const QString& program, const QStringList& arguments) {
  QProcess process;
  process.setProgram(program);
  process.setArguments(arguments);
  process.setStandardInputFile(QProcess::nullDevice());
  process.setStandardOutputFile(QProcess::nullDevice());
  process.setStandardErrorFile(QProcess::nullDevice());
  qint64 number = 0;
  if (process.startDetached(&number)) return number;
  return Error{
      ui_text("Could not start %1: %2", "无法启动 %1：%2").arg(program, process.errorString())};
}

// A browser that is killed leaves its lock: a link to the computer's name and its own number.
bool is_profile_in_use(const QString& profile) {
  const QString owner = QFileInfo(profile + "/SingletonLock").symLinkTarget();
  const int process = owner.section('-', -1).toInt();
  return process > 0 && (::kill(process, 0) == 0 || errno == EPERM);
}

}  // namespace

BrowserPlaces usual_browser_places(const QString& system) {
  const QString home = QDir::homePath();
  BrowserPlaces places;
  places.scraper_folder = usual_scraper_folder();
  places.chromium_programs = {"chromium", "chromium-browser"};
  if (system == "linux") {
    places.chrome_programs = {"/usr/bin/google-chrome", "/opt/google/chrome/google-chrome"};
    places.user_profile = home + "/.config/google-chrome/Default";
  } else if (system == "darwin") {
    places.chrome_programs = {"/Applications/Google Chrome.app/Contents/MacOS/Google Chrome"};
    places.chromium_programs += "/Applications/Chromium.app/Contents/MacOS/Chromium";
    places.user_profile = home + "/Library/Application Support/Google/Chrome/Default";
  } else if (system == "winnt") {
    places.chrome_programs = {R"(C:\Program Files\Google\Chrome\Application\chrome.exe)",
                              R"(C:\Program Files (x86)\Google\Chrome\Application\chrome.exe)"};
    const QString data = qEnvironmentVariable("LOCALAPPDATA");
    if (!data.isEmpty()) places.user_profile = data + "/Google/Chrome/User Data/Default";
  }
  return places;
}

// One browser, until it is there or can't be had.
class ChromeSession::Opening : public QObject {
 public:
  Opening(ChromeSession& session, Wish wish)
      : QObject(&session), session_(session), client_(places_.port) {
    emit_message("[SETUP] Initializing workspace and browser...");
    in_background(
        this,
        [places = places_, use_system_chrome = wish == Wish::Chrome] {
          return find_browser_program(places, use_system_chrome);
        },
        [this](const std::optional<BrowserProgram>& program) { look_at_port(program); });
  }
  ~Opening() override { *is_over_ = true; }

  void come_to_front() { stays_behind_ = false; }

 private:
  void look_at_port(const std::optional<BrowserProgram>& program) {
    client_.connect_to_browser([this, program](Found found) {
      if (found == Found::Nobody && !program)
        return fail(ui_text("No browser is installed: please install Chromium or Google Chrome.",
                            "未安装浏览器：请安装 Chromium 或 Google Chrome。"));
      if (found == Found::Nobody) {
        program_ = *program;
        return look_for_profile();
      }
      emit_message("[SETUP] Port " + port() + " is already in use. Attempting to connect.");
      if (found == Found::Browser)
        return stays_behind_ && !client_.tabs().isEmpty() ? succeed() : show_tab();
      fail(ui_text("Port %1, which the browser needs, is taken by another program: please end that "
                   "one first.",
                   "浏览器需要的端口 %1 已被其他程序占用：请先结束该程序。")
               .arg(port()));
    });
  }

  void look_for_profile() {
    enum class Profile { Exists, Copyable, None };
    in_background(
        this,
        [profile = profile_, user_profile = places_.user_profile] {
          remove_unfinished_profile(profile);
          if (QFileInfo::exists(profile)) return Profile::Exists;
          return !user_profile.isEmpty() && QFileInfo(user_profile).isDir() ? Profile::Copyable
                                                                            : Profile::None;
        },
        [this](Profile profile) {
          if (profile == Profile::Exists) return launch();
          if (profile == Profile::Copyable) return ask_for_profile();
          emit_message(
              "[SETUP] System's default profile not found. Proceeding with empty profile.");
          make_profile({});
        });
  }

  void ask_for_profile() {
    session_.question_([opening = QPointer(this)](std::optional<bool> copies) {
      if (!opening) return;
      if (!copies) return opening->session_.finish(Error{});
      opening->make_profile(*copies ? opening->places_.user_profile : QString());
    });
  }

  void make_profile(const QString& source) {
    in_background(
        this,
        [profile = profile_, source, is_over = is_over_] {
          return make_browser_profile(profile, source, *is_over);
        },
        [this](const Result<>& made) { made ? launch() : fail(made.error()); });
  }

  void launch() {
    emit_message("[SETUP] Port " + port() + " is free. Launching a new " + name() + " instance...");
    in_background(
        this,
        [program = program_.path, arguments = browser_arguments(program_, places_.port, profile_)] {
          return launch_browser(program, arguments);
        },
        [this](const Result<qint64>& process) {
          if (!process) return fail(process.error());
          emit_message(
              "[SETUP] Browser process launched. Waiting a few seconds for it to initialize...");
          process_ = *process;
          since_launch_.start();
          wait_for_browser();
        });
  }

  // The port is there before the first tab.
  void wait_for_browser() {
    client_.connect_to_browser([this](Found found) {
      const bool is_late = since_launch_.hasExpired(5'000);
      if (found == Found::Browser && (is_late || !client_.tabs().isEmpty())) return show_tab();
      // A first start on a busy computer takes longer.
      const bool is_running = ::kill(pid_t(process_), 0) == 0;
      if (found != Found::Browser && is_late && (!is_running || since_launch_.hasExpired(30'000)))
        return explain_silence(is_running);
      QTimer::singleShot(50, this, [this] { wait_for_browser(); });
    });
  }

  void explain_silence(bool is_running) {
    // A browser that finds another one with its profile hands over to that and ends.
    if (is_running || is_profile_in_use(profile_))
      return fail(ui_text("%1 is already open, but without port %2 for your programs: please close "
                          "all its windows and try again.",
                          "%1 已经打开，但没有为您的程序开放端口 %2：请关闭它的所有窗口后重试。")
                      .arg(name(), port()));
    fail(ui_text("%1 has ended right after its start: please try whether it opens by itself.",
                 "%1 启动后立即退出：请检查它能否单独打开。")
             .arg(program_.path));
  }

  void show_tab() {
    emit_message("[SETUP] Successfully connected to browser.");
    emit_message("[SETUP] Acquired browser context.");
    if (!client_.tabs().isEmpty()) {
      emit_message("[SETUP] Reusing existing page (tab).");
      return bring_to_front(client_.tabs()[0].id);
    }
    client_.open_tab([this](const Result<Json>& tab) {
      if (!tab) return fail(tab.error());
      emit_message("[SETUP] New page (tab) created.");
      bring_to_front(tab->to_string());
    });
  }

  void bring_to_front(const QString& tab) {
    client_.bring_to_front(
        tab, [this](const Result<Json>& shown) { shown ? succeed() : fail(shown.error()); });
  }

  void succeed() {
    emit_message("[SETUP] Connection and setup complete.");
    session_.finish({});
  }

  void fail(const UiText& reason) {
    emit_message("[SETUP ERROR] Failed during setup: " + reason.english);
    session_.finish(Error{
        {"Could not open the browser!\n" + reason.english, "打开浏览器失败!\n" + reason.chinese}});
  }

  QString port() const { return QString::number(places_.port); }
  QString name() const { return program_.is_chrome ? "Chrome" : "Chromium"; }

  ChromeSession& session_;
  bool stays_behind_ = true;
  const BrowserPlaces& places_ = session_.places_;
  const QString profile_ = places_.scraper_folder + "/MyChromeProfile";
  BrowserProgram program_;
  qint64 process_ = 0;
  QElapsedTimer since_launch_;
  const std::shared_ptr<std::atomic<bool>> is_over_ = std::make_shared<std::atomic<bool>>(false);
  CdpClient client_;
};

ChromeSession::ChromeSession(const BrowserPlaces& places, const ProfileQuestion& question)
    : places_(places), question_(question) {}
ChromeSession::~ChromeSession() = default;

void ChromeSession::start_chrome_session(const Done& done) { open(Wish::Chromium, done); }
void ChromeSession::start_system_chrome_session(const Done& done) { open(Wish::Chrome, done); }
void ChromeSession::start_behind(const Done& done) { open(Wish::Behind, done); }

void ChromeSession::open(Wish wish, const Done& done) {
  waiting_.append(done);
  if (!opening_) opening_ = std::make_unique<Opening>(*this, wish);
  if (wish != Wish::Behind) opening_->come_to_front();
}

void ChromeSession::finish(const Result<>& result) {
  opening_.release()->deleteLater();  // it has led here
  for (const Done& done : std::exchange(waiting_, {}))
    QMetaObject::invokeMethod(
        this, [done, result] { done(result); }, Qt::QueuedConnection);
}
