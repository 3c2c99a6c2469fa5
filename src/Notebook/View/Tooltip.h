// What a notebook tells about a place in it, in a small window beside that place.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"
#include "Notebook/View/PopupWindow.h"
#include "Platform/CoordinateTooltip.h"

// Where a tooltip of that size stands beside the point, all on the desktop: on another side where the screen
// ends.
Point TooltipCorner(TooltipPlacement placement, Point anchor, Point size, Rect const& screen);

class Tooltip
{
public:
    explicit Tooltip(Notebook& notebook);

    // Null, or the symbol None, takes it away. The cell that it belongs to gives it its style.
    void show(ExprObject const* content, Cell* around = nullptr);
    // On the desktop. None only hides it: with another placement the same shows again.
    void place(TooltipPlacement placement, Point anchor);

    bool isShown() const { return content && placement != TooltipPlacement::None; }

private:
    void update();

    LiveRef<Notebook> const notebook;
    ExprRef content;
    TooltipPlacement placement = TooltipPlacement::None;
    Point anchor;
    CountedRef<PopupWindow> popup; // made when there is something to show
};
