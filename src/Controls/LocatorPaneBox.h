// Points that are dragged over some content. Where that holds a plot, they have its coordinates.
// LocatorAutoCreate lets a click make one where there is none, and take it away where there is one.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxStyles.h"
#include "Controls/ChildedControlBox.h"
#include "Controls/KeySteps.h"
#include "Controls/PointRanges.h"

class BoxArguments;
class GraphEditRootBox;

class LocatorPaneBox final : public ConcreteBox<LocatorPaneBox, ChildedControlBox>
{
public:
    LocatorPaneBox(BoxTypeNumber number, BoxMetaclassRef metaclass);
    LocatorPaneBox(LocatorPaneBox const& other);

    static BoxSlot read(BoxArguments& arguments);

    // Points are counted from 1.
    int pointCount() const;
    // Without one of its own a point may go wherever the plot in the content does.
    PointRange rangeOf(int point) const;
    // Over which the range is spread: where it lies in the plot, or the whole pane.
    NRect areaOf(int point) const;
    NPoint placeOf(int point) const;
    // The nearest one; with `isExact` only one whose sign is there. 0 for none.
    int pointNear(NPoint place, bool isExact) const;
    // Of several the one that the keys move is marked; empty for a single one.
    NRect boundsOfKeyPoint() const;
    ExprRef valueWith(int point, ExprRef const& pair) const;
    ExprRef valueWithout(int point) const;
    bool createsPoints(unsigned modifiers) const;
    bool takesNearestAgain() const;
    ExprObject const* exclusions() const
    {
        return metaclass()->indexedOption(LocatorPaneBoxOption::Exclusions)->value();
    }

    ExprRef shownValue() const override;
    bool hasPairs() const override { return true; }
    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    void drawOverlay(int x, int y, int position, DrawData& data) const override;
    void markStylesInUse() const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    void measureContent(ControlFrame& frame) override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    FloatPoint linePosition() const override { return {BoxAlignment::Baseline, BoxAlignment::Baseline}; }

private:
    // The one whose coordinates the points have; null without.
    GraphEditRootBox const* graphic() const;
    void makeSigns();
    Box* signOf(int point) const;

    ExprRef lastArgument; // kept for whoever wrote it
    int keyPoint = 1;     // that the keys move
    KeySteps<FloatPoint> keySteps;

    std::vector<BoxSlot> signs; // one for each point; the last serves the others; null for none
    ExprRef shownAppearance;
    bool isShownEnabled = true;
};
