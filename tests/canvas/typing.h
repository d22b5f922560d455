#pragma once

#include <QInputMethodEvent>
#include <QRegularExpression>

#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

// What a user does to a text, and what he sees of it then.

// The text with the text cursor in it: "|" in a line, "^" in the name line above a house.
inline QString text_with_cursor(CanvasScene& scene) {
  QString text = scene.document().text();
  const auto cursor = scene.edit().text_cursor();
  if (!cursor) return text;
  const LinePtr header = cursor->line->line_mapping();
  if (cursor->line->kind() == CodeLine::Kind::Placeholder) return text + "(in a new house)";
  const CodeLine& line = header ? *header : *cursor->line;
  qsizetype at = 0;
  for (int number = 1; number < line.codelineno_with_comment(); ++number)
    at = text.indexOf('\n', at) + 1;
  return text.insert(at + line.white_space().size() + cursor->index, header ? '^' : '|');
}

inline void put_cursor(TestCanvas& canvas, QString text) {
  text = python_source(text);
  const auto is_cursor = [](QChar c) { return c == u'|' || c == u'^'; };
  const qsizetype at = std::find_if(text.begin(), text.end(), is_cursor) - text.begin();
  const qsizetype line_start = text.lastIndexOf('\n', at - text.size() - 1) + 1;
  LinePtr line = canvas.line(int(text.first(at).count('\n')) + 1);
  if (!line) line = canvas.scene().document().structure_house()->list0()[0]->list0()[0];
  const int index = int(at - line_start - line->white_space().size());
  canvas.scene().edit().enter({text[at] == '^' ? get_another_name_line(*line) : line, index});
}

inline void compose(QWidget& widget, const QString& text, const QString& commit = {}) {
  QInputMethodEvent event(text, {});
  event.setCommitString(commit);
  QCoreApplication::sendEvent(&widget, &event);
}

// "ab<Ctrl+Left>" are two letters and a key. What no key has comes from an input method.
inline void type(QWidget& widget, const QString& keys) {
  static const QRegularExpression key("<([A-Z][\\w+]*)>|[\\x{10000}-\\x{10ffff}]|.");
  for (const QRegularExpressionMatch& match : key.globalMatch(keys)) {
    const QString text = match.captured();
    if (match.hasCaptured(1)) {
      const QKeyCombination combination = QKeySequence::fromString(match.captured(1))[0];
      QTest::keyClick(&widget, combination.key(), combination.keyboardModifiers());
    } else if (text[0].unicode() < 128) {
      QTest::keyClick(&widget, text[0].toLatin1());
    } else {
      compose(widget, {}, text);
    }
  }
}

inline void show(TestCanvas& canvas) {
  canvas.widget.show();
  QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
  canvas.view().setFocus();
}
