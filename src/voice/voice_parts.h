#pragma once

#include "canvas/canvas_host.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/text_intake.h"
#include "voice/voice_commit.h"
#include "voice/voice_stages.h"
#include "voice/voice_window.h"

class SceneSearchBar;
class VoiceWidgets;

// None when a spoken command has done something; else why not, which is empty when it has no effect
// in the present state.
struct WhyNot : std::optional<UiText> {
  WhyNot(bool has_effect) : optional(has_effect ? std::nullopt : optional(UiText())) {}
  WhyNot(const UiText& reason) : optional(reason) {}
  WhyNot(const Result<>& done) : optional(done ? std::nullopt : optional(done.error())) {}
};

// What spoken commands work with.
struct VoiceParts {
  CanvasHost& host;
  VoiceWidgets& widgets;
  VoiceWindow& window;
  TextIntake& intake;
  VoiceCommit& commit;
  VoiceStages& stages;

  // The canvas that the user works on, or none.
  CanvasScene* scene() const { return host.get_non_folder_the_last_paint_scene(); }
  // The same, or the AI area while that has the keyboard: what is marked there is meant.
  CanvasScene* text_scene() const;
  // While a text is searched there, else none.
  SceneSearchBar* search_bar() const;
  // Over the code, so that menus, files and the search bar stay in sight.
  void show_message(const UiText& text, int duration = 2000) const;
  // The voice field while words go there, else none.
  VoiceLineEdit* field() const { return dynamic_cast<VoiceLineEdit*>(intake.text_edit_2()); }
};
