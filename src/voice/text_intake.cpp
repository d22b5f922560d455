#include "voice/text_intake.h"

#include <QApplication>

#include "canvas/canvas_host.h"
#include "voice/fields/cursor_edits.h"
#include "voice/offers/candidate_word_bar.h"
#include "voice/voice_widgets.h"
#include "voice/words/python_spacing.h"

namespace {

void fit_blank_after_cursor(VoiceEditTarget& target) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  const QString before = line.first(column);
  const QString fitted = before + fit_rest_of_line(before, line.sliced(column));
  if (fitted == line) return;
  const int cursor = target.get_text_and_cursor_pos().second;
  change_line(target, fitted);
  target.set_cursor_position(cursor);
}

// Whether the cursor stands behind this text.
bool follows(const VoiceEditTarget& target, const QString& text) {
  const auto [line, column] = target.get_line_text_and_cursor_pos();
  return line.first(column).endsWith(text);
}

}  // namespace

VoiceEditTarget* TextIntake::text_edit_2() const {
  VoiceEditTarget* target = host_.dictation_target.for_words();
  return target && target->shown_in()->window() == QApplication::activeWindow() ? target : nullptr;
}

void TextIntake::insert_text_edit_2(const QString& text) {
  VoiceEditTarget* target = text_edit_2();
  if (!target) return;
  letters_.clear();
  const auto [separator, word] = widgets_.edit_buttons_widget().jieshou_text(*target, text);
  word_ = word;
  target->edit_by_voice([&] {
    target->insertPlainText(separator + word);
    // Marked text that went may have taken its line along.
    if (VoiceEditTarget* line = host_.dictation_target.for_words()) fit_blank_after_cursor(*line);
  });
}

void TextIntake::insert_letters(const QString& letters) {
  VoiceEditTarget* target = text_edit_2();
  if (!target) return;
  QString separator;
  if (!letters_.isEmpty() && follows(*target, letters_)) {
    letters_ += letters;
  } else {
    // Behind a spoken word they begin the next one.
    if (!word_.isEmpty() && follows(*target, word_) && letters.front().isLetter())
      separator = widgets_.edit_buttons_widget().jieshou_text(*target, letters).separator;
    letters_ = letters;
  }
  target->edit_by_voice([&] { target->insertPlainText(separator + letters); });
  widgets_.edit_buttons_widget().jieshou_text_from_letters(letters_);
}

void TextIntake::take_back_letters(int n) {
  VoiceEditTarget* target = text_edit_2();
  if (!target) return;
  target->edit_by_voice([&] { target->delete_cursor_left(n); });
  letters_.chop(n);
}

void TextIntake::take_word_for_letters(const QString& word) {
  VoiceEditTarget* target = text_edit_2();
  if (!target || !follows(*target, letters_)) return;
  target->edit_by_voice([&] {
    target->delete_cursor_left(int(letters_.size()));
    target->insertPlainText(word);
  });
  letters_.clear();
  word_ = word;
}
