#pragma once

#include <QString>

class CanvasScene;

// What a canvas shows and where, as JSON text.
QString canvas_scene_to_json(const CanvasScene& scene);
