#pragma once

#include <QColor>

#include "analysis/python/code_colors.h"
#include "canvas/document/conversation.h"

// The colours of a canvas, each with one meaning. Texts can be read on every ground that lies under
// code, and marks have a shape besides.

constexpr QRgb desk_color = 0xff2b2b2b;
constexpr QRgb sheet_color = 0xff232527;  // of houses
constexpr QRgb ink_color = 0xff151617;
constexpr QRgb edge_color = 0xff555555;

constexpr QRgb strong_text_color = 0xffe6eaed;
constexpr QRgb text_color = 0xffacb7c4;        // files and folders, answers
constexpr QRgb muted_text_color = 0xff8f9fb0;  // line numbers, labels, suggestions
constexpr QRgb accent_color = 0xffffaa00;      // "here"
constexpr QRgb danger_color = 0xffff7b6b;
constexpr QRgb note_color = 0xff8fc1e3;

constexpr QRgb current_row_color = 0xff2c2f33;
constexpr QRgb selected_row_color = 0xff233246;
constexpr QRgb selected_edge_color = 0xff5f8fb8;
constexpr QRgb match_color = 0xff372a00;  // also the row of a paused or jumped-to line
constexpr QRgb match_edge_color = 0xff8a6a1f;
constexpr QRgb same_word_color = 0xff263340;
constexpr QRgb breakpoint_color = 0xffd40000;
constexpr QRgb breakpoint_edge_color = 0xffff8a80;
constexpr QRgb executed_color = 0xff6fc3a0;
constexpr QRgb old_line_color = 0xff3b2226;
constexpr QRgb new_line_color = 0xff1c3529;
constexpr QRgb front_row_color = 0xff3a3d40;  // of the file in front, among the others
constexpr QRgb chosen_row_color = 0xff3f6485;
constexpr QRgb chosen_text_color = 0xffffffff;

struct HouseColors {
  QRgb band;
  QRgb edge;
};
constexpr HouseColors file_colors{0xff2f3338, 0xff8a9299};
constexpr HouseColors class_colors{0xff322d46, 0xffa48be0};
constexpr HouseColors function_colors{0xff1d3640, 0xff5fa8c9};

// The one table of colours for code.
constexpr QRgb code_color(CodeKind kind) {
  switch (kind) {
    case CodeKind::Plain:
      return 0xffa7a995;
    case CodeKind::Keyword:
      return 0xffb9a9ee;
    case CodeKind::DefinedName:
      return 0xfff2e2b3;
    case CodeKind::String:
      return 0xff8fcb9b;
    case CodeKind::Number:
      return 0xffe59c6e;
    case CodeKind::Builtin:
      return 0xffa9d5ea;
    case CodeKind::Comment:
      return muted_text_color;
  }
  return 0;
}

// Of a line in a talk with an AI. Its code in Python has the colours above.
constexpr QRgb talk_color(TalkLine talk_line) {
  switch (talk_line) {
    case TalkLine::Question:
    case TalkLine::Heading:
      return strong_text_color;
    case TalkLine::Answer:
      return text_color;
    case TalkLine::None:
    case TalkLine::Code:
    case TalkLine::OtherCode:
      return code_color(CodeKind::Plain);
    default:
      return muted_text_color;
  }
}
