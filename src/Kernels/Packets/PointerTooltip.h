// What a kernel has to say wherever the mouse is. It goes with the kernel.
#pragma once

#include "Platform/CoordinateTooltip.h"

class PointerTooltip
{
public:
    PointerTooltip() = default;
    ~PointerTooltip()
    {
        if (isShown)
            SetCoordinateTooltip(nullptr);
    }
    PointerTooltip(PointerTooltip const&) = delete;
    PointerTooltip& operator=(PointerTooltip const&) = delete;

    // The symbol None takes it away.
    void show(ExprRef const& content, TooltipPlacement side)
    {
        isShown = !content->isSymbol() || std::string_view(content->text()) != "None";
        SetCoordinateTooltip(isShown ? content : ExprRef());
        SetCoordinateTooltipPlacement(side);
    }

private:
    bool isShown = false;
};
