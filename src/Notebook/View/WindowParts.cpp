#include "Notebook/View/WindowParts.h"

#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopTheme.h"

#include <algorithm>

namespace {

constexpr FixCoord points(int count)
{
    return count * FixCoordsPerPoint;
}

constexpr FixCoord BarWidth = points(15), BottomHeight = points(24), StatusInset = points(8),
                   MagnificationWidth = points(76);

Rect takeTop(Rect& from, FixCoord height)
{
    Rect part = from;
    part.bottom = from.top = std::min(from.top + CeilToPoint(height), from.bottom);
    return part;
}

Rect takeLeft(Rect& from, FixCoord width)
{
    Rect part = from;
    part.right = from.left = std::min(from.left + width, from.right);
    return part;
}

}

bool HasWindowElement(CellStyle const* style, WindowElement element)
{
    return GetCellStyleKeywords<WindowElement>(style, StyleOption::WindowElements).has(element);
}

bool HasWindowBar(CellStyle const* style, WindowBar bar)
{
    return GetCellStyleKeywords<WindowBar>(style, StyleOption::WindowToolbars).has(bar);
}

WindowParts ComputeWindowParts(Rect const& window, CellStyle const* style, WindowContents const& contents)
{
    const auto has = [&](WindowElement element) { return HasWindowElement(style, element); };
    const bool hasSidewaysBar = has(WindowElement::HorizontalScrollBar) && contents.scrollsSideways;
    const bool hasStatus = has(WindowElement::StatusArea), hasPopUp = has(WindowElement::MagnificationPopUp);

    WindowParts parts;
    parts.cells = window;
    const FixCoord magnificationWidth = GrowWithLetters(MagnificationWidth);
    if (hasStatus || hasPopUp || hasSidewaysBar) {
        Rect bottom = window;
        bottom.top = parts.cells.bottom = std::max(
            window.bottom - (hasStatus || hasPopUp ? GrowWithLetters(BottomHeight) : BarWidth), window.top);
        if (hasStatus) {
            const FixCoord room = std::max(bottom.width() - (hasPopUp ? magnificationWidth : 0), 0);
            parts.status = takeLeft(bottom, hasSidewaysBar ? room / 4 * 3 : room); // its hints are sentences
        }
        parts.status.left = std::min(parts.status.left + StatusInset, parts.status.right);
        if (hasPopUp)
            parts.magnification = takeLeft(bottom, magnificationWidth);
        if (hasSidewaysBar)
            parts.horizontalBar = bottom;
    }
    parts.above = takeTop(parts.cells, std::min(contents.heightAbove, parts.cells.height() / 2));
    parts.dockedCells = takeTop(parts.cells, std::min(contents.dockedHeight, parts.cells.height() / 2));
    parts.ruler = takeTop(parts.cells, contents.rulerHeight);
    if (has(WindowElement::VerticalScrollBar)) {
        parts.verticalBar = parts.cells;
        parts.verticalBar.left = parts.cells.right = std::max(parts.cells.right - BarWidth, parts.cells.left);
    }
    return parts;
}
