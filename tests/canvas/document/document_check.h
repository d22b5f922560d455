#pragma once

#include "canvas/document/canvas_document.h"

// What is wrong with a document, or nothing: its lines, houses and places must be those that
// loading its text gives with the columns that the user has made, and everything must point to
// where it stands.
QString fault_of(const CanvasDocument& document);
