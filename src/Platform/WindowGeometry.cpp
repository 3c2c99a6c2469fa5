#include "Platform/WindowGeometry.h"

#include "Drawing/Screens.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int Automatic = OptionCode::AutomaticSize;
static_assert(Automatic == OptionCode::AutomaticMargin);

Point sizeOption(CellStyle const* style, WindowGeometryOptions const& options)
{
    return options.size == StyleOption::None ? Point{Automatic, Automatic}
                                             : GetCellStylePoint(style, options.size);
}

Rect marginsOption(CellStyle const* style, WindowGeometryOptions const& options)
{
    return options.margins == StyleOption::None ? Rect{Automatic, Automatic, Automatic, Automatic}
                                                : GetCellStyleRect(style, options.margins);
}

FixCoord wholePoints(FixCoord value)
{
    return value & ~(FixCoordsPerPoint - 1);
}

bool followsContent(int size)
{
    return size == OptionCode::FitSize || size == OptionCode::AllSize;
}

// One dimension of a window, of its default and of the screen.
struct Extent
{
    FixCoord now, standard, screen, fit;
};

// A fraction of the screen.
FixCoord scaled(ExprObject const* size, Extent const& extent, double otherwise)
{
    constexpr double LeastFraction = 0.01;
    if (!size || !size->hasHead("Scaled"))
        return size && size->isNumber() ? PointsToFixCoord(size->realValue()) : extent.standard;
    ExprObject const* const part = size->part(1);
    const double fraction = part && part->isNumber() ? part->realValue() : otherwise;
    return FixCoord(extent.screen * (fraction < 0 ? LeastFraction : fraction));
}

FixCoord wantedExtent(int size, Extent const& extent)
{
    constexpr double TinyPart = 0.2, SmallPart = 0.4, LargePart = 1.25;
    switch (size) {
    case Automatic:
        return extent.now;
    case OptionCode::FitSize:
    case OptionCode::AllSize:
        return extent.fit;
    case OptionCode::TinyMargin:
        return wholePoints(FixCoord(extent.standard * TinyPart));
    case OptionCode::SmallMargin:
        return wholePoints(FixCoord(extent.standard * SmallPart));
    case OptionCode::MediumMargin:
        return extent.standard;
    case OptionCode::LargeMargin:
        return std::min(wholePoints(FixCoord(extent.standard * LargePart)), extent.screen);
    default:
        return size;
    }
}

// The edges of the window and the screen along one axis, with the margins at both.
struct Axis
{
    FixCoord near, far;
    FixCoord screenNear, screenFar;
    int nearMargin, farMargin;
    bool isSizeAutomatic;

    void place()
    {
        const FixCoord length = far - near;
        if (nearMargin == Automatic && farMargin == Automatic) {
            near = screenNear + (screenFar - screenNear - length) / 2;
            far = near + length;
            return;
        }
        if (farMargin != Automatic) {
            far = screenFar - farMargin;
            near = far - length;
        }
        if (nearMargin != Automatic) {
            near = screenNear + nearMargin;
            if (farMargin == Automatic || !isSizeAutomatic)
                far = near + length;
        }
    }
};

Axis horizontal(Rect const& content, Rect const& screen, Rect const& margins, Point const& size)
{
    return {content.left, content.right, screen.left,        screen.right,
            margins.left, margins.right, size.x == Automatic};
}

Axis vertical(Rect const& content, Rect const& screen, Rect const& margins, Point const& size)
{
    return {content.top, content.bottom, screen.top,         screen.bottom,
            margins.top, margins.bottom, size.y == Automatic};
}

Point contentSize(Rect const& content, Point const& size, ExprObject const* written, Rect const& screen,
                  WindowMeasures const& measures)
{
    Point fit{content.width(), content.height()};
    if (measures.fit && (followsContent(size.x) || followsContent(size.y)))
        fit = measures.fit();
    const Rect standard = measures.defaultWindow.isEmpty() ? content : measures.defaultWindow;
    const Extent width{content.width(), standard.width(), screen.width(), fit.x};
    const Extent height{content.height(), standard.height(), screen.height(), fit.y};
    if (size.x == OptionCode::ScaledSize || size.y == OptionCode::ScaledSize) {
        constexpr double WidthPart = 0.35, HeightPart = 0.6;
        const bool isPair = written && written->isList() && written->length() == 2;
        return {scaled(isPair ? written->part(1) : written, width, WidthPart),
                scaled(isPair ? written->part(2) : written, height, HeightPart)};
    }
    return {wantedExtent(size.x, width), wantedExtent(size.y, height)};
}

