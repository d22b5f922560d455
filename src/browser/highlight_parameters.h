#pragma once

#include <QPoint>

#include "base/result.h"
#include "browser/highlight_words.h"

// What the user keeps under a name.
struct HighlightParameters {
  HighlightWords words;
  bool enable_highlight = false;
  // Where the page's score stands on the screen. A file may have none, or one that is of no use:
  // the rest holds all the same.
  Result<std::optional<QPoint>> position = std::optional<QPoint>();
};

// Gives back the path of the file, which takes the place of one with the same name.
Result<QString> write_highlight_parameters(const HighlightParameters& parameters,
                                           const QString& config_dir, const QString& name);

// Nothing when the file lacks one of the words' kinds or the switch: it is no such file.
Result<std::optional<HighlightParameters>> read_highlight_parameters(const QString& path);
