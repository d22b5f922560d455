#include "video/picture_tools.h"

#include <QFileInfo>
#include <QImageReader>
#include <QSemaphore>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>

#include "base/background.h"

namespace {

// Which pixels of a row or column make one of the new ones, and how much each of them counts.
struct LanczosWindow {
  int first;
  std::vector<float> weights;
};

double lanczos(double distance) {
  constexpr double reach = 3;
  if (distance == 0) return 1;
  if (std::abs(distance) >= reach) return 0;
  const double angle = std::numbers::pi * distance;
  return reach * std::sin(angle) * std::sin(angle / reach) / (angle * angle);
}

std::vector<LanczosWindow> lanczos_windows(int old_size, int new_size) {
  const double ratio = double(old_size) / new_size;
  const double stretch = std::max(ratio, 1.0);  // a smaller picture takes in all of the old pixels
  std::vector<LanczosWindow> windows(new_size);
  for (int i = 0; i < new_size; ++i) {
    const double center = (i + 0.5) * ratio - 0.5;
    const int first = std::max(int(std::ceil(center - 3 * stretch)), 0);
    const int last = std::min(int(std::floor(center + 3 * stretch)), old_size - 1);
    std::vector<double> weights;
    for (int k = first; k <= last; ++k) weights.push_back(lanczos((k - center) / stretch));
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    windows[i].first = first;
    for (const double weight : weights) windows[i].weights.push_back(float(weight / sum));
  }
  return windows;
}

uchar to_channel(float value) { return uchar(std::clamp(value, 0.0f, 255.0f) + 0.5f); }

template <int channels>
void resize_row(const uchar* source, const std::vector<LanczosWindow>& windows, uchar* target) {
  for (const LanczosWindow& window : windows) {
    const uchar* pixel = source + window.first * channels;
    float sums[channels] = {};
    for (const float weight : window.weights) {
      for (int i = 0; i < channels; ++i) sums[i] += weight * pixel[i];
      pixel += channels;
    }
    for (const float sum : sums) *target++ = to_channel(sum);
  }
}

// One new row from the rows of the window.
void join_rows(const QImage& picture, const LanczosWindow& window, uchar* target) {
  constexpr int part = 2048;  // the sums stay in the processor's nearest memory
  const int size = picture.width() * picture.depth() / 8;
  for (int start = 0; start < size; start += part) {
    const int count = std::min(part, size - start);
    float sums[part] = {};
    int row = window.first;
    for (const float weight : window.weights) {
      const uchar* source = picture.constScanLine(row++) + start;
      for (int i = 0; i < count; ++i) sums[i] += weight * source[i];
    }
    for (int i = 0; i < count; ++i) target[start + i] = to_channel(sums[i]);
  }
}

// Where the colours change sharply, a premultiplied one can become more than its pixel covers.
void limit_to_alpha(QRgb* pixels, int count) {
  for (QRgb& pixel : std::span(pixels, count)) {
    const int alpha = qAlpha(pixel);
    pixel = qRgba(std::min(qRed(pixel), alpha), std::min(qGreen(pixel), alpha),
                  std::min(qBlue(pixel), alpha), alpha);
  }
}

// Shares the rows with all cores that have nothing to do. The caller works, too, and so never waits
// for a thread that is still to come.
void for_each_row(int row_count, const StopFlag& is_stopped, const std::function<void(int)>& work) {
  constexpr int block = 8;
  std::atomic<int> next_block = 0;
  const auto take_rows = [&] {
    for (int row; !is_stopped && (row = block * next_block++) < row_count;)
      for (const int end = std::min(row + block, row_count); row < end; ++row) work(row);
  };
  QSemaphore ended;
  int helper_count = 0;
  const auto help = [&] {
    take_rows();
    ended.release();
  };
  while (helper_count < std::min(QThread::idealThreadCount() - 1, row_count / block) &&
         computing_threads().tryStart(help))
    ++helper_count;
  take_rows();
  ended.acquire(helper_count);
}

}  // namespace

Result<QImage> read_picture(const QString& path) {
  QImageReader::setAllocationLimit(0);  // photos of 35 million pixels are above the usual one
  QImageReader reader(path);
  reader.setAutoTransform(true);
  QImage picture = reader.read();
  // The direct way from some formats would mix transparent pixels with black.
  if (picture.hasAlphaChannel()) picture.convertTo(QImage::Format_ARGB32);
  picture.convertTo(QImage::Format_RGB888);
  if (!picture.isNull()) return picture;
  return Error{ui_text("Could not open the picture %1: %2", "无法打开图片 %1：%2")
                   .arg(path, reader.errorString())};
}

QImage with_even_size(const QImage& picture) {
  return picture.copy(0, 0, picture.width() + picture.width() % 2,
                      picture.height() + picture.height() % 2);
}

QImage resize_lanczos(const QImage& picture, QSize size, const StopFlag& is_stopped) {
  QImage wide(size.width(), picture.height(), picture.format());
  QImage resized(size, picture.format());
  if (picture.isNull() || wide.isNull() || resized.isNull()) return {};

  const bool has_alpha = picture.hasAlphaChannel();
  const auto columns = lanczos_windows(picture.width(), size.width());
  // scanLine() is not for several threads at once.
  for_each_row(picture.height(), is_stopped, [&, rows = wide.bits()](int row) {
    uchar* target = rows + row * wide.bytesPerLine();
    (has_alpha ? resize_row<4> : resize_row<3>)(picture.constScanLine(row), columns, target);
  });
  const auto windows = lanczos_windows(picture.height(), size.height());
  for_each_row(size.height(), is_stopped, [&, rows = resized.bits()](int row) {
    uchar* target = rows + row * resized.bytesPerLine();
    join_rows(wide, windows[row], target);
    if (has_alpha) limit_to_alpha(reinterpret_cast<QRgb*>(target), size.width());
  });
  return is_stopped ? QImage() : resized;
}

QString find_cjk_font() {
#if defined(Q_OS_WIN)
  const QStringList files = {"C:/Windows/Fonts/msyh.ttc", "C:/Windows/Fonts/simhei.ttf",
                             "C:/Windows/Fonts/Deng.ttf"};
#elif defined(Q_OS_MACOS)
  const QStringList files = {"/System/Library/Fonts/PingFang.ttc",
                             "/System/Library/Fonts/STHeiti Medium.ttc"};
#else
  const QStringList files = {"/usr/share/fonts/truetype/wqy/wqy-microhei.ttc",
                             "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf"};
#endif
  const auto file =
      std::ranges::find_if(files, [](const QString& path) { return QFileInfo(path).isFile(); });
  return file == files.end() ? QString() : *file;
}
