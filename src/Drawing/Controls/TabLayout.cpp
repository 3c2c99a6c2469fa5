// Where the tabs of a tab view stand around its pane. Labels and content come in, everything else goes out.
#include "Drawing/Graphics.h"

#include <algorithm>

namespace {

constexpr FixCoord point = FixCoordsPerPoint;

bool isRow(TabInfo const& info)
{
    return info.placement == TabSide::Top || info.placement == TabSide::Bottom;
}

// In a row every tab is as tall as the largest ascent and descent; in a column every one is as wide as the
// widest label, which stands in its middle.
void evenOutLabels(TabInfo& info)
{
    Rect most = {};
    for (Rect const& label : info.labelRects) {
        most.top = std::min(most.top, label.top);
        most.bottom = std::max(most.bottom, label.bottom);
        most.right = std::max(most.right, label.width());
    }
    for (Rect& label : info.labelRects) {
        if (isRow(info)) {
            label.top = most.top;
            label.bottom = most.bottom;
        } else {
            label.left -= (most.width() - label.width()) / 2;
            label.right = label.left + most.width();
        }
    }
}

ButtonInfo buttonOfTab(TabInfo const& info, int index)
{
    ButtonInfo button;
    static_cast<ControlInfo&>(button) = info;
    button.kind = index == info.selectedTab ? ButtonKind::ActiveTab : ButtonKind::Tab;
    button.side = info.placement;
    button.tabIndex = index;
    button.tabCount = info.labelRects.getSize();
    button.pressed = info.pressed && index == info.pressedTab;
    button.hover = index == info.hoverTab;
    return button;
}

void moveTab(TabInfo& info, int index, FixCoord dx, FixCoord dy)
{
    info.labelOrigins[index].x += dx;
    info.labelOrigins[index].y += dy;
    OffsetRect(info.labelRects[index], dx, dy);
    OffsetRect(info.tabRects[index], dx, dy);
}

// A place along an edge from 0 to `room`.
FixCoord alignedOffset(Alignment alignment, FixCoord room)
{
    if (alignment == Alignment::Left || alignment == Alignment::Top || alignment == Alignment::Automatic)
        return 0;
    return alignment == Alignment::Right || alignment == Alignment::Bottom ? room : room / 2;
}

void layOutPane(TabInfo& info)
{
    info.frameRect = info.paneRect;
    InsetRect(info.frameRect, -4 * point, -4 * point);
    info.bounds = info.frameRect;
}

// Stands the row at its side of the frame, which it overlaps by one point.
void placeTabs(TabInfo& info, FixCoord rowLength)
{
    Rect const& frame = info.frameRect;
    for (int i = 0; i < info.tabRects.getSize(); ++i) {
        const Rect tab = info.tabRects[i];
        const FixCoord alongRow = frame.left + alignedOffset(info.alignment, frame.width() - rowLength);
        const FixCoord alongColumn = frame.top + alignedOffset(info.alignment, frame.height() - rowLength);
        switch (info.placement) {
        case TabSide::Top:
            moveTab(info, i, alongRow, frame.top + point - tab.bottom);
            break;
        case TabSide::Bottom:
            moveTab(info, i, alongRow, frame.bottom - point - tab.top);
            break;
        case TabSide::Left:
            moveTab(info, i, frame.left + point - tab.right, alongColumn);
            break;
        case TabSide::Right:
            moveTab(info, i, frame.right - point - tab.left, alongColumn);
        }
    }
}

}

void Graphics::layOutTabs(TabInfo& info)
{
    evenOutLabels(info);
    info.tabRects.removeAll();
    FixCoord rowLength = 0;
    for (int i = 0; i < info.labelRects.getSize(); ++i) {
        ButtonInfo button = buttonOfTab(info, i);
        button.bounds = info.labelRects[i];
        const Rect tab = buttonFrameRectFromContent(button);
        info.tabRects.add(tab);
        if (isRow(info))
            moveTab(info, i, rowLength - tab.left, 0);
        else
            moveTab(info, i, 0, rowLength - tab.top);
        rowLength += isRow(info) ? tab.width() : tab.height();
    }

    info.paneRect = info.contentRect;
    layOutPane(info);
    const FixCoord missing = rowLength - (isRow(info) ? info.frameRect.width() : info.frameRect.height());
    if (missing > 0)
        for (Rect* rect : {&info.paneRect, &info.frameRect, &info.bounds}) {
            if (isRow(info)) {
                rect->left -= missing / 2;
                rect->right += missing - missing / 2;
            } else {
                rect->bottom += missing;
            }
        }
    placeTabs(info, rowLength);
    for (Rect const& tab : info.tabRects)
        info.bounds.unionWith(tab);
}

// The selected tab comes last, so that it covers the frame and its neighbours.
void Graphics::drawTabs(TabInfo const& info, FixCoord dx, FixCoord dy)
{
    TabPaneInfo pane;
    static_cast<ControlInfo&>(pane) = info;
    pane.bounds = info.frameRect;
    OffsetRect(pane.bounds, dx, dy);
    pane.side = info.placement;
    drawControl(pane);
    const auto drawTab = [&](int index) {
        ButtonInfo button = buttonOfTab(info, index);
        button.bounds = info.tabRects[index];
        OffsetRect(button.bounds, dx, dy);
        drawControl(button);
    };
    for (int i = 0; i < info.tabRects.getSize(); ++i)
        if (i != info.selectedTab)
            drawTab(i);
    if (info.selectedTab >= 0 && info.selectedTab < info.tabRects.getSize())
        drawTab(info.selectedTab);
}
