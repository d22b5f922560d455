#pragma once

#include <QString>

// How a talk with an AI reads: a question, the line "Ai answer:", and the answer with code between
// fences. The line "My question:" begins the next question. The text alone says what is what.

enum class TalkLine : quint8 {
  None,  // Python, as in any other file
  Question,
  AnswerHead,
  Answer,
  Heading,  // of an answer
  Fence,    // above code
  Code,     // of an answer, in Python
  OtherFence,
  OtherCode,
  FenceEnd,
};

extern const QString answer_head;    // "Ai answer:"
extern const QString question_head;  // "My question:"

// What a line is, by the line above it: Question for the first one, when that is None.
TalkLine talk_line_of(QStringView line, TalkLine above);

constexpr bool is_fence(TalkLine talk_line) {
  return talk_line == TalkLine::Fence || talk_line == TalkLine::OtherFence ||
         talk_line == TalkLine::FenceEnd;
}
// The language that a fence names, or nothing.
QStringView fence_language(QStringView line);

// Breaks the prose of an answer into lines of at most `columns` letters; a wide character takes
// two. Code stays as it is.
QString break_prose(const QString& answer, int columns);
