#pragma once

#include <QImage>

#include "base/result.h"
#include "base/stop_flag.h"

// A picture of any size that fits into the memory, upright as its camera says, as RGB888.
// Transparent places keep their colours.
Result<QImage> read_picture(const QString& path);

// The same pixels with a black column or row behind them where one is missing: films have even
// sizes.
QImage with_even_size(const QImage& picture);

// Sharper than the toolkit's own. Takes and gives RGB888 or ARGB32_Premultiplied; null when stopped
// or when the memory is too small.
QImage resize_lanczos(const QImage& picture, QSize size, const StopFlag& is_stopped);

// A font file of the system for subtitles, which shows Chinese where there is such a font; empty
// when there is none.
QString find_cjk_font();
