#include "shell/tool_panel.h"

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
  grid_layout->setContentsMargins(0, 8, 0, 0);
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

ToolPanel::ToolPanel(const QString& scraper_folder) : scraper_folder_(scraper_folder) {
  hide();
  setFrameShape(NoFrame);
  setWidgetResizable(true);
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Maximum);
  renew();
}

void ToolPanel::renew() {
  const auto find = [folder = scraper_folder_] { return find_tools(folder); };
  in_background(this, find, [this](const QStringList& paths) {
    if (paths != paths_) show_tools(paths);
  });
}

void ToolPanel::show_tools(const QStringList& paths) {
  constexpr int row_count = 5;
  paths_ = paths;
  auto* button_grid = new ButtonGridPanel;
  for (int i = 0; i < paths.size(); ++i) {
    const QString path = paths[i];
    const QPushButton* button =
        button_grid->addButton(QFileInfo(path).fileName().chopped(3), i % row_count, i / row_count);
    connect(button, &QPushButton::clicked, this, [this, path] { emit tool_chosen(path); });
  }
  button_grid->grid_layout->setColumnStretch(button_grid->grid_layout->columnCount(), 1);
  setWidget(button_grid);
  updateGeometry();
  setVisible(!paths.isEmpty());
}

// Without room for the scroll bar there would be a second one.
QSize ToolPanel::sizeHint() const {
  QSize size = QScrollArea::sizeHint();
  if (widget() && widget()->minimumSizeHint().width() > width())
    size.rheight() += horizontalScrollBar()->sizeHint().height();
  return size;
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
