#pragma once

#include <QPoint>
#include <QPointer>
#include <QStringList>

class CanvasCodeLineItem;

// What finishes words and lines for whoever types: popups, the bar of candidates and the completion
// agent. They belong to the main window; without it nothing is offered.
class WordHelpers {
 public:
  virtual ~WordHelpers() = default;

  // The popup that offers single words for what is typed.
  struct WordList {
    QStringList words;
    QString to_complete;  // the fragment that they would replace
    QPoint position;      // on the screen
    bool no_del = false;  // nothing is replaced
    bool is_opaque = false;
    QStringList add_words;  // heard words that sound alike
  };
  virtual void hide_single_words() {}
  virtual void add_word_list(const WordList&) {}
  virtual void hide_mini_words() {}
  // Combinations of words. Without `words` they are worked out from the text before the cursor.
  virtual void show_buquan_for_text_edit_2(CanvasCodeLineItem&, const QStringList& /*words*/,
                                           const QString& /*to_complete*/,
                                           const QStringList& /*add_words*/) {}
  virtual void hide_copy_delete() {}

  // The bar with candidates for what was heard.
  virtual void clear_candidates() {}
  virtual QStringList now_homophones() const { return {}; }

  // The completion agent. It gets the text of the file only when the user has agreed to that.
  struct CompletionRequest {
    QPointer<CanvasCodeLineItem> item;  // can be gone when the answer comes
    int item_cursor_index = 0;
    qsizetype offset = 0;  // of the cursor, in bytes of the text
    QString path;
    QString content;
  };
  virtual bool wants_completion_requests() const { return false; }
  virtual void send_message_to_super(const CompletionRequest&) {}
};
