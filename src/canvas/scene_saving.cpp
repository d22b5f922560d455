#include "canvas/scene_saving.h"

SceneSaving::SceneSaving(CanvasScene& scene) : scene_(scene) {}
SceneSaving::~SceneSaving() = default;
bool SceneSaving::canvas_scene_to_py_complete(bool) { return false; }
void SceneSaving::write(const QString&) {}
void SceneSaving::canvas_scene_to_another_py() {}
bool SceneSaving::save_python_file_for_canvas_scene() { return false; }
Result<> SceneSaving::finish_writing() { return {}; }
