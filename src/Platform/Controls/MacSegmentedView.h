// Buttons in a row that belong together; each runs a command.
#pragma once

#include "Platform/Commands.h"
#include "Platform/MacView.h"
#include "Platform/Menus/MacIcon.h"

#include <span>
#include <vector>

class QToolButton;

class MacSegmentedView final : public MacView
{
public:
    struct Segment
    {
        NString label;
        MenuCommandRecord record;
        FERef<MacIcon> icon{};
        bool isEnabled = true;
        bool isMarked = false;
    };

    MacSegmentedView(MacWindow* window, NRect const& frame, std::span<const Segment> segments);

    // These count from 0.
    void setSegmentEnabled(int index, bool enabled);
    void setSegmentMarked(int index, bool marked);

private:
    std::vector<QToolButton*> buttons_;
};
