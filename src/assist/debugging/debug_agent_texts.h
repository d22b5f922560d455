#pragma once

#include "base/ui_text.h"

// What the debug agent says to the user.
UiText debugging_text();
UiText run_or_static_analysis_text();
UiText one_run_wanted_text();
UiText is_run_complete_text();
UiText another_run_wanted_text();
UiText no_run_yet_text();
UiText run_wanted_text();
UiText another_look_wanted_text();
UiText useless_answer_text();
UiText no_number_text();
UiText run_done_wanted_text();
UiText lines_wanted_text();
