#include "browser/chrome_session.h"

BrowserPlaces usual_browser_places(const QString& /*system*/) { return {}; }

ChromeSession::ChromeSession(const BrowserPlaces& places, const ProfileQuestion& question)
    : places_(places), question_(question) {}
ChromeSession::~ChromeSession() = default;
void ChromeSession::start_chrome_session(const Done& done) { done({}); }
void ChromeSession::start_system_chrome_session(const Done& done) { done({}); }
