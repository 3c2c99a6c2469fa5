// What a notebook tells about a place in it, in a small window beside that place.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"
#include "Notebook/View/PopupWindow.h"
#include "Platform/CoordinateTooltip.h"

// Where a tooltip of that size stands beside the point, all on the desktop: on another side where the screen
// ends.
NPoint TooltipCorner(TooltipPlacement placement, NPoint anchor, NPoint size, NRect const& screen);

class Tooltip
{
public:
    explicit Tooltip(Notebook& notebook);

    // Null, or the symbol None, takes it away. The cell that it belongs to gives it its style.
    void show(ExprObject const* content, cellRecord* around = nullptr);
    // On the desktop. None only hides it: with another placement the same shows again.
    void place(TooltipPlacement placement, NPoint anchor);

    bool isShown() const { return content && placement != TooltipPlacement::None; }

private:
    void update();

    LiveRef<Notebook> const notebook;
    ExprRef content;
    TooltipPlacement placement = TooltipPlacement::None;
    NPoint anchor;
    FERef<PopupWindow> popup; // made when there is something to show
};
