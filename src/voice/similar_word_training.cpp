#include "voice/similar_word_training.h"

SimilarWordTraining::SimilarWordTraining(QWidget* window, Language) : QDockWidget(window) {}

void SimilarWordTraining::create_similar_words_for_all(const QStringList&) {}

void SimilarWordTraining::show_sample_count(int) {}
