// Ovals that shrink towards the caret, one after the other, so that the eye finds it after a jump.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/System/NTimer.h"

#include <deque>
#include <functional>
#include <optional>

class NGraphics;
struct sCellStyle;

// Runs on the main loop from its construction on, with the sizes and times of the style's
// CursorTrackerParameters. Its owner draws it over the content.
class FlashCursorTracker
{
public:
    using Invalidate = std::function<void(NRect const& area)>;

    FlashCursorTracker(NRect const& caret, double scale, sCellStyle const* style, Invalidate invalidate);

    void draw(NGraphics& graphics) const;

private:
    struct Oval
    {
        NRect bounds;
        double seconds;
    };

    void showFirst();

    Invalidate const invalidate;
    std::deque<Oval> ovals; // the first is shown
    std::optional<NCallbackTimer> timer;
};
