#pragma once

#include "base/result.h"

// The writing end of a named pipe, for a program that recognises speech.

// Waits until somebody reads from the pipe, and gives its descriptor.
Result<int> open_fifo_nonblocking(const QString& fifo_path);
// All of it: waits while the pipe is full.
Result<> write_fifo_text(int fd, const QString& text);
