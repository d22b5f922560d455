#include "voice/offers/candidate_word_bar.h"

#include <QAction>
#include <QEvent>
#include <QGuiApplication>

#include "base/list_tools.h"
#include "base/python_text.h"
#include "base/source_text.h"
#include "base/word_text.h"
#include "canvas/canvas_host.h"
#include "voice/fields/cursor_edits.h"
#include "voice/offers/similar_words.h"
#include "voice/words/letter_words.h"
#include "voice/words/word_counts.h"
#include "voice/words/word_lists.h"
#include "voice/words/word_prediction.h"

namespace {

bool is_separator(const QString& text) {
  return std::ranges::none_of(text, [](QChar character) { return character.isLetterOrNumber(); });
}

// What a click on a spoken word makes of it.
QString next_form(const QString& text) {
  static const QHash<QString, QString> brackets = {
      {"(", ")"},  {")", "()"}, {"()", "():"}, {"():", "("}, {"[", "]"},
      {"]", "[]"}, {"[]", "["}, {"{", "}"},    {"}", "{}"},  {"{}", "{"}};
  if (is_python_keyword(text) && is_lower(text)) return text;
  return brackets.value(text, cycle_word_case(text).value_or(text));
}

}  // namespace

CandidateWordBar::CandidateWordBar(CanvasHost& host, const ProjectWords& words,
                                   WordLists& vocabularies)
    : QWidget(host.window()),
      host_(host),
      words_(words),
      vocabularies_(vocabularies),
      switch_to_del_letter_words_(
          new QAction(ui_text("Never offer clicked words again", "不再提供点击过的单词")
                          .in(host.state.language),
                      this)) {
  hide();
  setFocusPolicy(Qt::NoFocus);
  setAttribute(Qt::WA_StyledBackground);
  switch_to_del_letter_words_->setCheckable(true);
  addAction(switch_to_del_letter_words_);
  connect(switch_to_del_letter_words_, &QAction::toggled, this, [this](bool deletes) {
    host_.show_message(parentWidget(),
                       deletes
                           ? ui_text("Warning ! Now when you read letter and press word "
                                     "buttons, the button you pressed will be deleted and "
                                     "never back again!",
                                     "警告！现在朗读字母后点击的单词按钮将被删除，不再出现！")
                           : ui_text("Word buttons return to normal yet.", "单词按钮已恢复正常。"),
                       deletes ? 5000 : 2000);
    show_columns();
  });
  show_timer_.setSingleShot(true);  // without an interval: when everything is painted
  connect(&show_timer_, &QTimer::timeout, this, &CandidateWordBar::follow_words);
  connect(qApp, &QGuiApplication::applicationStateChanged, this, &CandidateWordBar::place);
  parentWidget()->installEventFilter(this);
}

CandidateWordBar::SpokenWord CandidateWordBar::jieshou_text(VoiceEditTarget& target,
                                                            const QString& text) {
  if (text.isEmpty()) return {};
  letter_words_ = {};
  const auto [line, cursor] = target.get_line_text_and_cursor_pos();
  const QString before = line.first(cursor);
  if (target_ != &target) remove_all_buttons();
  target_ = &target;
  follow_line(before);

  const SpokenPart part = meant_part(text);
  QString corrected = before;  // what it is about to become
  if (!line_.parts().isEmpty() && !line_.parts().last().correction.isEmpty())
    corrected = before.chopped(line_.parts().last().text.size()) + line_.parts().last().correction;
  const QStringList separators =
      separators_before_word(words_, corrected, part.text, target.is_in_code());
  if (!separators.isEmpty()) line_.add({separators.first(), separators.sliced(1)});
  line_.add(part);
  pre_word_.setRemainingTime(1500);
  show_timer_.start(0);
  const QString written = line_.text().sliced(before.size());
  return {written.chopped(part.text.size()), part.text};
}

// The heard text, or what was meant by it.
SpokenPart CandidateWordBar::meant_part(const QString& text) {
  QStringList similar = vocabularies_.similar_dict.value(text);
  std::ranges::stable_sort(similar, std::ranges::greater(),
                           [this](const QString& word) { return words_.counts().value(word); });
  now_homophones_ = similar;
  if (is_separator(text)) return {text, create_similar_list(text).sliced(1), text};
  QStringList heard = host_.shared_completion.voice_similar_words;
  std::ranges::stable_sort(heard, {}, &QString::size);
  SpokenPart part{text, merge_missing_items(similar, heard.mid(0, 5)), text};
  part.others.removeAll(text);

  const QList<SpokenPart>& parts = line_.parts();
  if (!has_only_letters(text) || pre_word_.hasExpired() || parts.isEmpty() ||
      parts.last().end() != line_.text().size())
    return part;
  const SpokenPart& last = parts.last();
  const QString better = get_next_right_word(words_, last.text, text, part.all_texts());
  if (!better.isEmpty()) {
    part.others.replace(part.others.indexOf(better), text);
    part.text = better;
  } else if (const QString right = get_pre_right_word(words_, last.all_texts(), text);
             right != last.text) {
    line_.correct(parts.size() - 1, right);
  }
  return part;
}

