// What shows over the content of a cell while the mouse does something there: the frame that selects, an
// element that is being drawn. There is one mouse, so there is one at a time.
#pragma once

#include "Foundation/LiveRef.h"

#include <functional>

class NGraphics;
struct cellRecord;

class ContentOverlay
{
public:
    using Draw = std::function<void(NGraphics&)>;

    // In the coordinates of the cell's content, as long as it lives.
    ContentOverlay(cellRecord& cell, Draw draw);
    ~ContentOverlay();
    ContentOverlay(ContentOverlay const&) = delete;
    ContentOverlay& operator=(ContentOverlay const&) = delete;

    // It looks different now.
    void changed() const;
    static void drawOver(cellRecord const& cell, NGraphics& graphics);

private:
    LiveRef<cellRecord> const cell;
    Draw const draw;
};
