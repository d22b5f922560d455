#pragma once

#include <QTimer>

#include "shell/voice/word_list_builder.h"
#include "voice/recogniser/recogniser_link.h"
#include "voice/recogniser/speech_output.h"
#include "voice/words/code_words.h"

class CanvasHost;
class MainMenuBar;
class Messenger;
class SimilarWordTraining;
class VoiceArea;

// Whether the program listens, and for what: the recogniser, the menus "Voice" and "Tips", and the
// words that the user teaches.
class ListeningArea : public QObject {
  Q_OBJECT
 public:
  ListeningArea(QWidget& window, const MainMenuBar& menu_bar, CanvasHost& host,
                Messenger& messenger, VoiceArea& voice);

  // Reads a pipe in the folder `res_path` from now on. Taught words are kept there, too.
  void begin(const QString& res_path);
  void close();

 signals:
  // With the user's own model, or the one that comes with the program.
  void recogniser_started(bool has_own_model);
  void word_taught();

 private:
  void take(const QString& heard, const QStringList& alternatives);
  void start_kaldi_process(bool checked);
  void tell_missing_words();
  void follow_situation();
  void renew_words();

  void choose_model();

  void create_similar_words_for_all();
  void follow_training();
  QString similar_target_word() const;  // empty while the user reads nothing aloud

  QWidget& window_;
  const MainMenuBar& menu_bar_;
  CanvasHost& host_;
  Messenger& messenger_;
  VoiceArea& voice_;
  QString res_path_;
  std::unique_ptr<RecogniserLink> link_;
  bool has_told_missing_words_ = false;
  SpeechOutput speech_;
  CodeWords words_;
  QTimer renew_words_timer_;
  std::unique_ptr<WordListBuilder> word_list_builder_;
  SimilarWordTraining* create_similar_words_widget_ = nullptr;
};
