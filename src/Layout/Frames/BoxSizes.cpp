#include "Layout/Frames/BoxSizes.h"

#include "Layout/Formulas/FormulaParts.h"

#include <algorithm>

namespace {

bool isName(double size)
{
    return size < 0;
}

double pointsOf(double size, NamedSizes const& names)
{
    if (!isName(size))
        return size;
    if (size == OptionCode::ImageTiny)
        return names.tiny;
    if (size == OptionCode::ImageSmall)
        return names.small;
    return size == OptionCode::ImageLarge ? names.large : names.medium;
}

// One dimension; false when the content decides.
bool resolveLength(double size, FixCoord available, double scale, NamedSizes const& names, FixCoord& length)
{
    const bool isFull = size == OptionCode::ImageFull;
    if (size == OptionCode::Automatic || size == OptionCode::ImageAll ||
        (isFull && available >= UnboundedWidth))
        return false;
    length = isFull ? available : RoundedLength(pointsOf(size, names) * scale * FixCoordsPerPoint);
    return true;
}

// What is no length is stored as a code below this.
constexpr FixCoord LeastLength = -31000;

FixCoord resolveMargin(FixCoord margin, FixCoord automatic)
{
    switch (margin) {
    case OptionCode::NoMargin:
        return 0;
    case OptionCode::AutomaticMargin:
        return automatic;
    case OptionCode::TinyMargin:
        return 1 * FixCoordsPerPoint;
    case OptionCode::SmallMargin:
        return 2 * FixCoordsPerPoint;
    case OptionCode::MediumMargin:
        return 3 * FixCoordsPerPoint;
    case OptionCode::LargeMargin:
        return 7 * FixCoordsPerPoint;
    default:
        return margin < LeastLength ? 0 : RoundedLength(margin);
    }
}

}

ImageSize ResolveImageSizeOption(OptionValue const& option, FormatLimits const& available, double scale,
                                 NamedSizes const& names)
{
    // {least width, width, least height, height}
    double const* const sizes = option.doubleValues();
    const bool isWidthRange = sizes[0] != sizes[1], isHeightRange = sizes[2] != sizes[3];
    double width = sizes[1], height = sizes[3];
    // A name for one dimension is one for both.
    if (isName(width) && height == OptionCode::Automatic)
        height = width;
    else if (isName(height) && width == OptionCode::Automatic)
        width = height;
    ImageSize size;
    size.isWidthAutomatic = !resolveLength(width, available.width, scale, names, size.width);
    size.isHeightAutomatic = !resolveLength(height, available.height, scale, names, size.height);
    size.leastWidth = size.width;
    size.leastHeight = size.height;
    if (isWidthRange && !resolveLength(sizes[0], available.width, scale, names, size.leastWidth))
        size.leastWidth = 0;
    if (isHeightRange && !resolveLength(sizes[2], available.height, scale, names, size.leastHeight))
        size.leastHeight = 0;
    return size;
}

Rect ResolveMargins(Rect const& margins, FixCoord automatic)
{
    return {resolveMargin(margins.left, automatic), resolveMargin(margins.top, automatic),
            resolveMargin(margins.right, automatic), resolveMargin(margins.bottom, automatic)};
}

FormatLimits ExtentWithin(FormatLimits const& extent, Rect const& margins)
{
    const auto within = [](FixCoord length, FixCoord taken) {
        return length >= UnboundedWidth ? length : std::max(length - taken, FixCoordsPerPoint);
    };
    return {extent.breaksLines, within(extent.width, margins.left + margins.right),
            within(extent.height, margins.top + margins.bottom)};
}
