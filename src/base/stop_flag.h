#pragma once

#include <atomic>

// Set when nobody wants a piece of work any more. Whoever does it looks at the flag often, and
// gives back an error without words.
using StopFlag = std::atomic<bool>;

inline const StopFlag never_stopped{false};
