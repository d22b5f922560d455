#include "canvas/scene_search.h"

void SceneSearch::show_same_text_at_cursor() {}
