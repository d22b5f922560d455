#pragma once

#include <QObject>

class CanvasHost;
class DialogueVideoGenerator;

// Films that the user makes, in a window of their own.
class VideoArea : public QObject {
  Q_OBJECT
 public:
  explicit VideoArea(CanvasHost& host) : host_(host) {}

  void open_video_gen();
  // Ends what runs, for the end of the program.
  void close();

 signals:
  void generation_wanted();

 private:
  CanvasHost& host_;
  DialogueVideoGenerator* video_gen_ = nullptr;  // once it was asked for; a closed one is hidden
};
