#include "shell/search/canvas_search_window.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QStackedWidget>
#include <QStyle>
#include <QToolButton>
#include <QVBoxLayout>

#include "shell/search/search_canvas_view.h"
#include "shell/search/search_result_list.h"
#include "shell/search/word_lists_panel.h"

CanvasSearchWindow::CanvasSearchWindow(QWidget& main_window, Language language)
    : QWidget(&main_window, Qt::Dialog | Qt::WindowMaximizeButtonHint | Qt::WindowCloseButtonHint),
      search_line(new DictationLineEdit),
      result_count(new QLabel),
      word_lists_button(new QPushButton(ui_text("Word lists", "词表").in(language))),
      note(new QLabel),
      result_list_widget(new SearchResultList),
      search_canvas_view(new SearchCanvasView),
      word_lists(new WordListsPanel(language)) {
  make_search_line(language);
  auto* search_button = new QPushButton(ui_text("Search", "搜索").in(language));
  connect(search_button, &QPushButton::clicked, search_line, qOverload<>(&QWidget::setFocus));
  connect(search_button, &QPushButton::clicked, this, &CanvasSearchWindow::on_return_pressed);
  connect(word_lists, &WordListsPanel::word_picked, this, &CanvasSearchWindow::handle_item_clicked);
  word_lists_button->setCheckable(true);
  connect(result_list_widget, &QListWidget::itemClicked, this,
          [this] { word_lists_button->setChecked(false); });
  set_layout(search_button);
}

void CanvasSearchWindow::make_search_line(Language language) {
  search_line->setPlaceholderText(
      ui_text("input text to search, fuzzy search with space intervals, such as : word1 word2",
              "输入要搜索的文字，多个词用空格隔开，例如：word1 word2")
          .in(language));
  search_line->setMinimumHeight(30);
  auto* delete_button = new QToolButton;
  delete_button->setText(ui_text("delete", "清除").in(language));
  delete_button->setIcon(QIcon(":/icons/close.svg"));
  delete_button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
  delete_button->setFocusPolicy(Qt::NoFocus);
  delete_button->setCursor(Qt::PointingHandCursor);
  auto* inside = new QHBoxLayout(search_line);
  inside->setContentsMargins(0, 0, 2, 0);
  inside->addWidget(delete_button, 0, Qt::AlignRight);
  search_line->setTextMargins(0, 0, delete_button->sizeHint().width(), 0);
  connect(delete_button, &QToolButton::clicked, search_line, &QLineEdit::clear);

  search_line->setCompleter(new QCompleter(&completer_model_, search_line));
  search_line_timer_.setInterval(700);
  search_line_timer_.setSingleShot(true);
  search_line_timer_.callOnTimeout([this] {
    const QAbstractItemView* history = search_line->completer()->popup();
    if (history->isVisible() && (history->currentIndex().isValid() || history->underMouse()))
      search_line_timer_.start();  // an earlier search is about to be picked
    else
      on_return_pressed();
  });
  connect(search_line, &QLineEdit::returnPressed, this, [this] {
    QListWidgetItem* row = result_list_widget->currentItem();
    if (row && search_line->text().isEmpty())
      emit result_list_widget->itemDoubleClicked(row);
    else
      on_return_pressed();
  });
  connect(search_line, &QLineEdit::textChanged, this, &CanvasSearchWindow::onTextChanged);
  connect(search_line, &QLineEdit::textEdited, this, [this] {  // not while an entry is picked
    search_line->completer()->setCompletionMode(QCompleter::PopupCompletion);
  });
}

void CanvasSearchWindow::set_layout(QPushButton* search_button) {
  auto* buttons = new QHBoxLayout;
  buttons->setSpacing(6);
  buttons->addWidget(search_button);
  buttons->addWidget(word_lists_button);
  buttons->addStretch();
  buttons->addWidget(result_count);

  auto* lower_part = new QStackedWidget;
  lower_part->addWidget(search_canvas_view);
  lower_part->addWidget(word_lists);
  connect(word_lists_button, &QPushButton::toggled, lower_part, &QStackedWidget::setCurrentIndex);

  note->setTextFormat(Qt::PlainText);
  note->setWordWrap(true);
  note->hide();
  result_list_widget->setFixedHeight(300);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins(10, 10, 10, 10);
  column->setSpacing(8);
  column->addWidget(search_line);
  column->addLayout(buttons);
  column->addWidget(note);
  column->addWidget(result_list_widget);
  column->addWidget(lower_part, 1);
  resize(800, 840);
}

void CanvasSearchWindow::shiyong() {
  word_lists_button->setChecked(false);
  if (!isVisible()) {
    const int frame = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    const QRect room =
        parentWidget()->screen()->availableGeometry().adjusted(frame, frame, -frame, -frame);
    QRect place({}, size().boundedTo(room.size()));
    place.moveCenter(room.center());
    setGeometry(place);
    show();
  }
  setWindowState(windowState() & ~Qt::WindowMinimized);
  raise();
  activateWindow();
  search_line->setFocus();
  search_line->selectAll();
}

// What the widget with the focus has left over.
void CanvasSearchWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape)
    close();
  else if (event->key() == Qt::Key_Down && search_line->hasFocus())
    go_into_results();
  else
    QWidget::keyPressEvent(event);
}

void CanvasSearchWindow::go_into_results() {
  if (is_new_text_) on_return_pressed();
  QListWidgetItem* row = result_list_widget->currentItem();
  if (!row) row = result_list_widget->get_result_item_by_index(1);
  if (!row) return;
  result_list_widget->setFocus();
  result_list_widget->setCurrentItem(row);
  emit result_list_widget->itemClicked(row);
}

void CanvasSearchWindow::hideEvent(QHideEvent* event) {
  search_line_timer_.stop();
  QWidget::hideEvent(event);
}

void CanvasSearchWindow::onTextChanged(const QString& text) {
  is_new_text_ = !text.isEmpty();
  if (text.size() > 2)
    search_line_timer_.start();
  else
    search_line_timer_.stop();
}

void CanvasSearchWindow::on_return_pressed() {
  search_line_timer_.stop();
  const QString text = search_line->text();
  QCompleter& history = *search_line->completer();
  history.popup()->hide();  // it would lie on the results and take the first click
  if (std::exchange(is_new_text_, false)) add_to_history(text);
  emit search_wanted();
  if (!text.trimmed().isEmpty()) return;
  history.setCompletionMode(QCompleter::UnfilteredPopupCompletion);
  if (completer_model_.rowCount() > 0) history.complete();
}

void CanvasSearchWindow::add_to_history(const QString& text) {
  constexpr int most_remembered = 100;
  QStringList history = completer_model_.stringList() << text;
  if (history.size() > most_remembered) history.removeFirst();
  completer_model_.setStringList(history);
}

void CanvasSearchWindow::handle_item_clicked(const QString& word) {
  const QString text = search_line->text();
  search_line->setText(text.isEmpty() ? word : text + ' ' + word);
}
