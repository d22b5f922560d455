#include "voice/offers/word_docks.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QScreen>
#include <QTextEdit>

#include "canvas/canvas_host.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/words/word_tables.h"

namespace {

constexpr QSize dock_size(260, 360);
constexpr int column_width = 75;

// `column` 0 is at the place for what belongs to the voice input, the others are left of it.
QDockWidget* make_word_dock(const UiText& title, VoiceLineEdit* text_edit, int column,
                            CanvasHost& host, QMainWindow* main_window) {
  auto* dock = new QDockWidget(title.in(host.state.language), main_window);
  dock->hide();
  dock->setAttribute(Qt::WA_ShowWithoutActivating);
  dock->setWidget(text_edit);
  main_window->addDockWidget(Qt::RightDockWidgetArea, dock);
  dock->setFloating(true);
  const QRect screen = main_window->screen()->availableGeometry();
  const QPoint place(screen.width() * 7 / 10 - column * (dock_size.width() + 10),
                     screen.height() / 10);
  dock->setGeometry({screen.topLeft() + place, dock_size});
  return dock;
}

const UiText names_to_come =
    ui_text("Names that begin like what you type or say.", "以您输入或说出的内容开头的名称。");

}  // namespace

// In columns, so that whoever picks a number sees all of them.
QString numbered_from_1(const QStringList& words) {
  constexpr int rows = 17;
  QStringList lines(std::min<qsizetype>(words.size(), rows));
  for (int i = 0; i < words.size(); ++i)
    lines[i % rows] += QString("%1%2. %3").arg(i < rows ? "" : "\t").arg(i + 1).arg(words[i]);
  return lines.join('\n');
}

QDockWidget* make_dock_widget_buquan(CanvasHost& host, QMainWindow* main_window) {
  auto* text_edit = new VoiceLineEdit(host, numbered_from_1(python_punctuations()));
  text_edit->setTabStopDistance(column_width);
  return make_word_dock(ui_text("Completion", "补全"), text_edit, 1, host, main_window);
}

QDockWidget* make_dock_widget_zuheci(CanvasHost& host, QMainWindow* main_window) {
  auto* text_edit_zuheci = new VoiceLineEdit(host);
  text_edit_zuheci->setReadOnly(true);
  text_edit_zuheci->setPlaceholderText(names_to_come.in(host.state.language));
  return make_word_dock(ui_text("Combination", "组合   -包括函数"), text_edit_zuheci, 0, host,
                        main_window);
}

void set_zuheci_text(const QDockWidget& dock_widget_zuheci, const QString& text) {
  static_cast<VoiceLineEdit*>(dock_widget_zuheci.widget())->setPlainText(text);
}

QTextEdit* make_word_list(QWidget* main_window, Language language) {
  auto* list = new QTextEdit(main_window);
  list->setObjectName("word_list");
  list->setStyleSheet("font-size: 12px");  // a low window has room for all of it
  list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  list->setReadOnly(true);
  list->setFocusPolicy(Qt::NoFocus);
  list->setAttribute(Qt::WA_TransparentForMouseEvents);
  list->setLineWrapMode(QTextEdit::NoWrap);
  list->setTabStopDistance(column_width);
  list->setPlaceholderText(names_to_come.in(language));
  return list;
}
