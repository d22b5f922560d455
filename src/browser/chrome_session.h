#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "base/result.h"

// Where browsers and their profiles are. Tests bring their own.
struct BrowserPlaces {
  QString scraper_folder;         // of the user's tools; our profile stands in it
  QStringList chrome_programs;    // the first one that exists counts
  QStringList chromium_programs;  // the same; names are looked for on the search path
  QString user_profile;           // what the user has in his own Chrome; empty when unknown
  int port = 9222;                // at which the browser lets itself be led
};
// For an operating system, as QSysInfo::kernelType() names it.
BrowserPlaces usual_browser_places(const QString& system);

// Opens a browser in which the user and the programs that he writes work together. There is one for
// all of them, with a profile of its own; it goes on when this program ends.
class ChromeSession : public QObject {
  Q_OBJECT
 public:
  // Asked before the user's profile, with all its logins, is copied for the first time. None when
  // he wants neither that nor an empty profile: then no browser opens.
  using ProfileAnswer = std::function<void(std::optional<bool> copies)>;
  using ProfileQuestion = std::function<void(const ProfileAnswer&)>;
  ChromeSession(const BrowserPlaces& places, const ProfileQuestion& question);
  ~ChromeSession() override;

  // `done` hears when the browser is there with a tab in front, or why not; the error has no text
  // when the user wanted none. While one is opening, these only wait for it, too.
  using Done = std::function<void(const Result<>&)>;
  void start_chrome_session(const Done& done);         // Chromium, or Chrome if there is no other
  void start_system_chrome_session(const Done& done);  // the other way round
  // For a program: a browser that is open stays behind the window in which the user goes on.
  void start_behind(const Done& done);

 private:
  class Opening;

  enum class Wish { Chromium, Chrome, Behind };
  void open(Wish wish, const Done& done);
  void finish(const Result<>& result);

  const BrowserPlaces places_;
  const ProfileQuestion question_;
  QList<Done> waiting_;
  std::unique_ptr<Opening> opening_;
};
