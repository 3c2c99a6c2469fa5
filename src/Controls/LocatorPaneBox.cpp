#include "Controls/LocatorPaneBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/Reading/BoxReader.h"
#include "Controls/ControlFrame.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Graphics/GraphicRoot.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <cmath>

namespace {

double fraction(FixCoord distance, FixCoord length)
{
    return length > 0 ? double(distance) / length : 0.0;
}

FloatPoint fractionsAt(Rect const& area, Point place)
{
    return {fraction(place.x - area.left, area.width()), 1 - fraction(place.y - area.top, area.height())};
}

class LocatorPress final : public ControlPress
{
public:
    LocatorPress(LocatorPaneBox& pane, int point) : pane(pane), point(point) {}
    ~LocatorPress() override
    {
        if (hasSent)
            SetControlDraggingFlag(false);
    }

    void dragTo(ControlPoint const& at) override
    {
        const FloatPoint pointed = valueAt(at);
        if (pointed == last)
            return;
        const ChangePhase phase = hasSent ? ChangePhase::Drag : ChangePhase::Start;
        send(pointed, phase);
        if (phase == ChangePhase::Drag && !pane.takesNearestAgain())
            return;
        if (const int nearest = pane.pointNear(at.point, pane.createsPoints(at.modifiers)))
            point = nearest;
    }
    void release(ControlPoint const& at) override
    {
        dragTo(at);
        if (hasSent)
            send(last, ChangePhase::End);
    }

private:
    void send(FloatPoint const& pointed, ChangePhase phase)
    {
        last = pointed;
        hasSent = true;
        pane.setValue(pane.valueWith(point, pane.rangeOf(point).expression(pointed)), phase);
    }

    FloatPoint valueAt(ControlPoint const& at)
    {
        const Rect area = pane.areaOf(point);
        const PointRange range = pane.rangeOf(point);
        return drag.follow(at, area, range, range.at(fractionsAt(area, at.point)),
                           PointIn(pane.value()->value(), point, range), pane.exclusions());
    }

    LocatorPaneBox& pane;
    int point;
    bool hasSent = false;
    FloatPoint last = {std::nan(""), 0};
    PointDrag drag;
};

// The first one anywhere in the box.
Box const* firstGraphic(Box const& box)
{
    if (box.is(BoxTypeNumber::GraphicsBox) && AsGraphicElement(&box))
        return &box;
    for (BoxSlot const& child : box.children())
        if (Box const* const found = child ? firstGraphic(*child) : nullptr)
            return found;
    return nullptr;
}

// The box, if it shows nothing but a graphic.
Box const* graphicItself(Box const& box)
{
    Box const* inner = &box;
    const auto isAround = [](Box const& outer) {
        return outer.isWrapper() || outer.is(BoxTypeNumber::DynamicBox) ||
               outer.is(BoxTypeNumber::InlineGraphicBox);
    };
    while (isAround(*inner) && inner->childCount() == 1 && inner->child(0))
        inner = inner->child(0);
    return inner->is(BoxTypeNumber::GraphicsBox) && AsGraphicElement(inner) ? inner : nullptr;
}

BoxSlot usualMarker(bool isEnabled)
{
    EvaluationContext plain;
    OptionEvaluation settings;
    settings.kernelAllowed = false;
    const ExprRef resource =
        MakeFunctionExpr("FEPrivate`FrontEndResource", MakeStringExpr("FEExpressions"),
                         MakeStringExpr(isEnabled ? "Slider2DDefaultThumb" : "Slider2DDefaultThumbDisabled"));
    return BoxFromExpression(EvaluateForOption(plain, resource.get(), settings).get());
}

BoxSlot markerFor(ExprObject const* appearance, bool isEnabled)
{
    if (appearance == BuiltinSymbol(Symbol::None))
        return nullptr;
    BoxSlot marker = appearance == BuiltinSymbol(Symbol::Automatic) ? nullptr : BoxFromExpression(appearance);
    return marker ? std::move(marker) : usualMarker(isEnabled);
}

}

LocatorPaneBox::LocatorPaneBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFullFormNumerical, BuiltinSymbol(Symbol::Automatic));
}

// The markers are made with the layout.
LocatorPaneBox::LocatorPaneBox(LocatorPaneBox const& other)
    : ConcreteBox(other), lastArgument(other.lastArgument)
{}

BoxSlot LocatorPaneBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    const ExprRef value = arguments.readExpr();
    BoxSlot content = arguments.readBox();
    const auto readMore = [&] {
        return arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    };
    const ExprRef range = readMore();
    ExprRef last = range ? readMore() : nullptr;
    auto pane = std::make_unique<LocatorPaneBox>(arguments.type().number, arguments.readOptions());
    pane->setChild(0, std::move(content));
    pane->giveValue(OwnValue, CommandOrOption::FEFullFormNumerical, value.get());
    if (range)
        pane->giveValue(SecondValue, CommandOrOption::FEFullFormNumerical, range.get());
    pane->lastArgument = std::move(last);
    pane->recomputeMarks();
    return pane;
}

