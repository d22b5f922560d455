#pragma once

#include <QString>

struct SceneEdit {
  int show_completions_flag = 1;  // 0: no words are offered, 2: also without a current line
  QString middle_add_punc;        // while not empty, insertions offer no words
  bool old_completer = false;     // the toolkit's popup opens as well
  QString super_completion;       // pending suggestion
};

struct SceneSelection {
  QString add_completion_content;  // not empty while a suggestion is pasted
};

struct SceneState : SceneEdit, SceneSelection {};
