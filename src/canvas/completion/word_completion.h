#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>

#include "canvas/items/voice_edit_target.h"

class CanvasHost;
class VoiceWordListPopup;

// Offers words at the text cursor of whoever types or speaks.
class WordCompletion : public QObject {
  Q_OBJECT
 public:
  explicit WordCompletion(CanvasHost& host) : host_(host) {}

  // `words`, then names of the file that begin like what is typed there. With `no_del` the words
  // replace nothing, and no names follow. Nothing is offered while another window is in front.
  void show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList& words = {},
                                   bool no_del = false);
  void hide_words();

  // While they are offered. The first eight have the numbers from 91 on.
  QStringList numbered_zuheci_buquan_words() const { return words_; }
  // One in each line, with its number.
  QString zuheci_buquan_text() const;
  // Like a click on the word. False when no word has this number.
  bool pick_number(int number);
  // The same for the first one. False unless it was offered for the letters before the cursor.
  bool take_first_word(const VoiceEditTarget& target);

 signals:
  void words_offered();  // others than before, or none

 private:
  void pick(int index);

  CanvasHost& host_;
  QPointer<VoiceWordListPopup> mini_buquan_widget_;
  VoiceEditTargetPointer target_;
  QMetaObject::Connection target_goes_;
  QStringList words_;
  QString typed_;  // what they were offered for
  bool no_del_ = false;
};
