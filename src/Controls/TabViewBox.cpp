#include "Controls/TabViewBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Reading/BoxReader.h"
#include "Controls/ControlFrame.h"
#include "Controls/ControlPress.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"

#include <algorithm>
#include <cmath>

namespace {

class TabPress final : public ControlPress
{
public:
    TabPress(TabViewBox& view, ControlPoint const& at) : view(view), tab(view.tabAt(at.point))
    {
        view.pressTab(tab);
    }
    void dragTo(ControlPoint const& at) override { view.pressTab(view.tabAt(at.point) == tab ? tab : -1); }
    void release(ControlPoint const& at) override
    {
        view.pressTab(-1);
        if (view.tabAt(at.point) == tab)
            view.setValue(view.entries()[std::size_t(tab)].value);
    }

private:
    TabViewBox& view;
    int const tab;
};

TabSide sideOf(double placement)
{
    const auto side = Alignment(std::lround(std::clamp(placement, -10.0, 10.0)));
    return side == Alignment::Left     ? TabSide::Left
           : side == Alignment::Right  ? TabSide::Right
           : side == Alignment::Bottom ? TabSide::Bottom
                                       : TabSide::Top;
}

}

TabViewBox::TabViewBox(TabViewBox const& other) : ConcreteBox(other), tabs(other.tabs)
{
    for (BoxSlot const& label : other.labels)
        labels.push_back(label->clone());
}

BoxSlot TabViewBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    auto view = std::make_unique<TabViewBox>(arguments.type().number, nullptr);
    const ExprRef panes = arguments.readExpr();
    if (!panes->isList())
        BoxArguments::fail(TextResource::METabViewBoxMissingSpecifierList);
    for (int i = 1; i <= panes->length(); ++i) {
        ExprObject const* const pane = panes->part(i);
        if (!pane->isList())
            BoxArguments::fail(TextResource::METabViewBoxViewSpecifierNotList);
        if (pane->length() != 2)
            BoxArguments::fail(TextResource::METabViewBoxViewSpecifierBadLength, 2);
        if (!pane->part(2)->isRule())
            BoxArguments::fail(TextResource::METabViewBoxBadLabelBox, 0);
        view->addEntry(
            MakeFunctionExpr(pane->part(2)->head(), ExprRef(pane->part(1)), ExprRef(pane->part(2, 2))).get());
        BoxSlot label = BoxFromExpression(pane->part(2, 1));
        view->labels.push_back(label ? std::move(label) : MakePlaceholder());
    }
    view->readValueAndLabel(arguments, TextResource::METabViewBoxMissingValue);
    return view;
}

// {value, label -> pane}
ExprRef TabViewBox::paneExpression(int index) const
{
    const ExprRef rule = entryExpression(index);
    const ExprRef label = ExpressionFromBox(*labels[std::size_t(index)]);
    return MakeListExpr(ExprRef(rule->part(1)),
                        MakeFunctionExpr(rule->head(), label, ExprRef(rule->part(2))));
}

// Clicks.

int TabViewBox::tabAt(Point point) const
{
    const Point place = placeOfTabs();
    for (int i = 0; i < tabs.tabRects.getSize(); ++i)
        if (tabs.tabRects[i].contains({point.x - place.x, point.y - place.y}))
            return i;
    return -1;
}

std::unique_ptr<ControlPress> TabViewBox::press(ControlPoint const& at)
{
    return std::make_unique<TabPress>(*this, at);
}

void TabViewBox::pressTab(int tab)
{
    if (std::exchange(pressedTab, tab) != tab)
        redraw();
}

Box const* TabViewBox::currentLabel() const
{
    const int current = currentIndex();
    return current >= 0 && std::size_t(current) < labels.size() ? labels[std::size_t(current)].get()
                                                                : nullptr;
}

ControlForReaders TabViewBox::forReaders() const
{
    ControlForReaders told = toldAs(ReadableControl::Role::Tabs);
    for (BoxSlot const& label : labels)
        told.name.push_back(label.get());
    told.value = currentLabel();
    told.holdsControls = true;
    return told;
}

