#include "shell/voice/voice_area.h"

#include <QApplication>
#include <QDockWidget>
#include <QMainWindow>
#include <QSplitter>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/marks/breakpoints.h"
#include "shell/look/code_width.h"
#include "shell/look/main_menu_bar.h"
#include "shell/voice/voice_pane.h"
#include "voice/fields/cursor_marks.h"
#include "voice/offers/word_docks.h"
#include "voice/words/word_tables.h"

namespace {

constexpr auto later = Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection);

}  // namespace

VoiceArea::VoiceArea(QMainWindow& window, QSplitter& panes, const MainMenuBar& menu_bar,
                     CanvasHost& host, VoiceWindow& spoken_window)
    : widgets(host, project_words),
      session(host, widgets, spoken_window),
      window_(window),
      panes_(panes),
      host_(host),
      spoken_window_(spoken_window) {
  connect_docks(menu_bar);
  connect(&widgets, &VoiceWidgets::letters_picked, this,
          [this](const QString& word) { session.intake.take_word_for_letters(word); });
  connect(&session, &VoiceSession::ready_changed, this, &VoiceArea::follow_session);
  connect(&session, &VoiceSession::heard_text, this, [this] {
    if (CanvasScene* scene = host_.get_non_folder_the_last_paint_scene()) {
      scene->update_view_blank_when_move();  // a line that was empty can be chosen now
      scene->update_changes();
    }
    show_hint();
  });
  connect(&session.letter_mode, &LetterMode::changed, this, &VoiceArea::show_hint);
  connect(&session.stages, &VoiceStages::changed, this, &VoiceArea::follow_stage);
  connect(qApp, &QApplication::focusChanged, this, &VoiceArea::follow_focus);
  for (const QAction* title : menu_bar.actions())
    connect(title->menu(), &QMenu::aboutToShow, this, &VoiceArea::show_hint, later);
}

VoiceLineEdit& VoiceArea::zimu_input_edit() {
  show_pane();
  return *pane_->zimu_input_edit;
}

void VoiceArea::show_below_field(QWidget* strip) {
  show_pane();
  pane_->show_below_field(strip);
}

bool VoiceArea::shows_pane() const { return pane_ && pane_->isVisible(); }

bool VoiceArea::delete_text_between_positions() {
  return shows_pane() && pane_->cursor_position_label->delete_text_between_positions();
}

void VoiceArea::connect_docks(const MainMenuBar& menu_bar) {
  connect(menu_bar.view_menu, &QMenu::aboutToShow, this, [this, &menu_bar] {
    menu_bar.completion_action->setChecked(dock_widget_buquan_ && dock_widget_buquan_->isVisible());
    menu_bar.combination_action->setChecked(dock_widget_zuheci_ &&
                                            dock_widget_zuheci_->isVisible());
  });
  const auto show_dock = [this](const QAction* action, VoiceWindow::WordList list) {
    connect(action, &QAction::triggered, this, [this, list](bool shows) {
      word_dock(list).setVisible(shows);
      fill_word_lists();
    });
  };
  show_dock(menu_bar.completion_action, VoiceWindow::WordList::Punctuation);
  show_dock(menu_bar.combination_action, VoiceWindow::WordList::Combinations);
  connect(&widgets.completion, &WordCompletion::words_offered, this, &VoiceArea::fill_word_lists);
}

QDockWidget& VoiceArea::word_dock(VoiceWindow::WordList list) {
  const bool has_combinations = list == VoiceWindow::WordList::Combinations;
  QDockWidget*& dock = has_combinations ? dock_widget_zuheci_ : dock_widget_buquan_;
  if (!dock)
    dock = (has_combinations ? make_dock_widget_zuheci : make_dock_widget_buquan)(host_, &window_);
  return *dock;
}

void VoiceArea::show_word_list(VoiceWindow::WordList list) {
  const bool is_said_again = list == VoiceWindow::WordList::Combinations && list == shown_list_;
  shown_list_ = is_said_again ? VoiceWindow::WordList::None : list;
  fill_word_lists();
}

void VoiceArea::fill_word_lists() {
  using List = VoiceWindow::WordList;
  const QString combinations = widgets.completion.zuheci_buquan_text();
  if (dock_widget_zuheci_) set_zuheci_text(*dock_widget_zuheci_, combinations);
  if (shown_list_ == List::None) {
    if (word_list_) word_list_->hide();
    return;
  }
  if (!word_list_) word_list_ = make_word_list(&window_, host_.state.language);
  word_list_->setPlainText(shown_list_ == List::Combinations ? combinations
                           : shown_list_ == List::Keywords
                               ? numbered_from_1(python_keywords())
                               : numbered_from_1(python_punctuations()));
  put_in_pane(*word_list_);
}

