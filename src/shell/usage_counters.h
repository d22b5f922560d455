#pragma once

#include <QDateTime>

#include "canvas/user_settings.h"

// How often features have been used since the start of the program. With the time and three
// settings, that is all that the report at its end tells.
struct UsageCounters {
  QDateTime software_start_time = QDateTime::currentDateTimeUtc();
  int kaldi_use_times = 0;
  int vosk_use_times = 0;
  int create_similar_words_times = 0;
  int trace_para_use_times = 0;
  int trace_path_use_times = 0;
  int movie_create_press_times = 0;
  int highlight_use_times = 0;

  // Empty when the program was hardly used.
  QString report(const UserSettings& settings, const QDateTime& now) const;
};
