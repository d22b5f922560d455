#include "shell/voice/listening_area.h"

#include <QApplication>
#include <QDir>

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/search/scene_words.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"
#include "shell/voice/recogniser_model_dialog.h"
#include "shell/voice/similar_word_training.h"
#include "shell/voice/voice_area.h"
#include "voice/word_commands.h"
#include "voice/words/spoken_numbers.h"

namespace {

// Where toasts cover neither the menu “Voice” nor the search line.
constexpr int at_lower_end = 100;

// That the user says often. While he has none, the list holds nothing but its own name.
QStringList own_words(const WordLists& vocabularies) {
  const QStringList& words = vocabularies.short_word_list;
  return words == QStringList("short") ? QStringList() : words;
}

}  // namespace

ListeningArea::ListeningArea(QWidget& window, const MainMenuBar& menu_bar, CanvasHost& host,
                             Messenger& messenger, VoiceArea& voice)
    : QObject(&window),
      window_(window),
      menu_bar_(menu_bar),
      host_(host),
      messenger_(messenger),
      voice_(voice) {
  renew_words_timer_.setSingleShot(true);
  renew_words_timer_.setInterval(300);
  renew_words_timer_.callOnTimeout(this, &ListeningArea::renew_words);
  connect(menu_bar.start_voice_action, &QAction::triggered, this,
          &ListeningArea::start_kaldi_process);
  connect(menu_bar.read_words_action, &QAction::triggered, this,
          &ListeningArea::create_similar_words_for_all);
  connect(menu_bar.kaldi_model_action, &QAction::triggered, this, &ListeningArea::choose_model);
  connect(&voice, &VoiceArea::situation_changed, this, &ListeningArea::follow_situation);
  connect(&speech_, &SpeechOutput::changed, this, &ListeningArea::follow_situation);
  connect(qApp, &QApplication::applicationStateChanged, this, &ListeningArea::follow_situation);
}

void ListeningArea::begin(const QString& res_path) {
  res_path_ = res_path;
  link_ = std::make_unique<RecogniserLink>();
  connect(link_.get(), &RecogniserLink::heard, this, &ListeningArea::take);
  connect(link_.get(), &RecogniserLink::ended, this, [this] {
    menu_bar_.start_voice_action->setChecked(link_->is_listening());  // another one may have begun
    voice_.session.end();
  });
  connect(link_.get(), &RecogniserLink::complained, this, [this](const UiText& sentence) {
    messenger_.show_message(sentence, 8000, at_lower_end);
  });
  connect(link_.get(), &RecogniserLink::started_again, this, [this] {
    speech_.say_word(ui_text("Try Kaldi again", "重新启动语音输入").in(host_.state.language));
  });
  link_->open_pipe(res_path);
  word_list_builder_ = std::make_unique<WordListBuilder>(
      voice_.project_words, voice_.widgets.vocabularies, messenger_, res_path);
  connect(menu_bar_.create_word_lists_action, &QAction::triggered, word_list_builder_.get(),
          &WordListBuilder::create_short_words_and_check_words);
  connect(word_list_builder_.get(), &WordListBuilder::lists_created, this,
          &ListeningArea::renew_words);
}

void ListeningArea::close() { link_.reset(); }

void ListeningArea::take(const QString& heard, const QStringList& alternatives) {
  VoiceSession& session = voice_.session;
  const bool was_ready = session.vosk_ready();
  const Utterance::Kind kind = understand(heard, session.hearing()).kind;
  const auto written = [&](const QString& word) { return words_.written.value(word, word); };
  host_.shared_completion.voice_similar_words.clear();
  for (const QString& word : alternatives)
    host_.shared_completion.voice_similar_words += written(word);
  QString meant = kind == Utterance::Text ? written(heard) : heard;
  if (kind == Utterance::Reading && !similar_target_word().isEmpty()) {
    meant = similar_target_word();
    voice_.widgets.add_similar_word_for_word(heard, meant);
    if (!link_->is_listening()) create_similar_words_widget_->show_heard(heard);
  }
  session.take(meant);
  if (was_ready || !session.vosk_ready()) return;
  follow_training();
  if (link_->is_listening()) tell_missing_words();
}

void ListeningArea::start_kaldi_process(bool checked) {
  if (!checked) {
    link_->stop_recognizer();
    return messenger_.show_message(ui_text("Voice input is off.", "语音输入已关闭。"), 2000,
                                   at_lower_end);
  }
  const WordLists& lists = voice_.widgets.vocabularies;
  QStringList arguments{res_path_ + "/taught_words"};
  const bool has_own_model = !lists.recognizer_install_path.isEmpty();
  if (has_own_model) arguments += {lists.recognizer_install_path, lists.recognizer_model_path};
  follow_situation();
  renew_words();
  link_->launch_recognizer(arguments);
  emit recogniser_started(has_own_model);
  messenger_.show_message(ui_text("Starting Kaldi for voice input.", "正在启动语音输入。"), 3000,
                          at_lower_end);
}

