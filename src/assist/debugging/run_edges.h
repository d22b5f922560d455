#pragma once

#include <functional>

#include "analysis/runs/run_records.h"

class CanvasHost;
class CanvasScene;

// Brings the canvas of the file to the front in which the agent looks for a fault.
void open_cfg_target_scene(CanvasHost& host, const TraceTargets& targets,
                           const std::function<void(CanvasScene& cfg_target_scene)>& then);

// The run has told which lines call which functions. Where the first code of a function or class is
// such a line, this adds the way to it from the header.
void extend_runed_edges(const CanvasScene& cfg_target_scene, RunRecords& records);
