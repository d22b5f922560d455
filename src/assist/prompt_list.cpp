#include "assist/prompt_list.h"

void PromptList::read_prompts_file(const QString&) {}

void PromptList::add_prompt(const QString&) {}