void CandidateWordBar::jieshou_text_from_letters(const QString& letters) {
  remove_all_buttons();
  clear_compile();
  target_ = host_.dictation_target.for_words();
  if (target_) line_.follow(target_->get_line_text_and_cursor_pos().first);
  const QStringList suggestions = get_suggestions(
      letters, words_.counts(), vocabularies_.all_words_to_complete, vocabularies_.deleted_words);
  letter_words_ = group_letter_words(letters, suggestions, words_.counts());
  show_timer_.start(0);
}

void CandidateWordBar::remove_all_buttons() {
  line_ = {};
  shown_lines_.clear();
  letter_words_ = {};
  show_timer_.stop();
  full_height_ = 0;
  hide();
}

void CandidateWordBar::clear_compile() {
  pre_word_ = {};
  now_homophones_.clear();
}

void CandidateWordBar::set_corner(int from_right, int y) {
  from_right_ = from_right;
  top_ = y;
  place();
}

VoiceEditTarget* CandidateWordBar::line_in_use() const {
  VoiceEditTarget* target = host_.dictation_target.for_words();
  return target_ == target ? target : nullptr;
}

void CandidateWordBar::follow_line(const QString& text) {
  const auto known = std::ranges::find(shown_lines_, text, &SpokenLine::text);
  if (known != shown_lines_.end() && text != line_.text())
    line_ = *known;  // back by an undo
  else
    line_.follow(text);
}

// Does nothing when the word is not in the text any more.
void CandidateWordBar::edit_line(qsizetype number,
                                 const std::function<void(SpokenLine&, qsizetype)>& edit) {
  VoiceEditTarget* target = line_in_use();
  if (!target) return;
  const QString text = target->get_line_text_and_cursor_pos().first;
  SpokenLine line = line_;
  const qsizetype now = line.follow(text, number);
  if (now < 0) return;
  edit(line, now);
  if (line.text() == text) return;
  target->edit_by_voice([&] { change_line(*target, line.text()); });
  line_ = line;
}

void CandidateWordBar::act(qsizetype column, Act act, const QString& word) {
  const QList<SpokenPart>& parts = line_.parts();
  if (shown_parts_.isEmpty()) {
    if (!parts.isEmpty()) return;  // a word came in behind the letters
    if (switch_to_del_letter_words_->isChecked()) return never_offer(word);
    remove_all_buttons();
    return emit letters_picked(word);
  }
  const SpokenPart part = shown_parts_[column];
  const auto here = std::ranges::find_if(parts, [&part](const SpokenPart& other) {
    return other.start == part.start && other.text == part.text;
  });
  if (here == parts.end()) return;  // it went with what came in since
  if (act == Act::Add) {
    add_similar_word_for_word(host_, vocabularies_, part.heard, part.text);
  } else {
    edit_line(here - parts.begin(), [&](SpokenLine& line, qsizetype now) {
      if (act == Act::DeleteWord) line.remove(now);
      if (act == Act::Pick) line.pick(now, word);
      if (act == Act::ChangeHead && !part.is_guess()) line.change(now, next_form(word));
    });
    pre_word_ = {};  // the user has decided
  }
  show_columns();
}

void CandidateWordBar::never_offer(const QString& word) {
  vocabularies_.deleted_words += word;
  for (QStringList& words : letter_words_.grouped) words.removeAll(word);
  add_to_vocabulary(host_, "deleted_english", {word});
  show_columns();
}

void CandidateWordBar::follow_text() {
  if (!shown_lines_.isEmpty()) show_timer_.start(0);
}

void CandidateWordBar::follow_words() {
  // Nothing moves away under a click.
  if (underMouse() && QGuiApplication::mouseButtons()) return show_timer_.start(50);
  if (const VoiceEditTarget* target = line_in_use()) {
    const QString text = target->get_line_text_and_cursor_pos().first;
    if (text != line_.text()) letter_words_ = {};
    follow_line(text);
  }
  for (qsizetype i = 0; i < line_.parts().size(); ++i) {
    const QString correction = line_.parts()[i].correction;
    if (correction.isEmpty()) continue;
    line_.correct(i, {});
    edit_line(i, [&](SpokenLine& line, qsizetype now) { line.pick(now, correction); });
  }
  show_columns();
}

