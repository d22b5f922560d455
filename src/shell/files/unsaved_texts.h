#pragma once

#include <QString>

class CanvasRegistry;

// For an end at which nobody can be asked: saves what is open. What can't be saved goes into a file
// of its own beside the safety copies, and the error log tells where it is.
void save_or_put_aside(const CanvasRegistry& registry, const QString& up_res_path);