void TabViewBox::hoverAt(Point point)
{
    const int tab = tabAt(point);
    if (std::exchange(hoveredTab, tab) != tab)
        redraw();
}

bool TabViewBox::doKeyAction(KeyAction key)
{
    if (!entries().empty())
        setValue(
            entries()[std::size_t(nextIndex(key == KeyAction::Left || key == KeyAction::Up ? -1 : 1))].value);
    return true;
}

// Layout.

CellStyle* TabViewBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    return StyleOnGround(style, option(ControlOption::Background).colorValue());
}

void TabViewBox::layOutLabels(ControlFrame& frame)
{
    FormatPass hidden(frame.info(), FormatPass::Outline{});
    hidden.handed.extent = frame.contentExtent();
    EvaluationContext context(frame.info().place.at(*this));
    CellStyle* const style = ResolveLabelStyle(*this, childStyle(frame.style(), 0, &hidden), context);
    for (BoxSlot& label : labels) {
        label->parent = this;
        label->format(label, style, frame.offset(), &hidden);
        LineWrapIfNeeded(label, &hidden);
        label->parent = this;
    }
}

void TabViewBox::describeTabs()
{
    tabs = {};
    describe(tabs, EmptyRect);
    tabs.pressed = tabs.hover = false;
    tabs.selectedTab = currentIndex();
    const FloatPoint placement =
        optionValues()->option(CommandOrOption::TabViewBoxOptionsControlPlacement)->doublePairValue();
    tabs.placement = sideOf(placement.x);
    const bool isPlace = placement.y >= -2 && placement.y <= 5;
    tabs.alignment = isPlace ? Alignment(std::lround(placement.y)) : Alignment::Automatic;
    for (BoxSlot const& label : labels) {
        const Rect bounds = ContentBounds(*label);
        tabs.labelRects.add(bounds);
        tabs.labelOrigins.add({});
    }
}

// The pane is at least as wide as the row of tabs.
void TabViewBox::measureContent(ControlFrame& frame)
{
    layOutLabels(frame);
    MultiviewBox::measureContent(frame);
    describeTabs();
    const Rect inside = frameMargins();
    tabs.contentRect = {-inside.left, -ascent - inside.top, width + inside.right, descent + inside.bottom};
    ControlMeasures().layOutTabs(tabs);
    width = tabs.paneRect.width() - inside.left - inside.right;
    const FixCoord height = tabs.paneRect.height() - inside.top - inside.bottom;
    descent = height - ascent;
    frame.setBorder({tabs.paneRect.left + inside.left - tabs.bounds.left,
                     tabs.paneRect.top + inside.top - tabs.bounds.top,
                     tabs.bounds.right - tabs.paneRect.right + inside.right,
                     tabs.bounds.bottom - tabs.paneRect.bottom + inside.bottom});
}

Point TabViewBox::placeOfTabs() const
{
    return {frameRect.left - tabs.bounds.left, frameRect.top - tabs.bounds.top};
}

// Drawing.

void TabViewBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    TabInfo shown = tabs;
    shown.pressed = pressedTab >= 0;
    shown.pressedTab = pressedTab;
    shown.hoverTab = isHovered() ? hoveredTab : -1;
    const Point place = placeOfTabs();
    data.graphics.drawTabs(shown, x + place.x, y + place.y);
    for (int i = 0; i < shown.labelOrigins.getSize(); ++i) {
        Box& label = *labels[std::size_t(i)];
        const Point origin = shown.labelOrigins[i];
        if (!IsPlaceholder(label))
            label.draw(x + place.x + origin.x, y + place.y + origin.y, 0, data);
    }
}

void TabViewBox::markStylesInUse() const
{
    MultiviewBox::markStylesInUse();
    for (BoxSlot const& label : labels)
        MarkBoxStylesInUse(*label);
}
