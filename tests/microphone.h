#pragma once

#include <sys/stat.h>

#include <QFile>
#include <QTemporaryDir>

#include "changed_variable.h"
#include "speech.h"

// Stands in for the recorder, which is the first program of its name on the search path, and hears
// what a test plays.
class Microphone {
 public:
  Microphone() {
    mkfifo(qPrintable(folder_.filePath("sound")), 0600);
    add_program("parec", "exec cat " + folder_.filePath("sound").toUtf8());
    add_program("say", {});  // a machine without loudspeakers
  }

  // Waits until the recorder has started.
  void plug_in() {
    sound_.setFileName(folder_.filePath("sound"));
    if (!sound_.open(QFile::WriteOnly | QFile::Unbuffered)) qFatal("no microphone");
    play(silence(1));
  }
  void pull_out() { sound_.close(); }

  // Much faster than anybody can speak.
  void play(const std::vector<int16_t>& sound) {
    sound_.write(reinterpret_cast<const char*>(sound.data()), qint64(sound.size() * 2));
  }
  void say(const QString& text, const QString& voice = "en-us+m3") {
    play(speak(text, voice));
    play(silence(0.5));
  }

 private:
  void add_program(const QString& name, const QByteArray& command) {
    QFile program(folder_.filePath(name));
    if (!program.open(QFile::WriteOnly)) qFatal("no %s", qPrintable(name));
    program.write("#!/bin/sh\n" + command + '\n');
    program.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }

  const QTemporaryDir folder_;
  const ChangedVariable search_path_{"PATH", folder_.path().toUtf8() + ':' + qgetenv("PATH")};
  QFile sound_;
};
