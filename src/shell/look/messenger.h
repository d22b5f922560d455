#pragma once

#include <QPoint>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>

#include "canvas/user_settings.h"

class QMessageBox;
class TextOverlay;
class ToastLabel;

// Speaks to the user for the whole program: questions, notes, short toasts and one large text over
// everything. No call waits for an answer, because boxes also come up within a key press.
class Messenger : public QObject {
  Q_OBJECT
 public:
  Messenger(QWidget& window, const UserSettings& settings);
  ~Messenger() override;

  struct Question {
    UiText text;
    UiText accept_word = ui_text("ok", "确定");
    UiText cancel_word = ui_text("cancel", "取消");
    UiText title = ui_text("Tips", "提示");
    bool no_icon = false;              // a light box
    std::optional<QPoint> place = {};  // on the screen, near which it stands
    bool cancel_is_default = false;
    std::optional<QString> text_for_edit = {};  // the user can also type, beginning with this
  };
  // True for the accept button, false for the cancel button, none when the box ended otherwise. The
  // text is what was typed.
  using Answer = std::function<void(std::optional<bool> accepted, const QString& text)>;
  void message_box(const Question& question, const Answer& answer);

  // With any number of buttons; the answer is the index of the pressed one.
  void message_box_multi(const UiText& text, const QList<UiText>& buttons,
                         const std::function<void(std::optional<int>)>& answer);

  // A note with nothing to decide.
  void show_tips(const UiText& tips);

  // A toast at the top of a widget. Each step of `index` puts it 100 pixels lower.
  void show_message(QWidget* over, const UiText& message, int duration = 2000, int index = 0);
  void show_message(const UiText& message, int duration = 2000, int index = 0);
  // One that tells what goes on, if that takes a while, for as long as somebody keeps the note.
  using ProgressNote = std::shared_ptr<QObject>;
  [[nodiscard]] ProgressNote show_progress(const UiText& message);

  // The large text; empty for none. A program may change it more often than anybody can read.
  void set_top_text(const QString& text);
  // Where it stands on the screen, also while there is none.
  QPoint top_text_place();
  void move_top_text(const QPoint& place);

 private:
  ToastLabel* show_toast(QWidget* over, const UiText& message, int duration, int index);
  QMessageBox* make_box(const UiText& text, const UiText& title, bool no_icon);
  TextOverlay& score_dialog();

  QWidget& window_;
  const UserSettings& settings_;
  QString top_text_;
  QTimer show_top_text_timer_;
  std::unique_ptr<TextOverlay> score_dialog_;
};
