#pragma once

#include <QCoreApplication>
#include <QObject>

class Messenger;
class ProjectWords;
struct WordLists;

// Makes the lists of words that the user says often and rarely from those in the opened files.
class WordListBuilder : public QObject {
  Q_OBJECT
 public:
  // The vocabularies are files in `folder`. The program `dictionary` knows what is English.
  WordListBuilder(const ProjectWords& words, WordLists& vocabularies, Messenger& messenger,
                  const QString& folder,
                  const QString& dictionary = QCoreApplication::applicationDirPath() +
                                              "/dromble_listener");

  // In the background. The user is told how many words there are.
  void create_short_words_and_check_words();

 signals:
  void lists_created();  // `vocabularies` has them

 private:
  const ProjectWords& words_;
  WordLists& vocabularies_;
  Messenger& messenger_;
  const QString folder_;
  const QString dictionary_;
};
