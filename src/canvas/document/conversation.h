#pragma once

#include <QString>

// How a talk with an AI reads: a question, the line "Ai answer:", and the answer with code between
// fences. The text alone says what is what.

enum class Speech : quint8 {
  None,  // Python, as in any other file
  Question,
  AnswerHead,
  Answer,
  Fence,  // above code
  Code,   // of an answer, in Python
  OtherFence,
  OtherCode,
  FenceEnd,
};

extern const QString answer_head;  // "Ai answer:"

// What a line is, by the line above it: Question for the first one, when that is None.
Speech speech_of(QStringView line, Speech above);

constexpr bool is_fence(Speech speech) {
  return speech == Speech::Fence || speech == Speech::OtherFence || speech == Speech::FenceEnd;
}
// The language that a fence names, or nothing.
QStringView fence_language(QStringView line);

// Breaks the prose of an answer into lines of at most `columns` letters; a wide character takes
// two. Code stays as it is.
QString break_prose(const QString& answer, int columns);
