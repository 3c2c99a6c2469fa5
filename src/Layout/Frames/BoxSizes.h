// Sizes and margins as options give them: numbers, and names that stand for some.
#pragma once

#include "Boxes/Box.h"

// In points.
struct NamedSizes
{
    double tiny = 70, small = 100, medium = 200, large = 400;
};

// The size that ImageSize asks for. Where that is Automatic the content decides, and where it is a range,
// from the least to the other length.
struct ImageSize
{
    FixCoord width = 0, height = 0;
    FixCoord leastWidth = 0, leastHeight = 0;
    bool isWidthAutomatic = true, isHeightAutomatic = true;
};
// Full is all that the extent offers. Lengths in points are scaled by the factor.
ImageSize ResolveImageSizeOption(OptionValue const& option, FormatLimits const& available, double scale = 1,
                                 NamedSizes const& names = {});

// Each side of a value in sixteenths of a point, in which names have codes.
Rect ResolveMargins(Rect const& margins, FixCoord automatic = 0);
// What is left inside of the margins.
FormatLimits ExtentWithin(FormatLimits const& extent, Rect const& margins);
