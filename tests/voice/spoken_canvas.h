#pragma once

#include "canvas/items/code_line_item.h"
#include "canvas/listening_canvas.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/voice_window.h"

// A canvas in front, while the voice input runs.
struct SpokenCanvas : ListeningCanvas {
  explicit SpokenCanvas(const QString& text) : ListeningCanvas(text) {
    widget.show();
    [this] { QVERIFY(QTest::qWaitForWindowActive(&widget)); }();
  }
};

// A main window that has only the voice field.
struct VoiceField : VoiceWindow {
  explicit VoiceField(CanvasHost& host) : field(host) {}
  VoiceLineEdit& zimu_input_edit() override { return field; }
  VoiceLineEdit field;
};
