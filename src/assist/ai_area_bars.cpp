#include "assist/ai_area_bars.h"

#include <QPushButton>
#include <QToolButton>

AiAreaTopBar::AiAreaTopBar(Language)
    : left_button(new QPushButton(this)),
      right_button(new QPushButton(this)),
      save_button(new QPushButton(this)),
      clear_button(new QPushButton(this)) {}

AiAreaBottomBar::AiAreaBottomBar(AiClient&, const PromptList&, Language)
    : ask_button(new QPushButton(this)), prompt_button(new QToolButton(this)) {}
