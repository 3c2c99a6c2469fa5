// The triangle beside a group's first cell that opens and closes it, where ShowGroupOpener asks for one.
#pragma once

class Graphics;
struct Cell;

void DrawGroupOpener(Graphics& graphics, Cell const& cell);
// While the mouse is held down on it; null when it is on none.
void SetPressedGroupOpener(Cell* cell);
