#include "canvas/completion/line_suggestion.h"

#include <QKeyEvent>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_completion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_block.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

using std::chrono_literals::operator""ms;

namespace {

// No Python source can have them.
bool is_control(QChar character) {
  return character < u' ' && character != u'\n' && character != u'\t' && character != u'\f';
}

void add_lines(QString& text, std::span<const LinePtr> lines) {
  for (const LinePtr& line : lines) {
    text += line->source();
    text += u'\n';
  }
}

}  // namespace

LineSuggestion::LineSuggestion(CanvasScene& scene) : scene_(scene) {
  pause_.setSingleShot(true);
  pause_.setInterval(150ms);
  pause_.callOnTimeout([this] {
    CanvasCodeLineItem* item = scene_.item_in_edit();
    if (item && !is_shown()) send_message_to_super_from_item(*item);
  });
}

void LineSuggestion::ask_soon() {
  const bool is_wanted = scene_.main_window().suggestion_source().wants_completion_requests();
  if (is_wanted && scene_.kind() == CanvasKind::Code) pause_.start();
}

// None where nobody can use a suggestion, or in data of megabytes.
std::optional<LineSuggestion::Place> LineSuggestion::place_of(
    const CanvasCodeLineItem& item) const {
  const LinePtr line = scene_.upitem(item);
  if (!is_on_canvas(line) || line->text_find().size() >= LongText::least_size ||
      scene_.inhighlight() || item.textCursor().hasSelection() || !item.composed_text().isEmpty())
    return {};
  const auto [text, start] = item.get_pos_of_self(line);
  const int index = start + item.textCursor().position();
  return Place{line, white_space_for_text(scene_.document(), *line), text.first(index),
               text.sliced(index)};
}

void LineSuggestion::send_message_to_super_from_item(CanvasCodeLineItem& item) {
  SuggestionSource& source = scene_.main_window().suggestion_source();
  if (!source.wants_completion_requests()) return;
  const std::optional<Place> place = place_of(item);
  if (!place) return;
  const LinePtr line = line_in_file(place->line.lock());
  const std::span<const LinePtr> lines = scene_.document().item_line_list_as_codelineno();
  const bool is_in_file = line->place() >= 0;  // an empty house has a line that is not
  const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
  const int above = is_in_file ? line->place() : scene_.document().lines_above(column, 0);

  QString text;
  add_lines(text, lines.first(above));
  text += place->white_space + place->before;
  const qsizetype cursor = text.size();
  const qsizetype offset = text.toUtf8().size();
  text += place->behind + u'\n';
  add_lines(text, lines.subspan(above + is_in_file));
  // Blanks at the end say nothing, but the cursor may stand behind them.
  while (text.size() > cursor && text.back().isSpace()) text.chop(1);

  pause_.stop();
  source.send_message_to_super({&scene_, offset, scene_.pyfile_path, text});
  clear_super_completion();
  place_ = place;
}

void LineSuggestion::show_completion_of_supermaven(const QString& answer) {
  if (!place_) return;
  answer_ = with_line_feeds(QString::fromUtf8(answer.toUtf8()));  // no half of a character
  answer_.removeIf(is_control);
  // The line has its white space already.
  const QString& white_space = place_->white_space;
  const qsizetype repeated = std::min(answer_.size(), white_space.size());
  if (place_->before.isEmpty() && white_space.startsWith(answer_.first(repeated)))
    answer_.remove(0, repeated);
  show_supermaven_ = true;
  follow_cursor();
  if (is_shown()) scene_.completion().hide_words();
  scene_.update_changes();
}

void LineSuggestion::hide() {
  const bool was_shown = is_shown();
  show_supermaven_ = false;
  if (was_shown) scene_.update_changes();
}

void LineSuggestion::clear_super_completion() {
  const bool was_shown = is_shown();
  drop();
  if (was_shown) scene_.update_changes();
}

void LineSuggestion::drop() {
  place_.reset();
  typed_.clear();
  answer_.clear();
  super_completion_.clear();
}

// None when anything but typing has happened there.
std::optional<QString> LineSuggestion::typed_text() const {
  const CanvasCodeLineItem* item = scene_.item_in_edit();
  const LinePtr line = place_->line.lock();
  if (!item || !line || scene_.upitem(*item) != line) return {};
  const std::optional<Place> now = place_of(*item);
  const bool is_same = now && now->white_space == place_->white_space &&
                       now->behind == place_->behind && now->before.startsWith(place_->before);
  if (!is_same) return {};
  const QString typed = now->before.sliced(place_->before.size());
  return typed.startsWith(typed_) ? std::optional(typed) : std::nullopt;
}

bool LineSuggestion::follow_cursor() {
  if (!place_) return false;
  const QString old = super_completion_;
  const std::optional<QString> typed = typed_text();
  if (typed && answer_.startsWith(*typed)) {
    typed_ = *typed;
    super_completion_ = answer_.sliced(typed_.size());
    // What nobody sees may neither take a key nor lead the text cursor out of its block.
    if (is_blank(place_->behind) || is_blank(super_completion_))
      super_completion_ = strip_right(super_completion_);
  } else if (typed && typed->startsWith(answer_)) {  // more of it may come
    typed_ = *typed;
    super_completion_.clear();
  } else {
    drop();
  }
  return super_completion_ != old;
}

bool LineSuggestion::key(QKeyEvent* event) {
  const bool is_enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
  void (LineSuggestion::*operation)() = nullptr;
  if (is_enter && modifiers == Qt::ControlModifier && !scene_.in_compare_content() &&
      scene_.kind() == CanvasKind::Code)
    operation = &LineSuggestion::insert_all_lines_completion;
  else if (!is_shown())
    return false;
  else if (event->key() == Qt::Key_Tab && !modifiers)
    operation = &LineSuggestion::insert_first_line_completion;
  else if (event->key() == Qt::Key_Escape && !modifiers)
    operation = &LineSuggestion::clear_super_completion;
  if (!operation) return false;
  event->accept();
  if (event->type() == QEvent::KeyPress) (this->*operation)();
  return true;
}

// A blank one with the line below it.
void LineSuggestion::insert_first_line_completion() {
  const QStringList lines = super_completion_.split('\n');
  insert(
      lines.first(std::min<qsizetype>(lines.size(), is_blank(lines.first()) ? 2 : 1)).join('\n'));
}

void LineSuggestion::insert_all_lines_completion() {
  if (is_shown()) return insert(super_completion_);
  scene_.main_window().show_message(scene_.canvas_widget(),
                                    ui_text("No completion to show.", "没有可用的代码补全。"));
}

void LineSuggestion::insert(QString text) {
  if (text.isEmpty()) return;
  drop();
  scene_.insert_suggestion(text);
  if (CanvasCodeLineItem* item = scene_.item_in_edit()) send_message_to_super_from_item(*item);
}
