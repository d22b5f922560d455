#pragma once

#include <QClipboard>
#include <QPushButton>
#include <QRandomGenerator>
#include <QWheelEvent>
#include <QtTest>

#include "base/files.h"
#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/random_edits.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/code_line_item.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "pointer.h"

inline constexpr auto no_key = Qt::NoModifier;
inline constexpr auto shift = Qt::ShiftModifier;
inline constexpr auto control = Qt::ControlModifier;

struct Key {
  int key;
  Qt::KeyboardModifiers held;
};

inline void press(QWidget& widget, const Key& key) {
  QTest::keyClick(&widget, Qt::Key(key.key), key.held);
}
inline QString name_of(const Key& key) { return QKeySequence(key.key | int(key.held)).toString(); }

// Somebody who clicks anywhere and presses any key. The same seed does the same.
class RandomUser {
 public:
  RandomUser(CanvasWidget& canvas, quint32 seed)
      : canvas_(canvas), view_(*canvas.canvas_view()), random_(seed) {}

  // Gives back what was done.
  QString act() {
    switch (below(18)) {
      case 0:
        return drag();
      case 1:
        return turn_wheel();
      case 2:
        return compose();
      case 3:
        return look_elsewhere();
      case 12:
        return save();
      case 13:
        return paste_odd_blanks();
      case 14:
        return search();
      case 15:
        return speak();
      case 16:
        return take_suggestion();
      case 17:
        return compare();
      case 4:
      case 5:
        return click();
      case 6:
      case 7:
      case 8:
        return type();
      default:
        return press_key();
    }
  }

 private:
  int below(int limit) { return int(random_.bounded(limit)); }
  template <typename List>
  auto any_of(const List& list) {
    return list[below(int(std::size(list)))];
  }
  QPoint any_place() {
    return {below(view_.viewport()->width()), below(view_.viewport()->height())};
  }

  QString click() {
    const QPoint place = any_place();
    const auto held = below(8) ? no_key : below(2) ? shift : control;
    const bool is_double = below(8) == 0;
    QTest::mouseClick(view_.viewport(), Qt::LeftButton, held, place);
    if (is_double) {
      QTest::mouseDClick(view_.viewport(), Qt::LeftButton, held, place);
      QTest::mouseRelease(view_.viewport(), Qt::LeftButton, held, place);
    }
    return QString("click at %1, %2").arg(place.x()).arg(place.y());
  }

  QString drag() {
    const QPoint from = any_place();
    const QPoint to = any_place();
    const auto held = below(4) ? no_key : shift;
    ::drag(view_, from, to, Qt::LeftButton, held);
    return held ? "drag lines" : "drag over text";
  }

