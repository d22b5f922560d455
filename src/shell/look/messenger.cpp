#include "shell/look/messenger.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGuiApplication>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTextEdit>

#include "shell/look/text_overlay.h"
#include "shell/look/toast_label.h"

namespace {

// The text is dark, because the theme's own would not be seen on this ground.
constexpr char light_box[] =
    "QMessageBox { background-color: #F0F0F0; border-bottom: 1px solid #A0A0A0; }"
    "QMessageBox QLabel { color: #232527; }";

// Where a box has to stand for a point to lie at two thirds of its width and one of its height.
QPoint place_near(const QPoint& point, const QSize& size) {
  const QSize screen = QGuiApplication::primaryScreen()->availableGeometry().size();
  const int x = std::min(point.x() - int(size.width() / 3.0 * 2), screen.width() - size.width());
  const int y = std::min(point.y() - int(size.height() / 3.0), screen.height() - size.height());
  return {std::max(0, x), std::max(0, y)};
}

// Between the texts and the buttons of the box.
QTextEdit* add_text_edit(QMessageBox& box, const QString& text, Language language) {
  box.setInformativeText(ui_text("Please enter your input below:", "请在下面输入：").in(language));
  auto* edit = new QTextEdit;
  edit->setPlaceholderText(ui_text("Enter your text here...", "在此输入文字...").in(language));
  edit->setPlainText(text);
  edit->setWordWrapMode(QTextOption::WordWrap);
  edit->setMinimumWidth(320);
  auto* layout = static_cast<QGridLayout*>(box.layout());
  auto* buttons = box.findChild<QDialogButtonBox*>();
  layout->removeWidget(buttons);
  for (QWidget* each : {static_cast<QWidget*>(edit), static_cast<QWidget*>(buttons)})
    layout->addWidget(each, layout->rowCount(), 0, 1, -1);
  return edit;
}

}  // namespace

Messenger::Messenger(QWidget& window, const UserSettings& settings)
    : window_(window), settings_(settings) {
  show_top_text_timer_.setSingleShot(true);
  show_top_text_timer_.setInterval(200);
  connect(&show_top_text_timer_, &QTimer::timeout, this,
          [this] { score_dialog().set_text(top_text_); });
}

Messenger::~Messenger() = default;

QMessageBox* Messenger::make_box(const UiText& text, const UiText& title, bool no_icon) {
  auto* box = new QMessageBox(&window_);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->setWindowTitle(title.in(settings_.language));
  box->setTextFormat(Qt::PlainText);  // names of files and answers of others can look like markup
  box->setText(text.in(settings_.language));
  box->setIcon(no_icon ? QMessageBox::NoIcon : QMessageBox::Warning);
  if (no_icon) box->setStyleSheet(light_box);
  return box;
}

void Messenger::message_box(const Question& question, const Answer& answer) {
  QMessageBox* box = make_box(question.text, question.title, question.no_icon);
  const QTextEdit* edit = question.text_for_edit
                              ? add_text_edit(*box, *question.text_for_edit, settings_.language)
                              : nullptr;
  const Language language = settings_.language;
  QPushButton* accept = box->addButton(question.accept_word.in(language), QMessageBox::AcceptRole);
  QPushButton* cancel = box->addButton(question.cancel_word.in(language), QMessageBox::NoRole);
  box->addButton(cancel->text(), QMessageBox::RejectRole)->hide();  // so that Escape ends the box
  box->setDefaultButton(question.cancel_is_default ? cancel : accept);
  connect(box, &QMessageBox::finished, this, [=] {
    std::optional<bool> accepted;
    if (box->clickedButton() == accept || box->clickedButton() == cancel)
      accepted = box->clickedButton() == accept;
    answer(accepted, edit ? edit->toPlainText() : QString());
  });
  box->open();
  if (question.place)
    box->move(place_near(*question.place, box->frameSize()));  // it has its size now
}

void Messenger::message_box_multi(const UiText& text, const QList<UiText>& buttons,
                                  const std::function<void(std::optional<int>)>& answer) {
  QMessageBox* box = make_box(text, ui_text("Tips", "提示"), false);
  for (const UiText& button : buttons)
    box->addButton(button.in(settings_.language), QMessageBox::ActionRole);
  connect(box, &QMessageBox::finished, this, [box, answer] {
    const qsizetype index = box->buttons().indexOf(box->clickedButton());
    answer(index < 0 ? std::nullopt : std::optional(int(index)));
  });
  box->open();
}

void Messenger::show_tips(const UiText& tips) {
  const QWidget* focus = QApplication::focusWidget();
  constexpr int long_enough = 6000;
  if (focus && focus->testAttribute(Qt::WA_InputMethodEnabled))
    return show_message(tips, long_enough);  // a box would take the keys of whoever types
  QMessageBox* box = make_box(tips, ui_text("Tips", "提示"), false);
  box->setIcon(QMessageBox::Information);
  box->setStandardButtons(QMessageBox::Ok);
  box->open();
}

ToastLabel* Messenger::show_toast(QWidget* over, const UiText& message, int duration, int index) {
  constexpr int step = 100;
  const auto earlier = over->findChildren<ToastLabel*>(Qt::FindDirectChildrenOnly);
  auto* toast = new ToastLabel(message.in(settings_.language), duration, over);
  toast->move(0, std::clamp(step * index, 0, std::max(0, over->height() - toast->height())));
  for (ToastLabel* other : earlier)  // nobody could read both
    if (other->geometry().intersects(toast->geometry())) other->hide();
  toast->show();
  return toast;
}

void Messenger::show_message(QWidget* over, const UiText& message, int duration, int index) {
  show_toast(over, message, duration, index);
}

void Messenger::show_message(const UiText& message, int duration, int index) {
  show_toast(&window_, message, duration, index);
}

Messenger::ProgressNote Messenger::show_progress(const UiText& message) {
  constexpr int patience = 500;  // what is done by then needs no word
  const auto note = std::make_shared<QObject>();
  QTimer::singleShot(patience, note.get(), [this, message, note = note.get()] {
    const ToastLabel* toast = show_toast(&window_, message, std::numeric_limits<int>::max(), 0);
    connect(note, &QObject::destroyed, toast, &QObject::deleteLater);
  });
  return note;
}

void Messenger::set_top_text(const QString& text) {
  top_text_ = text;
  if (!show_top_text_timer_.isActive()) show_top_text_timer_.start();
}

QPoint Messenger::top_text_place() { return score_dialog().pos(); }

void Messenger::move_top_text(const QPoint& place) { score_dialog().set_place(place); }

TextOverlay& Messenger::score_dialog() {
  if (!score_dialog_) score_dialog_ = std::make_unique<TextOverlay>(&window_);
  return *score_dialog_;
}
