#pragma once

class QMainWindow;

// The window grows when a new pane beside the code would leave too little to it, as far as the
// screen has room.
void keep_width_for_code(QMainWindow& window, int code_width, int pane_width);
