#include "Layout/Frames/FrameBox.h"

#include "Boxes/BoxStyles.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Expressions/BuiltinSymbols.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Frames/BoxSizes.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using enum CommandOrOption;

bool isOff(OptionValue const& option)
{
    return option.value() == Symbol::None || option.value() == Symbol::False;
}

Rect inFixCoords(FloatRect const& points)
{
    const auto length = [](double margin) { return RoundedLength(margin * FixCoordsPerPoint); };
    return {length(points.left), length(points.top), length(points.right), length(points.bottom)};
}

// Around the outer rectangle and back around the inner one.
std::vector<Point> ringBetween(Rect const& outer, Rect const& inner)
{
    return {{outer.left, outer.top},    {outer.right, outer.top},    {outer.right, outer.bottom},
            {outer.left, outer.bottom}, {outer.left, outer.top},     {inner.left, inner.top},
            {inner.left, inner.bottom}, {inner.right, inner.bottom}, {inner.right, inner.top},
            {inner.left, inner.top}};
}

}

void FrameBoxOptions::computeLocalValues()
{
    lines = option(FrameBoxOptionsBoxFrame)->doubleRectValue();
    outerMargins = option(FrameBoxOptionsImageMargins)->doubleRectValue();
    innerMargins = option(FrameBoxOptionsFrameMargins)->doubleRectValue();
    isDrawn = !isOff(*option(FrameBoxOptionsBoxFrame)) && !isOff(*option(FrameBoxOptionsFrameStyle));
    isExpandable = option(FrameBoxOptionsBoxExpandable)->boolValue();
    isStrippedOnInput = option(FrameBoxOptionsStripOnInput)->boolValue();
}

// A side without a line has no thickness. Fonts of pixels have lines of whole points.
Rect FrameBox::lineThicknesses() const
{
    Font const* const font = frameStyle->font;
    const FixCoord rule = GetFontMetrics(frameStyle->font).thickness;
    const auto thickness = [=](double times) {
        if (times <= 0)
            return 0;
        const FixCoord line = RoundedLength(rule * times);
        return IsOutlineFont(font) ? line
                                   : std::max(FloorToPoint(line + FixCoordsPerPoint / 2), FixCoordsPerPoint);
    };
    FloatRect const& lines = options().lines;
    return {thickness(lines.left), thickness(lines.top), thickness(lines.right), thickness(lines.bottom)};
}

// From the edges of the box to the content.
Rect FrameBox::insets() const
{
    const Rect lines = lineThicknesses();
    const Rect outer = inFixCoords(options().outerMargins), inner = inFixCoords(options().innerMargins);
    const auto inset = [](FixCoord line, FixCoord inside, FixCoord outside) {
        return outside + (line > 0 ? line + inside : 0);
    };
    return {inset(lines.left, inner.left, outer.left), inset(lines.top, inner.top, outer.top),
            inset(lines.right, inner.right, outer.right), inset(lines.bottom, inner.bottom, outer.bottom)};
}

CellStyle* FrameBox::styleOfFrame(FormatPass& info)
{
    EvaluationContext context(info.place.at(*this));
    CellStyle* style = resolvedStyle;
    for (const CommandOrOption option : {FrameBoxOptionsDefaultFrameStyle, FrameBoxOptionsFrameStyle})
        style = CombineCellStyles(&context, style, StyleFromOptionValue(optionValues()->option(option)),
                                  nullptr, StyleCombination::BothValues, true);
    return style;
}

void FrameBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frameStyle = styleOfFrame(*info);
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, info));
    recomputeMarks();

    const Rect around = insets();
    contentPlace = {around.left, 0};
    setMetrics(around.left + child()->width + around.right, child()->ascent + around.top,
               child()->descent + around.bottom);
}

FormatLimits FrameBox::childFormatLimits(FormatLimits const& own) const
{
    return ExtentWithin({true, own.width, own.height}, insets());
}

CellStyle* FrameBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    return StyleOnGround(style, optionValues()->option(FrameBoxOptionsBackground)->colorValue());
}

void FrameBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent, FormatPass*)
{
    if (!options().isExpandable)
        return;
    width = std::max(width, newWidth);
    if (newAscent + newDescent > ascent + descent) {
        ascent = newAscent;
        descent = newDescent;
    }
    const Rect around = insets();
    const FixCoord highest = around.top + child()->ascent - ascent;
    const FixCoord lowest = descent - around.bottom - child()->descent;
    contentPlace.x = std::max((width - child()->width) / 2, around.left);
    contentPlace.y = ClampBetween(0, highest, lowest);
}

Rect FrameBox::frameRect(int x, int y) const
{
    const Rect margins = inFixCoords(options().outerMargins);
    Rect rect = boundingRect(x, y);
    rect = {rect.left + margins.left, rect.top + margins.top, rect.right - margins.right,
            rect.bottom - margins.bottom};
    return IsOutlineFont(frameStyle->font) ? rect
                                           : Rect{FloorToPoint(rect.left), FloorToPoint(rect.top),
                                                  FloorToPoint(rect.right), FloorToPoint(rect.bottom)};
}

// The background ends at the frame.
void FrameBox::drawUnderlay(int x, int y, int position, DrawingWalk& data) const
{
    const TypedColor background = backgroundOption();
    if (!has(BoxMark::DrawsBackground) || !background.isColor())
        return IsolationBox::drawUnderlay(x, y, position, data);
    FillBackgroundRect(data.graphics, data.place, frameRect(x, y), background);
    DrawBoxAnnotationFills(*this, x, y, position, data);
}

// One shape, so that no seam shows where two sides meet.
void FrameBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    Graphics& graphics = data.graphics;
    if (!options().isDrawn)
        return;
    const FixCoord pixel = std::max(FixCoord(std::ceil(FixCoordsPerPoint / graphics.getPixelDensity())), 1);
    const auto wholePixels = [pixel](FixCoord length) {
        return length > 0 ? std::max((length + pixel / 2) / pixel, 1) * pixel : 0;
    };
    const Rect outer = frameRect(x, y), lines = lineThicknesses();
    const FixCoord left = outer.left + wholePixels(lines.left), top = outer.top + wholePixels(lines.top);
    const Rect inner = {left, top, std::max(outer.right - wholePixels(lines.right), left),
                        std::max(outer.bottom - wholePixels(lines.bottom), top)};
    graphics.gsave();
    if (graphics.getState()->transform.keepsAxes())
        graphics.setAntialiasing(false);
    graphics.setForeground(ShownFontColor(frameStyle->font));
    graphics.fillPolygon(ringBetween(outer, inner), nullptr);
    graphics.grestore();
}

void FrameBox::markStylesInUse() const
{
    IsolationBox::markStylesInUse();
    MarkCellStyleInUse(frameStyle);
}
