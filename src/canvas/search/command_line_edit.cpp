#include "canvas/search/command_line_edit.h"

#include <QAction>
#include <QKeyEvent>
#include <QValidator>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/items/code_line_item.h"

namespace {

// The toolkit keeps the line ends of a pasted text, and no line of a file could match it. Of a
// whole line its text is meant.
class OneLine : public QValidator {
 public:
  using QValidator::QValidator;

  State validate(QString& text, int& cursor) const override {
    if (const QString end = text.right(1); with_line_ends_as_blanks(end) != end) {
      text = strip(text);
      cursor = std::min(cursor, int(text.size()));
    }
    cursor = with_line_ends_as_blanks(text.first(cursor)).size();
    text = with_line_ends_as_blanks(text);
    return Acceptable;
  }
};

// With Control and the like a key is a shortcut.
bool is_typed(const QKeyEvent& event) {
  return !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

// Keys that go elsewhere. What others type brings its own words.
bool ends_offer(const QKeyEvent& event) {
  return event.key() >= Qt::Key_Escape && event.key() <= Qt::Key_PageDown &&
         event.key() != Qt::Key_Backspace;
}

bool can_be_drawn(const QKeyEvent& event) {
  return is_typed(event) && event.text().size() == 1 &&
         QLatin1String("afkpu").contains(event.text()[0], Qt::CaseInsensitive);
}

}  // namespace

CommandLineEdit::CommandLineEdit(CanvasScene& scene) : scene_(&scene) {
  setValidator(new OneLine(this));
  QAction* history = addAction(QIcon(":/icons/chevron-down.svg"), TrailingPosition);
  history->setToolTip(
      ui_text("Earlier searches", "查看历史记录").in(scene.main_window().state.language));
  connect(history, &QAction::triggered, this, &CommandLineEdit::history_wanted);

  pause_.setInterval(WordHelpers::typing_pause);
  pause_.setSingleShot(true);
  connect(this, &QLineEdit::textEdited, &pause_, qOverload<>(&QTimer::start));
  pause_.callOnTimeout([this] {
    if (scene_ && isVisible())
      scene_->main_window().word_helpers().show_buquan_for_text_edit_2(*this);
  });
}

void CommandLineEdit::hide_words() {
  pause_.stop();
  if (scene_) scene_->main_window().word_helpers().hide_words();
}

void CommandLineEdit::edit_by_voice(const std::function<void()>& edit) {
  write_waiting_letter();  // its key may still be held down, but it was typed before
  DictationLineEdit::edit_by_voice(edit);
}

void CommandLineEdit::mousePressEvent(QMouseEvent* event) {
  write_waiting_letter();
  hide_words();
  QLineEdit::mousePressEvent(event);
  scene_->main_window().dictate_into(*this, DictationTarget::Command);
}

void CommandLineEdit::focusInEvent(QFocusEvent* event) {
  QLineEdit::focusInEvent(event);
  if (scene_) scene_->main_window().dictate_into(*this, DictationTarget::Command);
}

void CommandLineEdit::focusOutEvent(QFocusEvent* event) {
  write_waiting_letter();
  hide_words();
  QLineEdit::focusOutEvent(event);
}

void CommandLineEdit::hideEvent(QHideEvent* event) {
  hide_words();
  QLineEdit::hideEvent(event);
}

void CommandLineEdit::keyPressEvent(QKeyEvent* event) {
  const bool waits = can_be_drawn(*event);
  if (waits && event->isAutoRepeat()) return;
  write_waiting_letter();  // who types fast presses the next key before letting go of the last
  if (waits) {
    store_event_ = event->text()[0];
    pressed_at_ = event->timestamp();
    // The canvas goes on with this trail. What it knows of the pointer may be old.
    scene_->pointer().keypress_pos = {
        scene_->first_canvas_view()->viewport()->mapFromGlobal(QCursor::pos())};
    return;
  }
  if (ends_offer(*event)) hide_words();
  if (event->key() == Qt::Key_Down) return emit history_wanted();
  if (event->matches(QKeySequence::Undo) || event->matches(QKeySequence::Redo))
    return go_back_or_forth(event);
  if (!is_typed(*event) || !scene_->main_window().state.use_small_keyboard_flag)
    return QLineEdit::keyPressEvent(event);
  switch (event->key()) {
    case Qt::Key_7:
      return type(Qt::Key_Backspace, " ");
    case Qt::Key_8:
      return paste();
    case Qt::Key_9:
      return type(Qt::Key_Equal, "=");
    case Qt::Key_Plus:
      return type(Qt::Key_Space, " ");
    case Qt::Key_Enter:
      return type(Qt::Key_Underscore, "_");
    default:
      QLineEdit::keyPressEvent(event);
  }
}

// The user goes on where he was. The toolkit selects what comes back, and the next word would take
// its place.
void CommandLineEdit::go_back_or_forth(QKeyEvent* event) {
  const int behind = int(text().size()) - cursorPosition();
  QLineEdit::keyPressEvent(event);
  setCursorPosition(std::max(cursorPosition(), int(text().size()) - behind));
}

void CommandLineEdit::keyReleaseEvent(QKeyEvent* event) {
  QLineEdit::keyReleaseEvent(event);
  constexpr int shortest_hold = 200;  // who only types may move the pointer as well
  if (!event->isAutoRepeat())
    write_waiting_letter(event->timestamp() >= pressed_at_ + shortest_hold);
}

// As if the keyboard had this key: a list of completions follows.
void CommandLineEdit::type(int key, const QString& text) {
  QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, text);
  QLineEdit::keyPressEvent(&event);
}

void CommandLineEdit::write_waiting_letter(bool is_drawn) {
  if (store_event_.isNull()) return;
  const int direction = is_drawn ? scene_->pointer().calculate_directions() : 0;
  if (scene_) scene_->pointer().keypress_pos.clear();  // else the canvas is being closed
  const QChar letter(std::exchange(store_event_, {}).unicode() + direction);
  type(letter.toUpper().unicode(), letter);
}
