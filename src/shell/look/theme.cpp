#include "shell/look/theme.h"

#include <QApplication>
#include <QFile>
#include <QFileDialog>
#include <QHeaderView>
#include <QIcon>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOption>

namespace {

// Fusion draws the buttons of a maximised canvas, in the menu bar, and the title bars of the others
// for light windows only: black buttons where a canvas isn't active, a light shadow where it is.
class ThemeStyle : public QProxyStyle {
 public:
  ThemeStyle() : QProxyStyle("Fusion") {}

  void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                          QPainter* painter, const QWidget* widget) const override {
    if (const auto* given = qstyleoption_cast<const QStyleOptionTitleBar*>(option)) {
      QStyleOptionTitleBar title_bar = *given;
      title_bar.palette.setColor(QPalette::Text, title_bar.palette.shadow().color());
      if (!(title_bar.titleBarState & State_Active))
        title_bar.palette.setColor(QPalette::Highlight, title_bar.palette.window().color());
      title_bar.titleBarState |= State_Active;
      return QProxyStyle::drawComplexControl(control, &title_bar, painter, widget);
    }
    if (control != CC_MdiControls)
      return QProxyStyle::drawComplexControl(control, option, painter, widget);
    static const std::pair<SubControl, QIcon> buttons[] = {
        {SC_MdiMinButton, QIcon(":/icons/minimize.svg")},
        {SC_MdiNormalButton, QIcon(":/icons/restore.svg")},
        {SC_MdiCloseButton, QIcon(":/icons/close.svg")}};
    for (const auto& [button, icon] : buttons) {
      if (!(option->subControls & button)) continue;
      const QRect place = proxy()->subControlRect(control, option, button, widget);
      if (option->activeSubControls & button) painter->fillRect(place, QColor("#555555"));
      icon.paint(painter, place);
    }
  }

  // The list of files would cut its texts.
  void polish(QWidget* widget) override {
    QProxyStyle::polish(widget);
    if (!qobject_cast<QFileDialog*>(widget)) return;
    if (auto* columns = widget->findChild<QHeaderView*>())  // the desktop's own dialog has none
      columns->setSectionResizeMode(QHeaderView::ResizeToContents);
  }
  using QProxyStyle::polish;

  // All dialogs leave the same room around and between what they show, also the toolkit's own.
  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override {
    if (widget && widget->windowType() == Qt::Dialog) {
      if (PM_LayoutLeftMargin <= metric && metric <= PM_LayoutBottomMargin) return 16;
      if (metric == PM_LayoutHorizontalSpacing || metric == PM_LayoutVerticalSpacing) return 10;
    }
    return QProxyStyle::pixelMetric(metric, option, widget);
  }

  // A menu that is higher than the screen is scrolled, in place of a second column.
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    return hint == SH_Menu_Scrollable ? 1 : QProxyStyle::styleHint(hint, option, widget, data);
  }

  // The toolkit's own is black, and takes a while.
  QIcon standardIcon(StandardPixmap icon, const QStyleOption* option,
                     const QWidget* widget) const override {
    return icon == SP_ToolBarHorizontalExtensionButton
               ? QIcon(":/icons/chevron-right.svg")
               : QProxyStyle::standardIcon(icon, option, widget);
  }
};

// For what a style sheet can't reach: text items on the canvas, title bars, labels.
QPalette dark_palette() {
  const std::pair<QPalette::ColorRole, const char*> colors[] = {
      {QPalette::Window, "#333333"},
      {QPalette::Base, "#232527"},
      {QPalette::Dark, "#232527"},
      {QPalette::AlternateBase, "#2b2b2b"},
      {QPalette::Button, "#3d3f41"},
      {QPalette::Mid, "#555555"},
      {QPalette::Midlight, "#555555"},
      {QPalette::Light, "#6a6e72"},
      {QPalette::Shadow, "#151617"},
      {QPalette::ToolTipBase, "#151617"},
      {QPalette::Text, "#e6eaed"},
      {QPalette::WindowText, "#e6eaed"},
      {QPalette::ButtonText, "#e6eaed"},
      {QPalette::ToolTipText, "#e6eaed"},
      {QPalette::PlaceholderText, "#8f9fb0"},
      {QPalette::Highlight, "#3f6485"},
      {QPalette::HighlightedText, "#ffffff"},
      {QPalette::BrightText, "#ffffff"},
      {QPalette::Link, "#8fc1e3"}};
  QPalette palette;
  for (const auto& [role, color] : colors) palette.setColor(role, QColor(color));
  for (const QPalette::ColorRole role :
       {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, QColor("#777777"));
  return palette;
}

}  // namespace

void apply_theme(QApplication& application) {
  Q_INIT_RESOURCE(theme);
  application.setStyle(new ThemeStyle);
  application.setPalette(dark_palette());
  QFont font;
  font.setFamilies({"Open Sans", "DejaVu Sans", "WenQuanYi Micro Hei"});
  font.setPointSize(10);
  application.setFont(font);
  QFile sheet(":/theme.qss");
  if (sheet.open(QIODevice::ReadOnly))
    application.setStyleSheet(QString::fromUtf8(sheet.readAll()));
  application.setWindowIcon(QIcon(":/icons/dromble.svg"));
}

void huifu_color_for_dock_widget(QWidget& dock_widget) {
  QPalette colors = dock_widget.palette();
  colors.setColor(QPalette::Window, QColor("#3d3f41"));
  dock_widget.setPalette(colors);
}