// Of two automatic sides the one farther from its edge stays so.
void recordAxis(int& nearMargin, int& farMargin, FixCoord nearDistance, FixCoord farDistance,
                GeometryRecording const& recording)
{
    const bool isNearAutomatic = recording.forceMargins || nearMargin == Automatic;
    const bool isFarAutomatic = recording.forceMargins || farMargin == Automatic;
    const bool isNearFarther = std::abs(nearDistance) > std::abs(farDistance);
    nearMargin = isNearAutomatic && isNearFarther && !recording.numberBothSides ? Automatic : nearDistance;
    farMargin = isFarAutomatic && !isNearFarther && !recording.numberBothSides ? Automatic : farDistance;
}

}

bool IsFullScreenSize(CellStyle const* style, WindowGeometryOptions const& options)
{
    const Point size = sizeOption(style, options);
    return size.x == OptionCode::FullSize || size.y == OptionCode::FullSize;
}

Rect ComputeWindowRect(Rect const& content, CellStyle const* style, WindowGeometryOptions const& options,
                       WindowMeasures const& measures)
{
    const Rect screen = GetMainScreenBounds();
    const Point size = sizeOption(style, options);
    const Rect margins = marginsOption(style, options);
    if (IsFullScreenSize(style, options)) {
        // With an automatic side they only tell where the window stood before.
        const bool insetsAcross = margins.left != Automatic && margins.right != Automatic;
        const bool insetsDown = margins.top != Automatic && margins.bottom != Automatic;
        return {screen.left + (insetsAcross ? margins.left : 0), screen.top + (insetsDown ? margins.top : 0),
                screen.right - (insetsAcross ? margins.right : 0),
                screen.bottom - (insetsDown ? margins.bottom : 0)};
    }
    const OptionValue* const written =
        options.size == StyleOption::None ? nullptr : CellStyleOptionValue(style, options.size);
    const Point wanted = contentSize(content, size, written ? written->display() : nullptr, screen, measures);
    const Rect sized{content.left, content.top, content.left + wanted.x, content.top + wanted.y};
    Axis across = horizontal(sized, screen, margins, size), down = vertical(sized, screen, margins, size);
    across.place();
    down.place();
    const FixCoord above = std::max(screen.top - down.near, 0);
    return {wholePoints(across.near), wholePoints(down.near + above), wholePoints(across.far),
            wholePoints(down.far + above)};
}

Rect ReachablePlace(Rect place, Point leastSize)
{
    constexpr FixCoord most = 16'000 * FixCoordsPerPoint, caught = 40 * FixCoordsPerPoint;
    const Rect screen = GetScreenBoundsForRect(place);
    const FixCoord width = std::clamp(place.width(), leastSize.x, most),
                   height = std::clamp(place.height(), leastSize.y, most);
    place.left = std::clamp(place.left, screen.left + caught - width, screen.right - caught);
    place.top = std::clamp(place.top, screen.top, screen.bottom - caught);
    return {place.left, place.top, place.left + width, place.top + height};
}

CellStyle* SetWindowGeometryOptions(Rect const& content, CellStyle* style,
                                    WindowGeometryOptions const& options, GeometryRecording const& recording)
{
    if (options.size != StyleOption::None) {
        Point size = sizeOption(style, options);
        const auto keeps = [&](int value) {
            return !recording.forceSize && (value == Automatic || followsContent(value));
        };
        size = {keeps(size.x) ? size.x : content.width(), keeps(size.y) ? size.y : content.height()};
        if (recording.forceSize || size != sizeOption(style, options))
            style = SetCellStylePoint(style, options.size, size);
    }
    if (options.margins == StyleOption::None)
        return style;
    Rect margins = marginsOption(style, options);
    if (!recording.forceMargins && margins == Rect{Automatic, Automatic, Automatic, Automatic})
        return style;
    const Rect screen = GetMainScreenBounds();
    recordAxis(margins.left, margins.right, content.left - screen.left, screen.right - content.right,
               recording);
    recordAxis(margins.top, margins.bottom, content.top - screen.top, screen.bottom - content.bottom,
               recording);
    return SetCellStyleRect(style, options.margins, margins);
}
