#include "Layout/Frames/PaneBox.h"

#include "Boxes/BoxStyles.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Drawing/Graphics.h"
#include "Editing/EditReport.h"
#include "Foundation/Temporarily.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Layout/TrialLayout.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LeastMagnification = 0.01, MostMagnification = 100;
// Each is a layout of the whole content.
constexpr int MostScalings = 5;
constexpr double WellFilled = 0.9;

// So that the content of panes alike is of one size.
double roundedDown(double magnification)
{
    const double steps = magnification > 10 ? 1 : magnification > 1 ? 10 : 100;
    return std::clamp(std::floor(magnification * steps) / steps, LeastMagnification, MostMagnification);
}

Rect intersection(Rect const& a, Rect const& b)
{
    Rect both;
    IntersectRects(a, b, both);
    return both;
}

bool holds(Rect const& outer, Rect const& inner)
{
    return intersection(outer, inner) == inner;
}

}

void PaneBoxOptions::computeLocalValues()
{
    using enum CommandOrOption;
    sizeAction = option(PaneBoxOptionsImageSizeAction)->keywordValue<ImageSizeAction>();
    margins = ResolveMargins(option(PaneBoxOptionsImageMargins)->rectValue());
    alignment = ResolveAlignment(option(PaneBoxOptionsAlignment)->value(), {-1, 1});
    baselinePosition = option(PaneBoxOptionsBaselinePosition)->doublePairValue();
    isStrippedOnInput = option(PaneBoxOptionsStripOnInput)->boolValue();
}

void PaneBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const double ratio = GetFontMagnificationRatio(frame.font());
    size = ResolveImageSizeOption(*optionValues()->option(CommandOrOption::PaneBoxOptionsImageSize),
                                  frame.extent(), ratio);
    if (isScaled())
        layOutScaled(frame, ratio);
    else
        layOutContent(frame, ratio);
    recomputeMarks();
    placeContent();
}

FormatLimits PaneBox::childFormatLimits(FormatLimits const& own) const
{
    return ExtentWithin({true, size.isWidthAutomatic ? own.width : size.width,
                         size.isHeightAutomatic ? own.height : size.height},
                        options().margins);
}

void PaneBox::layOutContent(FormatFrame& frame, double magnification)
{
    Font* const font = frame.font();
    CellStyle* scaled = frame.style();
    if (magnification != GetFontMagnificationRatio(font))
        scaled = CellStyleWithFont(
            scaled, SetFontMagnification(font, magnification * GetFontExactMagnification(font)));
    DiscardLineBreaks(*child());
    FormatPart(frame, *this, 0, scaled);
}

Point PaneBox::contentSize() const
{
    Rect const& margins = options().margins;
    return {child()->width + margins.left + margins.right,
            child()->ascent + child()->descent + margins.top + margins.bottom};
}

bool PaneBox::fits() const
{
    const Point content = contentSize();
    return (size.isWidthAutomatic || content.x <= size.width) &&
           (size.isHeightAutomatic || content.y <= size.height);
}

// By how much larger content would fill the pane. Broken lines fill its area in another way each time, so
// that both dimensions count; others reach one of its sides first.
double PaneBox::fillingFactor() const
{
    const Point content = contentSize();
    const double x = double(size.width) / std::max(content.x, 1),
                 y = double(size.height) / std::max(content.y, 1);
    if (size.isWidthAutomatic || size.isHeightAutomatic)
        return size.isWidthAutomatic ? y : x;
    return child()->is(BoxTypeNumber::LineWrapBox) ? std::sqrt(x * y) : std::min(x, y);
}

bool PaneBox::isScaled() const
{
    const bool isFree = size.isWidthAutomatic && size.isHeightAutomatic;
    return options().isScaled() && !isFree;
}

void PaneBox::layOutScaled(FormatFrame& frame, double magnification)
{
    const auto isRightSize = [this] {
        return options().sizeAction == ImageSizeAction::ShrinkToFit && fits();
    };
    if (TrialLayout::isInProgress()) {
        layOutContent(frame, magnification);
        if (!isRightSize())
            TrialLayout::leaveUnfinished();
        return;
    }
    bool isUnfinished;
    {
        const TrialLayout trial;
        layOutContent(frame, magnification);
        if (!isRightSize())
            magnification = scaleContent(frame, magnification);
        isUnfinished = TrialLayout::takeUnfinished();
    }
    if (!isUnfinished)
        return;
    child()->setNeedsFormatRecursive();
    layOutContent(frame, magnification);
}

// Looks for the largest magnification at which the content fits, and leaves it laid out in that.
double PaneBox::scaleContent(FormatFrame& frame, double magnification)
{
    double fitting = LeastMagnification, tooLarge = MostMagnification;
    for (int scaling = 0; scaling < MostScalings; ++scaling) {
        (fits() ? fitting : tooLarge) = magnification;
        const double factor = fillingFactor();
        if (fits() && factor * factor * WellFilled < 1)
            return magnification;
        double next = roundedDown(magnification * factor);
        if (next <= fitting || next >= tooLarge)
            next = roundedDown((fitting + tooLarge) / 2);
        if (next <= fitting || next >= tooLarge)
            break;
        magnification = next;
        layOutContent(frame, magnification);
    }
    if (fits())
        return magnification;
    layOutContent(frame, fitting);
    return fitting;
}

// By itself a pane as high as its content stands as that does, any other with its middle on the axis.
BoxAlignment PaneBox::alignmentOnLine() const
{
    const auto [position, reference] = options().baselinePosition;
    if (int(position) != BaselinePosition::Automatic)
        return {position, reference};
    return {double(size.isHeightAutomatic ? BaselinePosition::Baseline : BaselinePosition::Axis), reference};
}

void PaneBox::placeContent()
{
    Rect const& margins = options().margins;
    const Point content = contentSize();
    const FixCoord top = child()->ascent + margins.top;
    setMetrics(size.isWidthAutomatic ? content.x : size.width, top,
               (size.isHeightAutomatic ? content.y : size.height) - top);
    contentPlace = {margins.left + FixCoord((width - content.x) * (options().alignment.x + 1) / 2),
                    FixCoord((ascent + descent - content.y) * (1 - options().alignment.y) / 2)};
    const FixCoord ascentBefore = ascent;
    ComputeBoxAlignment(resolvedStyle, alignmentOnLine(), ascent, descent);
    contentPlace.y += ascentBefore - ascent;
}

bool PaneBox::draw(int x, int y, int position, DrawingWalk& data)
{
    const Rect pane = boundingRect(x, y);
    if (holds(pane, child()->boundingRect(x + contentPlace.x, y + contentPlace.y)))
        return IsolationBox::draw(x, y, position, data);
    const Rect shown = intersection(data.clip ? *data.clip : UnboundedRect, data.frames->rectToDrawing(pane));
    const Temporarily clipped(data.clip, &shown);
    data.graphics.gsave();
    data.frames->clipToRect(pane);
    const bool isStopped = IsolationBox::draw(x, y, position, data);
    data.graphics.grestore();
    return isStopped;
}

bool PaneBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update)
{
    if (!IsolationBox::replace(slot, left, right, replacement, selected, update))
        return false;
    // Other content may fit at another magnification, even if it takes as much room.
    const bool isScaled = options().isScaled();
    if (isScaled && update && update->valid != ContentUnchanged) {
        invalidateFormat();
        update->valid = NothingReported;
    }
    return true;
}
