#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QStringList>
#include <QTemporaryDir>
#include <QThread>
#include <algorithm>
#include <cstdio>
#include <numeric>

#include "bench.h"
#include "speech.h"
#include "spoken_texts.h"
#include "voice/listener/command_words.h"
#include "voice/listener/endpointer.h"
#include "voice/listener/listener.h"

// How well and how fast the listener hears. Nothing in it was chosen with these voices.
namespace {

const QStringList english_voices = {"flite awb", "flite rms", "en-us+m3", "en-us+f4"};
const QStringList chinese_voices = {"+m3", "+f4", "+m7", "+f5"};
const char line_in_edit[] = "listen commands writing numbers words";
const char no_line_in_edit[] = "listen commands numbers english";

struct Utterance {
  QString text;  // as the listener prints it; nothing when it should not
  Samples sound;
};
using Utterances = std::vector<Utterance>;

struct Count {
  int right = 0;
  int offered = 0;  // right, or among the alternatives
  int all = 0;
};

Utterances speak_all(const QStringList& texts, const QString& voice) {
  Utterances spoken;
  for (const QString& text : texts) spoken.push_back({text, speak(text, voice)});
  return spoken;
}

Utterances speak_all(std::span<const SpokenCommand> commands, const QString& voice, int speed) {
  Utterances spoken;
  for (const auto& [word, pinyin] : commands)
    spoken.push_back({word, speak(pinyin, "cmn-latn-pinyin" + voice, speed)});
  return spoken;
}

Utterances speak_commands(const QString& voice) {
  Utterances slow = speak_all(spoken_commands(), voice, 120);
  const Utterances fast = speak_all(spoken_commands(), voice, 150);
  slow.insert(slow.end(), fast.begin(), fast.end());
  return slow;
}

Samples in_a_quiet_room(const Samples& sound) {
  constexpr int margin = sample_rate / 2;
  Samples room = silence(double(sound.size() + 2 * margin) / sample_rate);
  for (size_t i = 0; i < sound.size(); ++i) room[margin + i] += sound[i];
  return room;
}

class Ear {
 public:
  explicit Ear(const char* kinds) {
    listener_.obey(std::string("words ") + code_words);
    listener_.obey(kinds);
  }

  QStringList hear(const Samples& sound) {
    QStringList lines;
    const Samples recorded = in_a_quiet_room(sound);
    for (size_t i = 0; i + frame_samples <= recorded.size(); i += frame_samples) {
      if (!endpointer_.accept(&recorded[i])) continue;
      const double seconds = endpointer_.spoken_seconds();
      for (const std::string& line : listener_.hear(endpointer_.take(), seconds))
        if (!line.starts_with("@*unclear")) lines += QString::fromStdString(line);
    }
    return lines;
  }

  void learn(const Utterances& lesson) {
    for (const auto& [word, sound] : lesson) {
      listener_.obey("learn " + word.toStdString());
      hear(sound);
    }
    listener_.obey("learn");
  }

  Count count(const Utterances& spoken) {
    Count count;
    for (const auto& [text, sound] : spoken) {
      const QStringList lines = hear(sound);
      const QStringList words = lines.size() == 1 ? lines[0].split('\t') : lines;
      ++count.all;
      count.right += text.isEmpty() ? lines.isEmpty() : lines.size() == 1 && words[0] == text;
      count.offered += lines.size() == 1 && words.contains(text);
    }
    return count;
  }