  QString turn_wheel() {
    const QPoint place = any_place();
    const auto held = below(4) ? no_key : control;
    QWheelEvent event(place, view_.viewport()->mapToGlobal(place), {}, {0, below(2) ? 120 : -120},
                      Qt::NoButton, held, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(view_.viewport(), &event);
    return held ? "zoom" : "scroll";
  }

  QString type() {
    static constexpr const char* codes[] = {"def f(a):", "class A:", "async def g(",
                                            "if x:",     "else:",    "x = 1",
                                            "return",    "  y",      "    ",
                                            " ",         "(",        ")",
                                            "[1, 2]",    "\"\"\"",   "'",
                                            "\\",        "#",        "d",
                                            ":",         "@cached"};
    const char* code = any_of(codes);
    QTest::keyClicks(&view_, code);
    return QString("type ") + code;
  }

  // Input methods end by themselves before anything else happens.
  QString compose() {
    QInputMethodEvent begin("ni", {});
    QCoreApplication::sendEvent(&view_, &begin);
    QInputMethodEvent end;  // perhaps without a result
    end.setCommitString(any_of(QStringList{"", "你", "é🙂", "\u00a0", "a\nb"}));
    QCoreApplication::sendEvent(&view_, &end);
    return "compose " + end.commitString();
  }

  QString speak() {
    VoiceEditTarget* target = canvas_.main_window().dictation_target.for_words();
    if (!target) return "speak to nobody";
    const int kind = below(5);
    target->edit_by_voice([&] {
      if (kind == 0) target->delete_cursor_left(1 + below(9));
      if (kind == 1) target->instead_nth_abs_before_cursor(1 + below(2), "e", "éé");
      if (kind == 2) target->insert_text_before_first_non_space_in_line(any_of(texts_));
      if (kind >= 3) target->insertPlainText(any_of(texts_));
      if (below(4) == 0) target->move_cursor_left();
    });
    return QString("speak %1").arg(kind);
  }

  // Perhaps when some of it is typed.
  QString take_suggestion() {
    static const QStringList texts{"x = 1",
                                   "\n    y\n",
                                   "):\n    return a\n\nb",
                                   "a, b)",
                                   "    if a:\n\tb\n",
                                   "'''\n  \u3000c\n'''",
                                   "\n\n",
                                   "@a\ndef f(a,\n      b):\n    pass"};
    const QString text = any_of(texts);
    CanvasCodeLineItem* item = canvas_.canvas_scene()->item_in_edit();
    const bool accepts_differences = canvas_.canvas_scene()->in_compare_content();
    if (!item || accepts_differences) return "no suggestion";
    canvas_.canvas_scene()->send_message_to_super_from_item(*item);
    canvas_.canvas_scene()->suggestion().show_completion_of_supermaven(text);
    if (below(3) == 0 && text[0] != '\n') QTest::keyClicks(&view_, text.first(1));
    const Key key = any_of(QList<Key>{{Qt::Key_Tab, no_key}, {Qt::Key_Return, control}});
    press(view_, key);
    return name_of(key) + " for the suggestion " + text;
  }

  QString look_elsewhere() {
    view_.clearFocus();
    view_.setFocus();
    return "look elsewhere";
  }

  // And perhaps has other thoughts.
  QString save() {
    const int typed = below(3);
    QTest::keyClicks(&view_, QString(typed, 'x'));
    press(view_, {Qt::Key_S, control});
    if (below(2)) return QString("type %1 letters; save").arg(typed);
    for (int i = 0; i < typed; ++i) press(view_, {Qt::Key_Backspace, no_key});
    return QString("type %1 letters; save; take them back").arg(typed);
  }

  QString paste_odd_blanks() {
    static const QStringList texts{"\u3000", "a\u00a0= 1", "\u00a0\u00a0if b:\n\u3000\u3000c\n",
                                   "'\u3000\u2029'", "'''\n\u3000\n\u3000d\n'''\n"};
    const QString text = any_of(texts);
    QGuiApplication::clipboard()->setText(text);
    press(view_, {Qt::Key_V, control});
    return "paste " + text;
  }

  // In the bar: types, walks through what is found, and replaces some of it.
  QString search() {
    SceneSearchBar& bar = canvas_.search_bar();
    bar.open_singal_scene_text_search(true);
    const QList<CommandLineEdit*> lines = bar.findChildren<CommandLineEdit*>();
    const QList<QPushButton*> buttons = bar.findChildren<QPushButton*>();
    QStringList done{"search"};
    for (int i = 0; i < 8 && bar.isVisible(); ++i) {
      if (below(3) == 0) {
        const QStringList words = split_words(canvas_.canvas_scene()->document().text());
        lines[0]->setText(words.isEmpty() ? "x" : any_of(words));
        lines[1]->setText(any_of(QStringList{"", "x", "x5", "é🙂", "\u3000"}));
        done += lines[0]->text() + " for " + lines[1]->text();
      } else if (below(2)) {
        press(*lines[0], {Qt::Key_Return, no_key});
        done += "Return";
      } else {
        QPushButton& button = *any_of(buttons);
        QTest::mouseClick(&button, Qt::LeftButton);
        done += button.text();
      }
    }
    view_.setFocus();
    return done.join(", ");
  }

  // With a text that somebody else has edited, and perhaps goes on while differences are left.
  QString compare() {
    CanvasScene& scene = *canvas_.canvas_scene();
    if (scene.kind() != CanvasKind::Code) return "no comparison";
    scene.record_typing();
    CanvasDocument other(scene.document().text());
    RandomEdits edits(other, random_.generate());
    for (int edit = 0; edit < 5; ++edit) edits.edit();
    SceneSearchBar& bar = canvas_.search_bar();
    bar.open_comparison(*decode_utf8(other.text().toUtf8()));  // without halves of characters
    QStringList done{"compare"};
    for (int i = below(8); i > 0 && scene.in_compare_content(); --i) {
      const Key key = any_of(QList<Key>{{Qt::Key_Return, no_key}, {Qt::Key_Return, control}});
      press(*bar.findChild<CommandLineEdit*>(), key);
      done += name_of(key);
    }
    if (below(8) == 0) bar.differences().accept_all();
    view_.setFocus();
    return done.join(", ");
  }

  QString press_key() {
    static constexpr Key edits[] = {
        {Qt::Key_Return, no_key},    {Qt::Key_Return, no_key},    {Qt::Key_Enter, no_key},
        {Qt::Key_Backspace, no_key}, {Qt::Key_Backspace, no_key}, {Qt::Key_Backspace, control},
        {Qt::Key_Delete, no_key},    {Qt::Key_Delete, no_key},    {Qt::Key_Delete, control},
        {Qt::Key_Tab, no_key},       {Qt::Key_Backtab, shift},    {Qt::Key_Escape, no_key},
        {Qt::Key_X, control},        {Qt::Key_C, control},        {Qt::Key_V, control},
        {Qt::Key_Delete, shift},     {Qt::Key_Insert, shift},     {Qt::Key_V, control},
        {Qt::Key_Z, control},        {Qt::Key_Z, control},        {Qt::Key_Z, control | shift}};
    static constexpr int moves[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up,     Qt::Key_Down,
                                    Qt::Key_Home, Qt::Key_End,   Qt::Key_PageUp, Qt::Key_PageDown};
    static constexpr Qt::KeyboardModifiers held[] = {no_key, no_key, shift, control,
                                                     control | shift};
    const Key key = below(2) ? any_of(edits) : Key{any_of(moves), any_of(held)};
    press(view_, key);
    return name_of(key);
  }

  CanvasWidget& canvas_;
  CanvasView& view_;
  QRandomGenerator random_;
  const QStringList texts_{"word", " ", "def f(a):", "", "你", "a\nb", "(["};
};
