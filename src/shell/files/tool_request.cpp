#include "shell/files/tool_request.h"

#include <QHBoxLayout>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QStyledItemDelegate>

#include "base/python_text.h"
#include "canvas/drawing/canvas_colors.h"

namespace {

const QString ordinary_question = "一个普通问题，";
const QString scraper_question = "@一个爬虫，";

// Who only comes back to the window, or from a menu, may want what the beginnings would cover.
bool goes_there(const QEvent& event) {
  if (event.type() != QEvent::FocusIn) return event.type() == QEvent::MouseButtonPress;
  const Qt::FocusReason reason = static_cast<const QFocusEvent&>(event).reason();
  return reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason &&
         reason != Qt::MenuBarFocusReason;
}

// The first line stands out. The others explain it.
class ExplainedItems : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    const QSize text = option.fontMetrics.size(0, index.data().toString());
    return text + 2 * QSize(padding.x(), padding.y());
  }

  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& index) const override {
    const bool is_chosen = option.state & QStyle::State_Selected;
    painter->save();
    if (is_chosen || option.state & QStyle::State_MouseOver) {
      painter->setRenderHint(QPainter::Antialiasing);
      painter->setPen(Qt::NoPen);
      painter->setBrush(QColor(is_chosen ? chosen_row_color : front_row_color));
      painter->drawRoundedRect(option.rect, 3, 3);
    }
    QPoint place = option.rect.topLeft() + padding + QPoint(0, option.fontMetrics.ascent());
    QRgb color = strong_text_color;
    for (const QString& line : index.data().toString().split('\n')) {
      painter->setPen(QColor(is_chosen ? chosen_text_color : color));
      painter->drawText(place, line);
      place.ry() += option.fontMetrics.lineSpacing();
      color = muted_text_color;
    }
    painter->restore();
  }

 private:
  static constexpr QPoint padding{6, 5};
};

// Takes neither focus nor keys.
class BeginningList : public QListWidget {
 public:
  explicit BeginningList(QWidget* window) : QListWidget(window) {
    hide();
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_NoMousePropagation);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setItemDelegate(new ExplainedItems(this));
    setViewportMargins(margin, margin, margin, margin);
  }

  QSize sizeHint() const override {
    const int around = 2 * (margin + frameWidth());
    return {sizeHintForColumn(0) + around, sizeHintForRow(0) * count() + around};
  }

 private:
  static constexpr int margin = 3;
};

bool says_nothing(const QString& question) {
  const QString text = strip(question);
  return text.isEmpty() || text == ordinary_question || text == scraper_question;
}

}  // namespace

bool is_tool_request(const QString& question) {
  return question.startsWith(ordinary_question) || question.startsWith(scraper_question);
}

ToolRequest::ToolRequest(Language language)
    : input_field(new QLineEdit),
      create_button(new QPushButton(ui_text("Create", "创建").in(language))),
      language_(language) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 6, 0, 6);
  row->setSpacing(6);
  row->addWidget(input_field);
  row->addWidget(create_button);
  const QString request =
      ui_text("Tell me the tool you want to create.", "说出你想创建的工具...").in(language);
  input_field->setPlaceholderText(request);
  input_field->setToolTip(request);  // there it is whole
  input_field->setAccessibleName(request);
  input_field->installEventFilter(this);
  create_button->setFocusPolicy(Qt::TabFocus);  // a click leaves the text cursor where it is

  connect(create_button, &QPushButton::clicked, this, &ToolRequest::send);
  connect(input_field, &QLineEdit::returnPressed, this, &ToolRequest::send);
  connect(input_field, &QLineEdit::textEdited, this, &ToolRequest::offer_beginnings);
  connect(input_field, &QLineEdit::textChanged, this, [this](const QString& text) {
    if (!text.isEmpty()) put_away_beginnings();
  });
}

// What nobody takes stays, and the user chooses how it is to begin.
void ToolRequest::send() {
  const QString question = input_field->text();
  if (says_nothing(question)) {
    input_field->setFocus();
    return offer_beginnings();
  }
  emit tool_wanted(question);
  if (is_tool_request(question)) return input_field->clear();
  input_field->setFocus();
  show_beginnings();
}

bool ToolRequest::eventFilter(QObject* watched, QEvent* event) {
  const QEvent::Type type = event->type();
  if (goes_there(*event)) offer_beginnings();
  if (type == QEvent::FocusOut) put_away_beginnings();
  if (type == QEvent::InputMethod &&
      !static_cast<QInputMethodEvent*>(event)->preeditString().isEmpty())
    put_away_beginnings();
  if (type == QEvent::ToolTip && is_offering()) return true;  // it would cover the beginnings
  if (type == QEvent::KeyPress && is_offering() && take_key(static_cast<QKeyEvent*>(event)->key()))
    return true;
  return QWidget::eventFilter(watched, event);
}

void ToolRequest::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  put_away_beginnings();
}

bool ToolRequest::is_offering() const { return beginnings_ && !beginnings_->isHidden(); }

void ToolRequest::offer_beginnings() {
  if (input_field->text().isEmpty()) show_beginnings();
}

void ToolRequest::show_beginnings() {
  if (!beginnings_) make_beginnings();
  const QSize size = beginnings_->sizeHint();
  beginnings_->setGeometry({mapTo(window(), QPoint(0, height() - 3)),
                            QSize(std::max(width(), size.width()), size.height())});
  beginnings_->setCurrentRow(-1);
  beginnings_->show();
  beginnings_->raise();
}

void ToolRequest::put_away_beginnings() {
  if (beginnings_) beginnings_->hide();
}

// Only those that the line has no use for. Return chooses nothing that the user hasn't gone to.
bool ToolRequest::take_key(int key) {
  const int row = beginnings_->currentRow();
  if (key == Qt::Key_Escape)
    put_away_beginnings();
  else if (key == Qt::Key_Down)
    beginnings_->setCurrentRow(std::min(row + 1, beginnings_->count() - 1));
  else if (key == Qt::Key_Up)
    beginnings_->setCurrentRow(std::max(row - 1, -1));
  else if ((key == Qt::Key_Return || key == Qt::Key_Enter) && row >= 0)
    put_in_beginning();
  else
    return false;
  return true;
}

void ToolRequest::put_in_beginning() {
  input_field->home(false);
  input_field->insert(beginnings_->currentItem()->text().section('\n', 0, 0));
  input_field->end(false);
}

void ToolRequest::make_beginnings() {
  beginnings_ = new BeginningList(window());
  beginnings_->addItems(
      {ordinary_question + ui_text("\nAn ordinary question", "").in(language_),
       scraper_question +
           ui_text("\nA scraper: a program that reads web pages", "").in(language_)});
  connect(beginnings_, &QListWidget::itemClicked, this, &ToolRequest::put_in_beginning);
}
