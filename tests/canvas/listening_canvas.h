#pragma once

#include "canvas/completion/voice_word_list_popup.h"
#include "canvas/test_canvas.h"

// While the voice input runs.
struct ListeningCanvas : TestCanvas, VoiceInput {
  using TestCanvas::TestCanvas;
  bool vosk_ready() const override { return numbers != Numbered::Nothing; }
  Numbered numbered() const override { return numbers; }
  void set_voice_choose_lines_list(const QList<LinePtr>& new_lines) override { lines = new_lines; }
  QList<LinePtr> voice_choose_lines_list() const override { return lines; }
  LinePtr bianji_line() const override { return fetched; }
  void backto_daima() override { ++ways_back; }

  // Words that are offered.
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

  Numbered numbers = Numbered::LinesAndPlaces;
  QList<LinePtr> lines;
  LinePtr fetched;
  int ways_back = 0;  // from the menus to the code

 private:
  VoiceInput& voice_input() override { return *this; }
};
