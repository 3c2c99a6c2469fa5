// Points that are dragged over some content. Where that holds a plot, they have its coordinates.
// LocatorAutoCreate lets a click make one where there is none, and take it away where there is one.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxStyles.h"
#include "Controls/ControlWithContent.h"
#include "Controls/KeySteps.h"
#include "Controls/PointRanges.h"

class BoxArguments;
class GraphicRoot;

class LocatorPaneBox final : public ConcreteBox<LocatorPaneBox, ControlWithContent>
{
public:
    LocatorPaneBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    LocatorPaneBox(LocatorPaneBox const& other);

    static BoxSlot read(BoxArguments& arguments);

    // Points are counted from 1.
    int pointCount() const;
    // Without one of its own a point may go wherever the plot in the content does.
    PointRange rangeOf(int point) const;
    // Over which the range is spread: where it lies in the plot, or the whole pane.
    Rect areaOf(int point) const;
    Point placeOf(int point) const;
    // The nearest one; with `isExact` only one whose marker is there. 0 for none.
    int pointNear(Point place, bool isExact) const;
    // Of several the one that the keys move is marked; empty for a single one.
    Rect boundsOfKeyPoint() const;
    ExprRef valueWith(int point, ExprRef const& pair) const;
    ExprRef valueWithout(int point) const;
    bool createsPoints(unsigned modifiers) const;
    bool takesNearestAgain() const;
    ExprObject const* exclusions() const
    {
        return optionValues()->indexedOption(LocatorPaneBoxOption::Exclusions)->value();
    }

    ExprRef shownValue() const override;
    bool takesAnswers() const override { return true; }
    bool hasPairs() const override { return true; }
    ControlForReaders forReaders() const override;
    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    void drawOverlay(int x, int y, int position, DrawingWalk& data) const override;
    void markStylesInUse() const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    void measureContent(ControlFrame& frame) override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    FloatPoint linePosition() const override
    {
        constexpr double baseline = double(BaselinePosition::Baseline);
        return {baseline, baseline};
    }

private:
    // The one whose coordinates the points have; null without.
    GraphicRoot const* graphic() const;
    void makeMarkers();
    Box* markerOf(int point) const;

    ExprRef lastArgument; // kept for whoever wrote it
    int keyPoint = 1;     // that the keys move
    KeySteps<FloatPoint> keySteps;

    std::vector<BoxSlot> markers; // one for each point; the last serves the others; null for none
    ExprRef shownAppearance;
    bool isShownEnabled = true;
};
