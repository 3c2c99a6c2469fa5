#include "Notebook/View/Tooltip.h"

#include "Drawing/Screens.h"
#include "Notebook/Notebook.h"

#include <iterator>
#include <string_view>

namespace {

constexpr FixCoord Near = 8 * FixCoordsPerPoint, Far = 16 * FixCoordsPerPoint;

bool isNothing(ExprObject const* content)
{
    return !content || (content->isSymbol() && std::string_view(content->text()) == "None");
}

Rect rectAt(Point corner, Point size)
{
    return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

bool isInside(Rect const& rect, Rect const& screen)
{
    return rect.left >= screen.left && rect.top >= screen.top && rect.right <= screen.right &&
           rect.bottom <= screen.bottom;
}

Point wantedCorner(TooltipPlacement placement, Point anchor, Point size)
{
    const FixCoord left = anchor.x - size.x - Far, right = anchor.x + Far;
    const FixCoord above = anchor.y - size.y - Far, below = anchor.y + Far;
    constexpr int places[] = {0, 1, 2, 3, 4, 5, 6, 7, 2, 6, 7}; // the last ones stand like some before
    const auto number = std::size_t(placement);
    switch (number < std::size(places) ? places[number] : 0) {
    case 1:
        return {left, anchor.y - size.y / 2};
    case 2:
        return {right, anchor.y - size.y / 2};
    case 3:
        return {anchor.x + Near, above};
    case 4:
        return {left, below};
    case 5:
        return {left, above};
    case 6:
        return {right, below};
    case 7:
        return {right, above};
    default:
        return {anchor.x + Near, below};
    }
}

}

Point TooltipCorner(TooltipPlacement placement, Point anchor, Point size, Rect const& screen)
{
    Point corner = wantedCorner(placement, anchor, size);
    if (corner.x < screen.left)
        corner.x = anchor.x + Far;
    else if (corner.x + size.x > screen.right)
        corner.x = anchor.x - size.x - Far;
    if (corner.y < screen.top)
        corner.y = anchor.y + Far;
    else if (corner.y + size.y > screen.bottom)
        corner.y = anchor.y - size.y - Far;
    return isInside(rectAt(corner, size), screen) ? corner : Point{anchor.x + Near, anchor.y + Far};
}

Tooltip::Tooltip(Notebook& notebook) : notebook(notebook)
{}

void Tooltip::show(ExprObject const* next, Cell* around)
{
    if (isNothing(next)) {
        content = nullptr;
        placement = TooltipPlacement::None;
        if (popup)
            popup->setCell(nullptr, nullptr);
        return update();
    }
    content = ExprRef(next);
    if (!notebook)
        return;
    if (!popup)
        popup = CountedRef<PopupWindow>::make(*notebook);
    popup->setCell(MakePopupCell(*notebook, next), around);
    update();
}

void Tooltip::place(TooltipPlacement nextPlacement, Point nextAnchor)
{
    placement = nextPlacement;
    anchor = nextAnchor;
    update();
}

void Tooltip::update()
{
    if (!popup)
        return;
    if (!isShown())
        return popup->setVisible(false);
    const Rect screen = GetScreenBoundsForRect(rectAt(anchor, {FixCoordsPerPoint, FixCoordsPerPoint}));
    popup->showAt(TooltipCorner(placement, anchor, popup->size(), screen));
}
