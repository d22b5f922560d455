#include "shell/files/tool_panel.h"

#include <QFileInfo>
#include <QGridLayout>
#include <QPushButton>
#include <QScrollBar>
#include <QStyleOptionButton>
#include <QWheelEvent>

#include "base/background.h"
#include "canvas/folders/folder_rows.h"

namespace {

// Shortens its text where there is little room.
class ShrinkingButton : public QPushButton {
 public:
  using QPushButton::QPushButton;

  QSize minimumSizeHint() const override {
    constexpr int least_width = 130;  // two fit into the side panel
    return sizeHint().boundedTo({least_width, QWIDGETSIZE_MAX});
  }

 protected:
  void initStyleOption(QStyleOptionButton* option) const override {
    QPushButton::initStyleOption(option);
    const int room = style()->subElementRect(QStyle::SE_PushButtonContents, option, this).width();
    option->text =
        option->fontMetrics.elidedText(text(), Qt::ElideMiddle, room, Qt::TextShowMnemonic);
  }
};

QStringList find_tools(const QString& folder) {
  QStringList paths;
  for (const FolderEntry& entry : read_folder_entries(folder, {folder}))
    if (!entry.is_folder && entry.path.endsWith(".py")) paths += entry.path;
  return paths;
}

}  // namespace

ButtonGridPanel::ButtonGridPanel() : grid_layout(new QGridLayout(this)) {
  grid_layout->setContentsMargins(0, 0, 0, 0);
  grid_layout->setAlignment(Qt::AlignTop);
  grid_layout->setSpacing(6);
}

QPushButton* ButtonGridPanel::addButton(const QString& text, int row, int column) {
  auto* button = new ShrinkingButton(QString(text).replace('&', "&&"));
  button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  button->setFocusPolicy(Qt::TabFocus);  // a click leaves the text cursor where it is
  button->setToolTip(text);
  grid_layout->addWidget(button, row, column);
  return button;
}

ToolPanel::ToolPanel(const QString& scraper_folder, Language language)
    : scraper_folder_(scraper_folder) {
  setFrameShape(NoFrame);
  setFocusPolicy(Qt::NoFocus);  // a click would take the text cursor away
  setWidgetResizable(true);
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Maximum);
  setWidget(button_grid_);
  const auto add = [this, language](const UiText& text, void (ToolPanel::*signal)()) {
    QPushButton* button = add_button(text.in(language));
    button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);  // always the whole text
    connect(button, &QPushButton::clicked, this, signal);
  };
  add(ui_text("Open Chrome", "打开chrome浏览器"), &ToolPanel::chrome_wanted);
  add(ui_text("Open Chromium", "打开chromium浏览器"), &ToolPanel::chromium_wanted);
  add(ui_text("Quick Video", "生成视频"), &ToolPanel::video_wanted);
  add(ui_text("Highlight Keywords", "高亮网页关键字"), &ToolPanel::web_highlight_wanted);
  // Who has scrolled looks for something else.
  connect(horizontalScrollBar(), &QScrollBar::actionTriggered, this,
          [this] { newest_button_ = nullptr; });
  // A tool may write thousands of files there, one after the other.
  renew_timer_.setSingleShot(true);
  renew_timer_.setInterval(500);
  connect(&renew_timer_, &QTimer::timeout, this, &ToolPanel::renew);
  connect(&watcher_, &QFileSystemWatcher::directoryChanged, this, [this] {
    if (!renew_timer_.isActive()) renew_timer_.start();
  });
  renew();
}

QPushButton* ToolPanel::add_button(const QString& text) {
  const int index = buttons_.size();
  QPushButton* button = button_grid_->addButton(text, index % row_count_, index / row_count_);
  buttons_ += button;
  return button;
}

void ToolPanel::renew() {
  if (watcher_.directories().isEmpty()) watcher_.addPath(scraper_folder_);  // it may be new
  const auto find = [folder = scraper_folder_] { return find_tools(folder); };
  in_background(this, find, [this](const QStringList& paths) {
    if (paths != paths_) show_tools(paths);
    has_looked_ = true;
  });
}

// A tool that stays keeps its button, which may have the keyboard or be pressed just now.
void ToolPanel::show_tools(const QStringList& paths) {
  QHash<QString, QPushButton*> old_buttons;
  for (; !paths_.isEmpty(); paths_.removeLast()) old_buttons[paths_.last()] = buttons_.takeLast();
  paths_ = paths;
  for (const QString& path : paths) {
    if (QPushButton* old_button = old_buttons.take(path)) {
      buttons_ += old_button;
      continue;
    }
    QPushButton* button = add_button(QFileInfo(path).fileName().chopped(3));
    connect(button, &QPushButton::clicked, this, [this, path, button] {
      newest_button_ = button;  // stays in sight when the console takes height
      emit tool_chosen(path);
    });
    if (has_looked_) newest_button_ = button;
  }
  qDeleteAll(old_buttons);
  place_buttons();
  updateGeometry();
}

void ToolPanel::place_buttons() {
  for (int i = 0; i < buttons_.size(); ++i) {
    button_grid_->grid_layout->addWidget(buttons_[i], i % row_count_, i / row_count_);
    if (i > 0) setTabOrder(buttons_[i - 1], buttons_[i]);  // or those that come later are far away
  }
  if (newest_button_)  // The user looks for it. It gets its place later.
    QTimer::singleShot(0, newest_button_, [this] { ensureWidgetVisible(newest_button_, 0, 0); });
}

void ToolPanel::showEvent(QShowEvent* event) {
  QScrollArea::showEvent(event);
  parentWidget()->installEventFilter(this);
  fit_into_pane();
}

bool ToolPanel::eventFilter(QObject* watched, QEvent* event) {
  if (watched == parentWidget() && event->type() == QEvent::Resize) fit_into_pane();
  return QScrollArea::eventFilter(watched, event);
}

// Most of it is for the folders.
void ToolPanel::fit_into_pane() {
  constexpr int most_rows = 5;
  const int row_height = buttons_[0]->sizeHint().height() + button_grid_->grid_layout->spacing();
  const int row_count = std::clamp(parentWidget()->height() / 3 / row_height, 1, most_rows);
  if (row_count == row_count_) return;
  row_count_ = row_count;
  place_buttons();
  updateGeometry();
  parentWidget()->layout()->activate();  // before anything is painted
}

// The toolkit keeps that of the first buttons. Without room for the scroll bar there would be a
// second one.
QSize ToolPanel::sizeHint() const {
  const bool scrolls = button_grid_->minimumSizeHint().width() > width();
  const int below = scrolls ? 2 + horizontalScrollBar()->sizeHint().height() : 8;
  return button_grid_->sizeHint() + QSize(0, below);
}

// The toolkit's is higher than a single button.
QSize ToolPanel::minimumSizeHint() const {
  return QScrollArea::minimumSizeHint().boundedTo(sizeHint());
}

void ToolPanel::resizeEvent(QResizeEvent* event) {
  QScrollArea::resizeEvent(event);
  updateGeometry();
}

// The columns go on to the right.
void ToolPanel::wheelEvent(QWheelEvent* event) {
  if (verticalScrollBar()->maximum() > 0) return QScrollArea::wheelEvent(event);
  QCoreApplication::sendEvent(horizontalScrollBar(), event);
}
