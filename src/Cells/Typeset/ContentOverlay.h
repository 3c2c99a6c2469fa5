// What shows over the content of a cell while the mouse does something there: the frame that selects, an
// element that is being drawn. There is one mouse, so there is one at a time.
#pragma once

#include "Foundation/LiveRef.h"

#include <functional>

class Graphics;
struct Cell;

class ContentOverlay
{
public:
    using Draw = std::function<void(Graphics&)>;

    // In the coordinates of the cell's content, as long as it lives.
    ContentOverlay(Cell& cell, Draw draw);
    ~ContentOverlay();
    ContentOverlay(ContentOverlay const&) = delete;
    ContentOverlay& operator=(ContentOverlay const&) = delete;

    // What the function draws looks different now.
    void changed() const;
    static void drawOver(Cell const& cell, Graphics& graphics);

private:
    LiveRef<Cell> const cell;
    Draw const draw;
};