// With the content in its place between the others.
std::vector<ExprRef> LocatorPaneBox::writtenArguments() const
{
    std::vector<ExprRef> written = {ExprRef(value()->written()), ExpressionFromBox(*child())};
    if (isGiven(SecondValue))
        written.emplace_back(value(SecondValue)->written());
    if (lastArgument)
        written.push_back(lastArgument);
    return written;
}

// Points.

int LocatorPaneBox::pointCount() const
{
    ExprObject const* const present = value()->value();
    const bool isList = present && present->isList() && (present->length() == 0 || HoldsManyPoints(present));
    return isList ? present->length() : 1;
}

GraphicRoot const* LocatorPaneBox::graphic() const
{
    ExprObject const* const use =
        optionValues()->option(CommandOrOption::LocatorPaneBoxOptionsUseGraphicsRange)->value();
    Box const* found = nullptr;
    if (use && use->isSymbol() && std::string_view(use->text()) == "All")
        found = firstGraphic(*child());
    else if (use == BuiltinSymbol(Symbol::True))
        found = graphicItself(*child());
    return found && found->resolvedStyle ? static_cast<GraphicRoot const*>(found) : nullptr;
}

PointRange LocatorPaneBox::rangeOf(int point) const
{
    ExprObject const* const ranges = value(SecondValue)->value();
    PointRange range = PointRangeFor(ranges, point);
    if (GraphicRoot const* const plot = IsRangeAutomatic(ranges, point) ? graphic() : nullptr)
        for (std::size_t axis = 0; axis < 2; ++axis) {
            range.axes[axis].minimum = plot->plotRange()[axis].min;
            range.axes[axis].maximum = plot->plotRange()[axis].max;
        }
    return range;
}

Rect LocatorPaneBox::areaOf(int point) const
{
    GraphicRoot const* const plot = graphic();
    if (!plot)
        return frameRect;
    const PointRange range = rangeOf(point);
    const auto interval = [&](std::size_t axis) {
        FloatIterator const& own = range.axes[axis];
        return PlotInterval{std::min(own.minimum, own.maximum), std::max(own.minimum, own.maximum)};
    };
    Rect area = plot->rectInPlot(interval(0), interval(1));
    const Point origin = plot->pointOffsetInAncestor(this);
    OffsetRect(area, origin.x, origin.y);
    return area;
}

Point LocatorPaneBox::placeOf(int point) const
{
    const PointRange range = rangeOf(point);
    const Rect area = areaOf(point);
    const FloatPoint place = range.fractions(PointIn(value()->value(), point, range));
    return {area.left + PointsToFixCoord(place.x * FixCoordToPoints(area.width())),
            area.bottom - PointsToFixCoord(place.y * FixCoordToPoints(area.height()))};
}

int LocatorPaneBox::pointNear(Point place, bool isExact) const
{
    int nearest = 0;
    double least = 0;
    for (int point = 1; point <= pointCount(); ++point) {
        const Point own = placeOf(point);
        const double dx = place.x - own.x, dy = place.y - own.y;
        Box const* const marker = markerOf(point);
        const bool isOnSign = marker && std::abs(dx) * 2 <= marker->width &&
                              std::abs(dy) * 2 <= marker->ascent + marker->descent;
        const double distance = std::hypot(dx, dy);
        if ((isExact && !isOnSign) || (nearest && distance >= least))
            continue;
        nearest = point;
        least = distance;
    }
    return nearest;
}

ExprRef LocatorPaneBox::shownValue() const
{
    const PointRange range = rangeOf(1);
    return range.expression({range.axes[0].minimum, range.axes[1].minimum});
}

ExprRef LocatorPaneBox::valueWith(int point, ExprRef const& pair) const
{
    ExprRef const present = value()->value();
    if (!HoldsManyPoints(present.get()))
        return pair;
    if (point <= present->length())
        return ExprReplacePart(present, point, pair);
    std::vector<ExprRef> points;
    for (int i = 1; i <= present->length(); ++i)
        points.emplace_back(present->part(i));
    points.push_back(pair);
    return MakeListExpr(std::span(points));
}

ExprRef LocatorPaneBox::valueWithout(int point) const
{
    ExprObject const* const present = value()->value();
    std::vector<ExprRef> points;
    for (int i = 1; HoldsManyPoints(present) && i <= present->length(); ++i)
        if (i != point)
            points.emplace_back(present->part(i));
    return MakeListExpr(std::span(points));
}

bool LocatorPaneBox::createsPoints(unsigned modifiers) const
{
    const ExprRef All = MakeSymbolExpr("All");
    ExprObject const* const asked =
        optionValues()->option(CommandOrOption::LocatorPaneBoxOptionsLocatorAutoCreate)->value();
    if (!asked || asked == BuiltinSymbol(Symbol::False))
        return false;
    const bool isAlways = All == asked || (asked->isList() && asked->length() > 0 && All == asked->part(1));
    return isAlways || modifiers & CtrlKey;
}