void CandidateWordBar::show_columns() {
  constexpr int margin = 5;
  constexpr int spacing = 2;
  constexpr qsizetype most_lines = 20;
  shown_lines_.removeIf([this](const SpokenLine& line) { return line.text() == line_.text(); });
  shown_lines_ += line_;
  if (shown_lines_.size() > most_lines) shown_lines_.removeFirst();
  shown_parts_ = line_.parts();
  const bool has_letters = shown_parts_.isEmpty();
  const QList<Cells> columns = has_letters ? letter_cells() : word_cells();
  setContextMenuPolicy(has_letters ? Qt::ActionsContextMenu : Qt::PreventContextMenu);
  while (columns_.size() < columns.size()) {
    auto* column = new LetterWordButtons(this);
    connect(column, &LetterWordButtons::clicked, this,
            [this, number = columns_.size()](Act what, const QString& word) {
              act(number, what, word);
            });
    columns_ += column;
  }
  int right = margin;
  int height = 0;
  for (qsizetype i = 0; i < columns_.size(); ++i) {
    columns_[i]->setVisible(i < columns.size());
    if (i >= columns.size()) continue;
    columns_[i]->show_cells(columns[i]);
    columns_[i]->move(right, margin);
    right += columns_[i]->width() + spacing;
    height = std::max(height, columns_[i]->height());
  }
  full_height_ = height ? height + 2 * margin : 0;
  resize(right - spacing + margin, full_height_);
  place();
}

QList<CandidateWordBar::Cells> CandidateWordBar::word_cells() const {
  qsizetype most = 0;
  for (const SpokenPart& part : line_.parts()) most = std::max(most, part.others.size());
  const int letter_row = 2 + int(most);
  const Language language = host_.state.language;
  QList<Cells> columns;
  for (const SpokenPart& part : line_.parts()) {
    Cells cells = {{0, Act::ChangeHead, part.text, "head"},
                   {1, Act::DeleteWord, {}, "delete", ui_text("Delete", "删除").in(language)}};
    for (int row = 2; const QString& other : part.others) cells += {row++, Act::Pick, other};
    if (part.text.size() > 1 && has_only_letters(part.text))
      cells += {letter_row, Act::Pick, part.text.first(1), "other"};
    const bool is_known =
        part.heard == part.text || vocabularies_.similar_dict.value(part.heard).contains(part.text);
    if (has_only_letters(part.heard) && has_only_letters(part.text) && !is_known)
      cells += {letter_row + 1, Act::Add, ui_text("Add", "添加").in(language), "other",
                ui_text("Offer “%1” when “%2” is heard", "听到“%2”时提供“%1”")
                    .arg(part.text, part.heard)
                    .in(language)};
    columns += cells;
  }
  return columns;
}

QList<CandidateWordBar::Cells> CandidateWordBar::letter_cells() const {
  QList<Cells> columns;
  for (const QStringList& words : letter_words_.grouped) {
    Cells cells;
    for (const QString& word : words) {
      const char* part = switch_to_del_letter_words_->isChecked()            ? "unwanted"
                         : cells.isEmpty()                                   ? "head"
                         : letter_words_.high_frequency_words.contains(word) ? "frequent"
                         : letter_words_.not_used_words.contains(word)       ? "other"
                                                                             : "";
      cells += {int(cells.size()), Act::Pick, word, part};
    }
    if (!cells.isEmpty()) columns += cells;
  }
  return columns;
}

// Rows for which there is no room beside the line in edit are cut.
void CandidateWordBar::place() {
  constexpr int from_lower_edge = 10;
  constexpr int from_line = 3;
  const int window_height = parentWidget()->height();
  const int top = std::clamp(window_height - from_lower_edge - full_height_, 0, top_);
  const int left = std::max(0, parentWidget()->width() - from_right_ - width());
  QRect place(left, top, width(), full_height_);
  if (const QRect line = line_in_edit(); line.intersects(place)) {
    const int above = line.top() - from_line;
    const int below = window_height - line.bottom() - from_line;
    const bool goes_below = below >= full_height_ || below >= above;
    const int room = goes_below ? below : above;
    if (full_height_ > room)
      place.setHeight(full_height_ - (full_height_ - room + LetterWordButtons::row_height - 1) /
                                         LetterWordButtons::row_height *
                                         LetterWordButtons::row_height);
    place.moveTop(goes_below ? line.bottom() + from_line : above - place.height());
  }
  setGeometry(place);
  if (isHidden()) raise();  // what is shown later lies above
  setVisible(full_height_ > 0 && line_in_use() &&
             qGuiApp->applicationState() == Qt::ApplicationActive);
}

// In the main window, with room for some more words.
QRect CandidateWordBar::line_in_edit() const {
  const VoiceEditTarget* target = host_.dictation_target.for_words();
  if (!target) return {};
  const auto [text, cursor_place] = target->get_line_text_and_cursor_pos();
  const QRect cursor = target->cursor_rect_on_screen();
  const QWidget* shown_in = target->shown_in();
  const QRect room(shown_in->mapToGlobal(QPoint()), shown_in->size());
  const int letters = int(text.size()) - cursor_place + 20;
  const QRect line(QPoint(room.left(), cursor.top()),
                   QPoint(cursor.right() + letters * cursor.height() * 2 / 3, cursor.bottom()));
  return (line & room).translated(-parentWidget()->mapToGlobal(QPoint()));
}

bool CandidateWordBar::eventFilter(QObject* window, QEvent* event) {
  if (event->type() == QEvent::Resize && !isHidden()) place();
  return QWidget::eventFilter(window, event);
}
