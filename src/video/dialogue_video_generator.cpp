#include "video/dialogue_video_generator.h"

DialogueVideoGenerator::DialogueVideoGenerator(Language language, const QString&, QWidget* parent)
    : QWidget(parent), language_(language) {}

void DialogueVideoGenerator::end_run() {}
