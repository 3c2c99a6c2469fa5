// Buttons in a row that belong together; each runs a command.
#pragma once

#include "Platform/Commands.h"
#include "Platform/DesktopView.h"
#include "Platform/Menus/DesktopIcon.h"

#include <span>
#include <vector>

class QToolButton;

class DesktopSegmentedView final : public DesktopView
{
public:
    struct Segment
    {
        String label;
        CommandRecord record;
        CountedRef<DesktopIcon> icon{};
        bool isEnabled = true;
        bool isMarked = false;
    };

    DesktopSegmentedView(DesktopWindow* window, Rect const& frame, std::span<const Segment> segments);

    // These count from 0.
    void setSegmentEnabled(int index, bool enabled);
    void setSegmentMarked(int index, bool marked);

private:
    std::vector<QToolButton*> buttons_;
};
