#pragma once

#include <QtTest>

#include "assist/server/relay_config.h"

// An object store on this computer, and the server agent that reads and answers there.
class PlayedStore {
 public:
  PlayedStore() {
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process_.start(QCoreApplication::applicationDirPath() + "/played_store.py", QStringList());
    while (!relay_file_.endsWith("\n\n")) relay_file_ += read_line() + '\n';
    relay_file_.chop(1);
  }
  ~PlayedStore() {
    process_.closeWriteChannel();
    process_.waitForFinished();
  }

  // Its lines say how the store is reached.
  const QByteArray& relay_file() const { return relay_file_; }
  RelayConfig config() const {
    const auto value = [this](const QByteArray& name) {
      const qsizetype begin = relay_file_.indexOf(name + ' ') + name.size() + 1;
      return relay_file_.mid(begin, relay_file_.indexOf('\n', begin) - begin);
    };
    return {{value("endpoint"), value("region"), value("bucket"), value("access_key_id"),
             value("access_key_secret")},
            value("cipher_key"),
            "tester"};
  }

  // To the next question, or to the one that waits.
  void answer(const QByteArray& text) { tell("answer " + text); }
  void answer_unencrypted(const QByteArray& text) { tell("raw " + text); }
  // Without a question, to whoever has asked last.
  void say(const QByteArray& text) { tell("say " + text); }
  // "well", "refusing", "busy", "silent", "breaking" (what it gives is cut in half), "ahead" (its
  // clock shows tomorrow) or "away"; with a method behind it, such as "silent GET", only to its
  // calls.
  void be(const QByteArray& behaviour) { tell("be " + behaviour); }

  // What the agent has read.
  QByteArrayList questions() { return heard("question "); }
  // Such as "200 ui/a.txt", with 0 for no answer.
  QByteArrayList calls(const QByteArray& method) { return heard(method + ' '); }

 private:
  QByteArray read_line() {
    while (!process_.canReadLine())
      if (!process_.waitForReadyRead()) qFatal("The played store has gone.");
    return process_.readLine().chopped(1);
  }
  // Until it has done so.
  void tell(const QByteArray& command) {
    process_.write(command + '\n');
    for (QByteArray line = read_line(); line != "done"; line = read_line()) lines_.append(line);
  }
  QByteArrayList heard(const QByteArray& begin) {
    tell("");
    QByteArrayList found;
    for (const QByteArray& line : std::as_const(lines_))
      if (line.startsWith(begin)) found.append(line.mid(begin.size()));
    return found;
  }

  QByteArray relay_file_;
  QByteArrayList lines_;
  QProcess process_;
};
