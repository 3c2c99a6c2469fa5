// While something is dragged beyond the edge of a notebook's window, the notebook scrolls: the faster, the
// further out the mouse is and the longer it stays there.
#pragma once

#include "Foundation/Geometry.h"

struct CellStyle;

struct AutoScrollSpeed
{
    double reach = 2;         // per point beyond the edge; the larger, the sooner the full speed comes
    double fraction = 0.1;    // of what shows, in a second
    double acceleration = 1;  // the full speed comes within about 1/acceleration seconds
    double longestStep = 0.4; // seconds that one step makes good after a pause
};
AutoScrollSpeed ReadAutoScrollSpeed(CellStyle const* notebookStyle);

class AutoScroll
{
public:
    explicit AutoScroll(AutoScrollSpeed const& speed) : speed(speed) {}

    // How far to scroll now that the mouse is there: whole points, right and down. Nothing scrolls in
    // `inner`.
    Point stepFor(Point mouse, Rect const& inner, double seconds);

private:
    struct Run
    {
        int direction = 0;
        double start = 0, last = 0;
        double rest = 0; // of a point, not scrolled yet

        FixCoord step(AutoScrollSpeed const& speed, FixCoord beyond, FixCoord extent, double seconds);
    };

    AutoScrollSpeed const speed;
    Run sideways, down;
};
