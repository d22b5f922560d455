#include "voice/waiting_words.h"

WaitingWords::WaitingWords() {
  waiting_word_clear_timer_.setSingleShot(true);
  waiting_word_clear_timer_.setInterval(1000);
  waiting_word_clear_timer_.callOnTimeout(this, [this] {
    emit breath_ended();
    clear_waiting_words();
  });
}

void WaitingWords::add_in_waiting_words(const QString& word) {
  waiting_words_ += word;
  waiting_word_clear_timer_.start();
}

void WaitingWords::clear_waiting_words() {
  waiting_words_.clear();
  waiting_word_clear_timer_.stop();
}