bool LocatorPaneBox::takesNearestAgain() const
{
    return optionValues()->option(CommandOrOption::LocatorPaneBoxOptionsLocatorAutoReselect)->boolValue();
}

ControlForReaders LocatorPaneBox::forReaders() const
{
    ControlForReaders told = toldAs(ReadableControl::Role::Canvas);
    told.value = nullptr; // the content is no value
    told.holdsControls = true;
    return told;
}

std::unique_ptr<ControlPress> LocatorPaneBox::press(ControlPoint const& at)
{
    const bool isCreating = createsPoints(at.modifiers);
    int point = pointNear(at.point, isCreating);
    const bool isList = HoldsManyPoints(value()->value()) || pointCount() == 0;
    if (isCreating && isList) {
        if (point && at.modifiers & CtrlKey) {
            setValue(valueWithout(point));
            return std::make_unique<ControlPress>();
        }
        if (!point) {
            point = pointCount() + 1;
            const PointRange range = rangeOf(point);
            const ExprRef pair = range.expression(range.at(fractionsAt(areaOf(point), at.point)));
            setValue(point == 1 ? MakeListExpr(pair) : valueWith(point, pair));
        }
    }
    keyPoint = std::max(point, 1);
    return std::make_unique<LocatorPress>(*this, keyPoint);
}

// Arrows move the point that was clicked last; Space goes on to the next one.
bool LocatorPaneBox::doKeyAction(KeyAction key)
{
    const int count = pointCount();
    if (count == 0)
        return true;
    const int point = std::min(keyPoint, count);
    if (key == KeyAction::Press) {
        keyPoint = point % count + 1;
        keySteps = {};
        redraw();
        return true;
    }
    const PointRange range = rangeOf(point);
    const FloatPoint present = PointIn(value()->value(), point, range);
    const FloatPoint next = keySteps.step(
        *this, key, present, [&](FloatPoint from) { return NextPoint(range, from, key, exclusions()); });
    setValue(valueWith(point, range.expression(next)));
    return true;
}

// Layout and drawing.

Box* LocatorPaneBox::markerOf(int point) const
{
    return markers.empty() ? nullptr : markers[std::min(std::size_t(point), markers.size()) - 1].get();
}

Rect LocatorPaneBox::boundsOfKeyPoint() const
{
    const int point = std::min(keyPoint, pointCount());
    if (point == 0 || pointCount() == 1)
        return EmptyRect;
    constexpr FixCoord around = 2 * FixCoordsPerPoint;
    Box const* const marker = markerOf(point);
    const FixCoord halfWidth = (marker ? marker->width / 2 : 0) + around;
    const FixCoord halfHeight = (marker ? (marker->ascent + marker->descent) / 2 : 0) + around;
    const Point place = placeOf(point);
    return {place.x - halfWidth, place.y - halfHeight, place.x + halfWidth, place.y + halfHeight};
}

void LocatorPaneBox::makeMarkers()
{
    const ExprRef appearance =
        optionValues()->option(CommandOrOption::LocatorPaneBoxOptionsAppearance)->value();
    if (shownAppearance && appearance == shownAppearance && isShownEnabled == isEnabled())
        return;
    shownAppearance = appearance;
    isShownEnabled = isEnabled();
    markers.clear();
    if (!appearance->isList())
        markers.push_back(markerFor(appearance.get(), isShownEnabled));
    for (int i = 1; appearance->isList() && i <= appearance->length(); ++i)
        markers.push_back(markerFor(appearance->part(i), isShownEnabled));
}

void LocatorPaneBox::measureContent(ControlFrame& frame)
{
    ControlWithContent::measureContent(frame);
    takeMetrics(*child());
    makeMarkers();
    FormatPass hidden(frame.info(), FormatPass::Outline{});
    for (BoxSlot& marker : markers) {
        if (!marker)
            continue;
        marker->parent = this;
        marker->format(marker, frame.style(), frame.offset(), &hidden);
        marker->parent = this;
    }
}

void LocatorPaneBox::drawOverlay(int x, int y, int position, DrawingWalk& data) const
{
    Rect pane = frameRect;
    OffsetRect(pane, x, y);
    data.graphics.gsave();
    data.frames->clipToRect(pane);
    for (int point = 1; point <= pointCount(); ++point) {
        Box* const marker = markerOf(point);
        if (!marker)
            continue;
        const Point place = placeOf(point);
        marker->draw(RoundToPoint(x + place.x - marker->width / 2),
                     RoundToPoint(y + place.y + marker->ascent - (marker->ascent + marker->descent) / 2),
                     position, data);
    }
    data.graphics.grestore();
    ControlWithContent::drawOverlay(x, y, position, data);
}

void LocatorPaneBox::markStylesInUse() const
{
    ControlWithContent::markStylesInUse();
    for (BoxSlot const& marker : markers)
        if (marker)
            MarkBoxStylesInUse(*marker);
}
