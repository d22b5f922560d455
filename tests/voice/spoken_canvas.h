#pragma once

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/offers/voice_word_list_popup.h"
#include "voice/voice_window.h"

// A canvas in front, while the voice input runs.
class SpokenCanvas : public TestCanvas {
 public:
  explicit SpokenCanvas(const QString& text) : TestCanvas(text) {
    widget.show();
    [this] { QVERIFY(QTest::qWaitForWindowActive(&widget)); }();
  }

  VoiceWordListPopup* popup() { return widget.findChild<VoiceWordListPopup*>(); }
  bool has_popup() { return popup() && popup()->isVisible(); }
  QList<QPushButton*> buttons() {
    QList<QPushButton*> shown = popup()->findChildren<QPushButton*>();
    shown.removeIf([](const QPushButton* button) { return !button->isVisible(); });
    return shown;
  }
  // On the screen.
  static QRect room_of(const QWidget& widget) {
    return {widget.mapToGlobal(QPoint()), widget.size()};
  }

  struct Listening : VoiceInput {
    bool vosk_ready() const override { return is_ready; }
    Numbered numbered() const override { return Numbered::LinesAndPlaces; }
    bool is_ready = true;
  } voice;

 private:
  VoiceInput& voice_input() override { return voice; }
};

// A main window that has only the voice field.
struct VoiceField : VoiceWindow {
  explicit VoiceField(CanvasHost& host) : field(host) {}
  VoiceLineEdit& zimu_input_edit() override { return field; }
  VoiceLineEdit field;
};
