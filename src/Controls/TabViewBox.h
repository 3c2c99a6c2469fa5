// One of several panes behind a row of tabs, which choose it.
#pragma once

#include "Controls/PaneSelectorBox.h"

class TabViewBox final : public ConcreteBox<TabViewBox, MultiviewBox>
{
public:
    using ConcreteBox::ConcreteBox;
    TabViewBox(TabViewBox const& other);

    static BoxSlot read(BoxArguments& arguments);

    // In the coordinates of the box; -1 for none.
    int tabAt(Point point) const;
    void pressTab(int tab);
    ControlForReaders forReaders() const override;
    bool takesClickAt(Point point) const override { return tabAt(point) >= 0; }
    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    void hoverAt(Point point) override;
    bool doKeyAction(KeyAction key) override;

    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    void drawSigns(int x, int y, DrawingWalk& data) const override;
    void markStylesInUse() const override;

protected:
    void measureContent(ControlFrame& frame) override;
    ButtonKind frameKind() const override { return ButtonKind::Framed; }
    Rect frameBorder() const override { return EmptyRect; } // it is known with the labels
    ExprRef paneExpression(int index) const override;

private:
    // Of the pane that shows; null for none.
    Box const* currentLabel() const;
    void describeTabs();
    void layOutLabels(ControlFrame& frame);
    Point placeOfTabs() const;

    std::vector<BoxSlot> labels;
    TabInfo tabs; // around the pane at its own place; see placeOfTabs
    int pressedTab = -1, hoveredTab = -1;
};
