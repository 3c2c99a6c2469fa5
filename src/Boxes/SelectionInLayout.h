// A layout may put another content into a box. Whoever works in the formula goes on where he was.
#pragma once

#include "Boxes/FormatPass.h"
#include "Editing/Selection.h"

#include <algorithm>

// The content that begins at that character had so many, and has so many now.
inline void KeepSelection(FormatPass const& info, int start, int before, int after)
{
    if (!info.selection || before == after)
        return;
    info.selection->segments.mapEnds([=](int place) {
        return place >= start + before ? place + after - before : std::min(place, start + after);
    });
}