void ListeningArea::tell_missing_words() {
  const bool is_own_recogniser = voice_.widgets.vocabularies.recognizer_install_path.isEmpty();
  if (!is_own_recogniser || std::exchange(has_told_missing_words_, true)) return;
  const auto has_taught = [folder = res_path_ + "/taught_words"] {
    return !QDir(folder).isEmpty(QDir::Files);
  };
  in_background(this, has_taught, [this](bool is_taught) {
    if (!is_taught && similar_target_word().isEmpty())
      messenger_.show_message(
          ui_text(
              "Voice input is on. Read the command words aloud once (Tips > Read Similar Words) "
              "and they are understood far better. Free Chinese text needs sherpa-ncnn with its "
              "model.",
              "语音输入已开启。请先朗读一遍命令词（提示 > 朗读相似词），识别会准确得多。"
              "输入任意中文需要 sherpa-ncnn 及其模型。"),
          10000, at_lower_end);
    constexpr int few = 2;
    if (voice_.widgets.vocabularies.short_word_list.size() <= few && window_.isMaximized())
      messenger_.show_message(ui_text("You have not collect commonly used words of yourself.\n"
                                      "A default list of common words will be used.",
                                      "尚未收集您的常用词，\n将使用默认的常用词表。"),
                              5000, 2);
  });
}

void ListeningArea::follow_situation() {
  if (!link_) return;
  const Hearing now = voice_.session.hearing();
  const QString word = now.stage == VoiceStage::Training ? similar_target_word() : QString();
  const bool is_for_code = !word.isEmpty() && !is_command_word(word) && !is_number_word(word);
  const bool is_deaf =
      speech_.speaks() || QApplication::applicationState() != Qt::ApplicationActive;
  link_->tell("listen", is_deaf ? QString() : is_for_code ? "words" : kinds_to_hear(now));
  link_->tell("learn", word);
  if (link_->is_listening() && !renew_words_timer_.isActive()) renew_words_timer_.start();
}

void ListeningArea::renew_words() {
  const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  const auto find_words = [names = scene ? scene->words().complete_counter_zuheci
                                         : QMap<QString, int>(),
                           project_words = voice_.project_words.counts(),
                           short_word_list = own_words(voice_.widgets.vocabularies)] {
    return code_words(names, project_words, short_word_list);
  };
  const auto take_words = [this](const CodeWords& words) {
    words_ = words;
    if (link_) link_->tell("words", words.to_hear.join(' '));
  };
  in_background(this, find_words, take_words, computing_threads());
}

void ListeningArea::choose_model() {
  WordLists& lists = voice_.widgets.vocabularies;
  auto* dialog = new RecogniserModelDialog(lists, res_path_, host_.state.language, &window_);
  connect(dialog, &RecogniserModelDialog::model_chosen, this,
          [this, &lists](const QString& library, const QString& model_folder) {
            lists.recognizer_install_path = library;
            lists.recognizer_model_path = model_folder;
            if (!link_->is_listening()) return;
            link_->stop_recognizer();
            start_kaldi_process(true);
          });
  dialog->open();
}

void ListeningArea::create_similar_words_for_all() {
  if (!create_similar_words_widget_) {
    auto* panel = new SimilarWordTraining(&window_, host_.state.language);
    create_similar_words_widget_ = panel;
    connect(panel, &SimilarWordTraining::target_changed, this, &ListeningArea::follow_training);
    connect(panel, &SimilarWordTraining::word_finished, this, &ListeningArea::word_taught);
    connect(panel, &SimilarWordTraining::take_back_wanted, link_.get(), &RecogniserLink::forget);
    connect(link_.get(), &RecogniserLink::sample_count_told, panel,
            [panel](const QString& word, int count) {
              if (word == panel->similar_target_word()) panel->show_sample_count(count);
            });
    connect(link_.get(), &RecogniserLink::heard, panel, [panel](const QString& heard) {
      if (heard == unclear_speech) panel->show_unclear();
    });
    connect(link_.get(), &RecogniserLink::ended, panel, [this, panel] {
      if (!link_->is_listening()) panel->close();
    });
  }
  const bool has_recogniser = link_->is_listening() || voice_.session.vosk_ready();
  if (!has_recogniser) menu_bar_.start_voice_action->trigger();
  create_similar_words_widget_->create_similar_words_for_all(
      own_words(voice_.widgets.vocabularies));
}

// What is read aloud is not meant for the program, nor what is said while the panel tells that it
// has no further word.
void ListeningArea::follow_training() {
  VoiceStages& stages = voice_.session.stages;
  voice_.widgets.clear_candidates();
  if (create_similar_words_widget_ && !create_similar_words_widget_->isHidden())
    stages.change_voice_stage_and_label_show(VoiceStage::Training);
  else if (stages.voice_stage() == VoiceStage::Training)
    stages.backto_daima();
  follow_situation();
}

QString ListeningArea::similar_target_word() const {
  return create_similar_words_widget_ ? create_similar_words_widget_->similar_target_word()
                                      : QString();
}
