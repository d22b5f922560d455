#pragma once

#include <QObject>
#include <QPointer>

class CanvasHost;
class CanvasScene;
class VoiceWordListPopup;

// "Shiqu" is to pick up: "del", "copy", "cut", "paste", "dedent", "indent", "search" and "ask_ai"
// act on what is marked.
void copy_shiqu(CanvasScene& scene, const QString& word);

// While the voice input runs, what can be done with marked text stands in a row beside it.
class EditButtons : public QObject {
  Q_OBJECT
 public:
  explicit EditButtons(CanvasHost& host) : host_(host) {}

  void marked_text_changed(CanvasScene& scene);
  void clear_copy_del_buttons();

 private:
  void click(int index);

  CanvasHost& host_;
  QPointer<VoiceWordListPopup> copy_delete_widget_;
  QPointer<CanvasScene> scene_;  // that has the marked text
};
