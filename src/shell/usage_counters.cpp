#include "shell/usage_counters.h"

#include <QStringList>

QString UsageCounters::report(const UserSettings& settings, const QDateTime& now) const {
  constexpr int shortest_use = 60;
  const qint64 seconds = now.toSecsSinceEpoch() - software_start_time.toSecsSinceEpoch();
  if (seconds <= shortest_use) return {};
  QStringList fields{"use"};
  for (const qint64 number :
       {seconds, qint64(kaldi_use_times), qint64(vosk_use_times),
        qint64(create_similar_words_times), qint64(trace_para_use_times),
        qint64(trace_path_use_times), qint64(movie_create_press_times), qint64(highlight_use_times),
        qint64(settings.language), qint64(settings.speech_model_live_improvement_flag),
        qint64(settings.auto_hide_notes)})
    fields += QString::number(number);
  return fields.join(' ');
}
