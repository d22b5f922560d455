#pragma once

#include <QString>

class CanvasHost;
struct WordLists;

// Writes words into a vocabulary of the user, in the background.
void add_to_vocabulary(CanvasHost& host, const QString& name, const QStringList& words);

// Each is offered when the other is heard, from now on.
void add_similar_word_for_word(CanvasHost& host, WordLists& vocabularies, const QString& heard,
                               const QString& word);
