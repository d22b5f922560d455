#pragma once

#include <QStringList>

class CanvasDocument;

// How the user has arranged the houses of a file, as far as it differs from the usual: lines of
// fields between tabs that go into the state file of the canvas. The first line is the path of the
// Python file, since two files can share a state file.
QStringList structure_output(const CanvasDocument& document, const QString& python_path);

// The lines of a state file, none when it belongs to another Python file or holds something else.
QStringList structure_list_readin(const QString& path, const QString& python_path);
// Arranges the houses as the lines say. What no longer fits the file is passed over.
void apply_structure(CanvasDocument& document, const QStringList& structure_list);
