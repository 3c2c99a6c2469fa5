// Ovals that shrink towards the caret, one after the other, so that the eye finds it after a jump.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/System/CallbackTimer.h"

#include <deque>
#include <functional>
#include <optional>

class Graphics;
struct CellStyle;

// Runs on the main loop from its construction on, with the sizes and times of the style's
// CursorTrackerParameters. Its owner draws it over the content.
class FlashCursorTracker
{
public:
    using Invalidate = std::function<void(Rect const& area)>;

    FlashCursorTracker(Rect const& caret, double scale, CellStyle const* style, Invalidate invalidate);

    void draw(Graphics& graphics) const;

private:
    struct Oval
    {
        Rect bounds;
        double seconds;
    };

    void showFirst();

    Invalidate const invalidate;
    std::deque<Oval> ovals; // the first is shown
    std::optional<CallbackTimer> timer;
};
