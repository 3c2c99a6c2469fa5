// Text that can be read on a dark desktop, whatever a document brings. Its colours were chosen for white
// paper, and its light grounds stay, so each text is drawn as light or as dark as the ground behind it asks
// for.
#pragma once

#include "Foundation/Temporarily.h"
#include "Options/TypedColor.h"

struct Font;

// For the length of a block.
class LegibleTextScope
{
public:
    explicit LegibleTextScope(bool isOn);

private:
    Temporarily<bool> const setting;
};

// Smaller letters, in points, nobody reads.
constexpr double SmallestLegibleSize = 6;

// The font's colour as it is drawn now.
RGBColor ShownFontColor(Font const* font);

// The same hue, as light or dark as it takes to be read there.
RGBColor LegibleColor(RGBColor const& color, RGBColor const& ground);
// Whether lines and areas of that colour stand out.
bool IsSeenOn(RGBColor const& color, RGBColor const& ground);
// Whether white can be read there rather than black.
bool IsDarkGround(RGBColor const& ground);