// At its lower end, where nothing of the code is covered, and the field only in a low window.
void VoiceArea::put_in_pane(QTextEdit& list) {
  constexpr int edges = 10;
  constexpr int least_height = 60;
  VoiceLineEdit& field = zimu_input_edit();
  list.show();
  list.raise();
  list.resize(field.width() + edges,
              std::max(least_height, int(list.document()->size().height()) + edges));
  const QLabel& last = *pane_->cursor_position_label;
  const int below_last = last.mapTo(&window_, last.rect().bottomLeft()).y();
  const int lower_end = pane_->mapTo(&window_, pane_->rect().bottomLeft()).y();
  const int y = std::max(below_last, lower_end - list.height());
  list.move(field.mapTo(&window_, QPoint()).x() - edges / 2,
            std::min(y, window_.height() - list.height()));
}

void VoiceArea::follow_session() {
  widgets.offer_edits();
  if (session.vosk_ready()) {
    show_pane();
  } else {
    show_word_list(VoiceWindow::WordList::None);
    widgets.clear_candidates();
    if (pane_ && pane_->is_empty()) pane_->hide();
  }
  follow_stage();
}

// What has numbers has them while somebody can say them.
void VoiceArea::show_numbers() {
  const bool is_menu_stage = session.stages.voice_stage() == VoiceStage::Menu;
  spoken_window_.show_caidan_biaohao(session.vosk_ready() && is_menu_stage);
  if (CanvasScene* scene = host_.get_non_folder_the_last_paint_scene())
    scene->update_view_blank_when_move();
  for (const CanvasWidget* canvas : host_.canvas_widgets()) canvas->canvas_scene()->update();
}

void VoiceArea::follow_stage() {
  using List = VoiceWindow::WordList;
  const VoiceStage stage = session.stages.voice_stage();
  show_numbers();
  const List list = stage == VoiceStage::Punctuation ? List::Punctuation
                    : stage == VoiceStage::Keywords  ? List::Keywords
                                                     : List::None;
  // Combinations stay until they are asked for again.
  if (list != List::None || shown_list_ != List::Combinations) show_word_list(list);
  show_hint();
}

// Unless a program that is debugged has stopped there and brought it up.
void VoiceArea::follow_canvas() {
  const VoiceStage stage = session.stages.voice_stage();
  const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if ((stage == VoiceStage::Menu || stage == VoiceStage::Run) && scene &&
      !scene->breakpoints().pause_line)
    session.stages.backto_daima();
}

// Where words go is known once the focus has settled, which in a canvas goes from line to line.
void VoiceArea::follow_focus() {
  if (const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene())
    connect(scene, &CanvasScene::focusItemChanged, this, &VoiceArea::show_hint, later);
  QMetaObject::invokeMethod(this, &VoiceArea::show_hint, Qt::QueuedConnection);
}

void VoiceArea::show_pane() {
  if (!pane_) {
    pane_ = new VoicePane(host_);
    pane_->hide();
    panes_.addWidget(pane_);
    connect(pane_, &VoicePane::close_wanted, this, [this] {
      pane_->hide();
      show_hint();
    });
    connect(pane_->zimu_input_edit, &QTextEdit::textChanged, this,
            [this] { pane_->show_place(session.commit.place_of_text()); });
    connect(pane_, &VoicePane::lower_part_moved, this, &VoiceArea::place_bar);
    connect(pane_, &VoicePane::mode_switch_wanted, &session.letter_mode,
            &LetterMode::switch_letter_and_word);
    connect(pane_, &VoicePane::finish_wanted, this, [this] {
      session.chuli_tihuan_command();
      if (!session.vosk_ready() && pane_->is_empty()) pane_->hide();
    });
  }
  if (pane_->isHidden())
    keep_width_for_code(window_, panes_.widget(1)->width(), pane_->minimumWidth());
  pane_->show();
}

// Below the pane's text, where it covers neither code nor what stands beside the pane.
void VoiceArea::place_bar() {
  constexpr int from_edge = 10;
  constexpr int gap = 24;
  constexpr int without_pane = 100;
  if (!shows_pane()) return widgets.set_bar_corner(from_edge, without_pane);
  const QLabel& last = *pane_->cursor_position_label;
  const QPoint corner = last.mapTo(&window_, last.rect().bottomRight());
  widgets.set_bar_corner(window_.width() - 1 - corner.x(), corner.y() + gap);
}

void VoiceArea::show_hint() {
  const Hearing now = session.hearing();
  emit situation_changed();
  if (session.vosk_ready()) {
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
      connect(menu, &QMenu::aboutToHide, this, &VoiceArea::show_hint, later);
    if (std::exchange(is_covered_, now.is_covered()) != now.is_covered()) show_numbers();
  }
  place_bar();
  if (!shows_pane()) return;
  pane_->cursor_position_label->update_cursor_position_label();
  pane_->show_place(session.commit.place_of_text());
  if (!session.vosk_ready()) return pane_->show_hint(hint_without_voice());
  const DictationTarget::Type type = host_.dictation_target.text_edit_2_type();
  pane_->show_hint(
      hint_for({.hearing = now,
                .hint = session.stages.hint(),
                .in_duoxuan = session.in_duoxuan(),
                .in_field = type == DictationTarget::Voice,
                .in_search = type == DictationTarget::Command,
                .menu_has_numbers = now.is_context_menu || spoken_window_.menu_has_numbers(),
                .heard = session.last_heard().in(host_.state.language)}));
}