 private:
  Listener listener_{{}};
  Endpointer endpointer_;
};

// Side by side, each voice with a listener in a process of its own: pocketsphinx crashes on several
// threads.
std::vector<Count> count_for_each(const std::vector<Utterances>& voices, const char* kinds,
                                  const std::vector<Utterances>& lessons = {}) {
  std::vector<int> results;
  for (size_t i = 0; i < voices.size(); ++i) {
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    if (fork() == 0) {
      Ear ear(kinds);
      if (!lessons.empty()) ear.learn(lessons[i]);
      const Count count = ear.count(voices[i]);
      _exit(write(ends[1], &count, sizeof count) == sizeof count ? 0 : 1);
    }
    close(ends[1]);
    results.push_back(ends[0]);
  }
  std::vector<Count> counts(voices.size());
  for (size_t i = 0; i < voices.size(); ++i) {
    if (read(results[i], &counts[i], sizeof counts[i]) != sizeof counts[i]) std::abort();
    close(results[i]);
    wait(nullptr);
  }
  return counts;
}

std::vector<Utterances> for_each(const QStringList& voices,
                                 const std::function<Utterances(const QString&)>& make) {
  std::vector<Utterances> spoken(voices.size());
  std::vector<std::unique_ptr<QThread>> threads;
  for (qsizetype i = 0; i < voices.size(); ++i) {
    threads.emplace_back(QThread::create([&, i] { spoken[i] = make(voices[i]); }));
    threads.back()->start();
  }
  for (const auto& thread : threads) thread->wait();
  return spoken;
}

double per_cent(const std::vector<Count>& counts, int Count::*part) {
  double sum = 0;
  for (const Count& count : counts) sum += 100.0 * count.*part / count.all;
  return sum / counts.size();
}

bool tell(const char* name, double figure, const char* unit, bool (*judge)(double, double),
          double limit) {
  std::printf("%-34s %6.1f %s", name, figure, unit);
  const bool good = judge(figure, limit);
  std::puts("");
  return good;
}

const AddBenchmark words("listening/code words", [] {
  const auto counts = count_for_each(
      for_each(english_voices,
               [](const QString& voice) {
                 return speak_all(QString(code_words).split(' ', Qt::SkipEmptyParts), voice);
               }),
      line_in_edit);
  const bool right =
      tell("listening/code words", per_cent(counts, &Count::right), "%", reaches, 80);
  return tell("listening/code words offered", per_cent(counts, &Count::offered), "%", reaches,
              92) &&
         right;
});

const AddBenchmark taught("listening/taught commands", [] {
  const auto lessons = for_each(chinese_voices, [](const QString& voice) {
    Utterances lesson = speak_all(spoken_commands(), voice, 130);
    const Utterances numbers = speak_all(spoken_numbers(), voice, 130);
    lesson.insert(lesson.end(), numbers.begin(), numbers.end());
    return lesson;
  });
  const auto counts =
      count_for_each(for_each(chinese_voices, speak_commands), line_in_edit, lessons);
  return tell("listening/taught commands", per_cent(counts, &Count::right), "%", reaches, 97);
});

// Of those that mean something then.
Utterances speak_commands_beside_lines(const QString& voice) {
  Utterances spoken = speak_commands(voice);
  std::erase_if(spoken, [](const Utterance& command) {
    const auto is_said = [&command](const CommandWord& word) { return command.text == word.text; };
    return std::ranges::any_of(writing_words(), is_said);
  });
  return spoken;
}

const AddBenchmark untaught("listening/untaught commands", [] {
  const auto counts =
      count_for_each(for_each(chinese_voices, speak_commands_beside_lines), no_line_in_edit);
  return tell("listening/untaught commands", per_cent(counts, &Count::right), "%", reaches, 80);
});

const AddBenchmark sentences("listening/sentences", [] {
  const auto spoken = for_each(english_voices + chinese_voices, [](const QString& voice) {
    const bool chinese = voice.startsWith('+');
    Utterances spoken = speak_all(
        QString(chinese ? chinese_sentences : english_sentences).split('\n', Qt::SkipEmptyParts),
        (chinese ? "cmn" : "") + voice);
    for (Utterance& sentence : spoken) sentence.text.clear();
    return spoken;
  });
  const auto taken = [&spoken](const char* kinds) {
    return 100 - per_cent(count_for_each(spoken, kinds), &Count::right);
  };
  const bool few = tell("listening/sentences for commands", taken(no_line_in_edit), "%", keeps, 3);
  return tell("listening/sentences for code", taken(line_in_edit), "%", keeps, 20) && few;
});

// The program itself, with a recorder that delivers sound as it would come from a microphone.
class ListeningProgram {
 public:
  ListeningProgram() {
    const QString sound = folder_.filePath("sound"), recorder = folder_.filePath("parec");
    QFile script(recorder);
    if (mkfifo(qPrintable(sound), 0600) != 0 || !script.open(QIODevice::WriteOnly)) std::abort();
    script.write("#!/bin/sh\nexec cat " + sound.toUtf8() + "\n");
    script.close();
    script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("PATH", folder_.path() + ':' + environment.value("PATH"));
    program_.setProcessEnvironment(environment);
    program_.start(QCoreApplication::applicationDirPath() + "/dromble_listener");
    program_.write(QByteArray("words ") + code_words + "\n" + line_in_edit + "\n");
    if (!program_.waitForReadyRead()) std::abort();
    program_.readAll();
    sound_ = open(qPrintable(sound), O_WRONLY);
  }
  ~ListeningProgram() {
    program_.closeWriteChannel();
    program_.waitForFinished();
    close(sound_);
  }

  // Seconds until it prints something; those of the sound when it doesn't.
  double play(const Samples& sound) {
    constexpr size_t piece = sample_rate / 20;  // a recorder delivers 50 ms at once
    QElapsedTimer timer;
    timer.start();
    for (size_t i = 0; i + piece <= sound.size(); i += piece) {
      const int due = int(1000 * (i + piece) / sample_rate);
      if (program_.waitForReadyRead(std::max<int>(0, due - timer.elapsed()))) break;
      if (write(sound_, &sound[i], 2 * piece) < 0) std::abort();
    }
    const double seconds = timer.nsecsElapsed() * 1e-9;
    program_.readAll();
    return seconds;
  }

  double processor_seconds() const {
    QFile file(QString("/proc/%1/stat").arg(program_.processId()));
    if (!file.open(QIODevice::ReadOnly)) std::abort();
    const QByteArrayList fields = file.readAll().split(' ');
    return double(fields[13].toLongLong() + fields[14].toLongLong()) / sysconf(_SC_CLK_TCK);
  }

 private:
  const QTemporaryDir folder_;
  QProcess program_;
  int sound_ = -1;
};

const AddBenchmark times("listening/times", [] {
  ListeningProgram program;
  program.play(silence(1));
  const double before = program.processor_seconds();
  constexpr int quiet_seconds = 10;
  program.play(silence(quiet_seconds));
  const double share = 100 * (program.processor_seconds() - before) / quiet_seconds;

  std::vector<double> delays;
  for (const QString& word : QString(code_words).split(' ').first(21)) {
    const Samples speech = speak(word, english_voices[0]);
    const double end = 0.5 + double(speech.size()) / sample_rate;
    Samples recorded = in_a_quiet_room(speech);
    const Samples rest = silence(0.5);
    recorded.insert(recorded.end(), rest.begin(), rest.end());
    delays.push_back(1000 * (program.play(recorded) - end));
  }
  std::ranges::nth_element(delays, delays.begin() + delays.size() / 2);
  const bool fast = tell("listening/word to text", delays[delays.size() / 2], "ms", keeps, 400);
  return tell("listening/processor in silence", share, "%", keeps, 1) && fast;
});

}  // namespace
