#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "base/ordered_json.h"

// Talks to a browser that lets itself be led, in its debugging protocol: one web socket for all
// tabs. No call waits for its answer, and each answer comes from the event loop, never from within
// the call; none comes when this object has gone.
class CdpClient : public QObject {
  Q_OBJECT
 public:
  explicit CdpClient(int port);
  ~CdpClient() override;

  // What has answered at the port: nobody, a program that is no browser, or the browser, which then
  // stays connected and whose tabs are known.
  enum class Found { Nobody, OtherProgram, Browser };
  void connect_to_browser(const std::function<void(Found)>& done);
  bool is_connected() const;

  // What a page is called only its own `document.title` tells for certain.
  struct Tab {
    QString id;
    QString url;
  };
  // In the order in which they were opened. Private windows are none of our business.
  QList<Tab> tabs() const;

  using Answer = std::function<void(const Result<Json>&)>;
  // Calls a JavaScript function of one argument in a world of its own: it shares the page with the
  // page's scripts, but no variables, and what it keeps in `globalThis` stays until the page goes.
  // The answer can take as long as the page shows an alert, and is an error when the page goes.
  void call_function(const QString& tab_id, const QString& function, const Json& argument,
                     const Answer& answer);
  // Answers with the id of the new tab.
  void open_tab(const Answer& answer);
  void bring_to_front(const QString& tab_id, const Answer& answer);
  void print_to_pdf(const QString& tab_id, const QString& file_path,
                    const std::function<void(const Result<>&)>& done);
  // All that was asked is on its way to the browser; for the end of the program. A function is only
  // if its page has been called before.
  void flush();

 signals:
  void disconnected();

 private:
  class Connection;

  void later(const std::function<void()>& call);

  const int port_;
  std::unique_ptr<Connection> connection_;  // also while it is being made
};
