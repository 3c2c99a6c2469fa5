// Highlights the partner of a bracket just typed, for a moment or until something else happens.
#pragma once

#include "Editing/Selection.h"
#include "Foundation/System/NTimer.h"

#include <functional>
#include <optional>

class NGraphics;

class DelimiterFlash
{
public:
    // When the caret stands behind a bracket that has one, and the style at it asks for flashes. `isOver` is
    // called on the main loop when the time has come to end it.
    void start(Selection const& caret, sCellStyle const* style, std::function<void()> isOver);
    void end();
    bool isShown() const { return partner.has_value(); }
    // While the content is drawn.
    void draw(NGraphics& graphics) const;

private:
    std::optional<Selection> partner;
    std::optional<NCallbackTimer> timer;
};
