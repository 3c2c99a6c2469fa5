// The drawing calls of boxes, cells and notebooks. Each takes the drawing object first and calls one or two
// of its operations; without an object the failure is reported and nothing is drawn.
#pragma once

#include "Drawing/NGraphics.h"

void ReportMissingGraphics();
inline bool HasGraphics(NGraphics const* theGraphics)
{
    if (!theGraphics)
        ReportMissingGraphics();
    return theGraphics != nullptr;
}

// State.

inline void GFXGSave(NGraphics* theGraphics)
{
    if (HasGraphics(theGraphics))
        theGraphics->gsave();
}

inline void GFXGRestore(NGraphics* theGraphics)
{
    if (HasGraphics(theGraphics))
        theGraphics->grestore();
}

// A black solid line of one point, opaque.
void GFXPenNormal(NGraphics* theGraphics);

inline void GFXSetLineWidth(NGraphics* theGraphics, FixCoord width)
{
    if (HasGraphics(theGraphics))
        theGraphics->setLineWidth(width);
}

inline void GFXPenSize(NGraphics* theGraphics, FixCoord width, FixCoord height)
{
    GFXSetLineWidth(theGraphics, (width + height) / 2);
}

// No lengths make a solid line.
inline void GFXSetDashing(NGraphics* theGraphics, std::span<FixCoord const> lengths)
{
    if (HasGraphics(theGraphics))
        theGraphics->setDashing(lengths);
}

inline void GFXSetLineCap(NGraphics* theGraphics, LineCap cap)
{
    if (HasGraphics(theGraphics))
        theGraphics->setLineCap(cap);
}

inline void GFXSetMiterLimit(NGraphics* theGraphics, double limit)
{
    if (HasGraphics(theGraphics))
        theGraphics->setMiterLimit(limit);
}

inline void GFXSetForeground(NGraphics* theGraphics, RGBColor const& color)
{
    if (HasGraphics(theGraphics))
        theGraphics->setForeground(color);
}

inline void GFXSetColor(NGraphics* theGraphics, TypedColor const& color)
{
    if (HasGraphics(theGraphics))
        theGraphics->setColor(color);
}

inline void GFXSetOpacity(NGraphics* theGraphics, double opacity)
{
    if (HasGraphics(theGraphics))
        theGraphics->setOpacity(opacity);
}

inline void GFXSetAntialiasing(NGraphics* theGraphics, bool on)
{
    if (HasGraphics(theGraphics))
        theGraphics->setAntialiasing(on);
}

inline void GFXSetFont(NGraphics* theGraphics, sNoteFont* font)
{
    if (HasGraphics(theGraphics))
        theGraphics->setFont(font);
}

inline void GFXSetTransform(NGraphics* theGraphics, Transform2D const& transform)
{
    if (HasGraphics(theGraphics))
        theGraphics->setTransform(transform);
}

inline void GFXConcatTransform(NGraphics* theGraphics, Transform2D const& transform)
{
    if (HasGraphics(theGraphics))
        theGraphics->concatTransform(transform);
}

// True narrows the clip, false replaces it.
inline void GFXClipRect(NGraphics* theGraphics, NRect const& rect, bool intersect)
{
    if (HasGraphics(theGraphics))
        theGraphics->clipToRect(rect, intersect);
}

inline void GFXClipToConvexPolygon(NGraphics* theGraphics, NPolygon const& polygon, bool intersect)
{
    if (HasGraphics(theGraphics))
        theGraphics->clipToConvexPolygon(polygon, intersect);
}

// Lines and shapes. A relative point is counted from the current one.

void GFXMoveTo(NGraphics* theGraphics, FixCoord x, FixCoord y, bool relative);
void GFXLineTo(NGraphics* theGraphics, FixCoord x, FixCoord y, bool relative);

// Strokes the path built so far.
inline void GFXStrokeGraphics(NGraphics* theGraphics)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawPath(true, false);
}

void GFXPolyLine(NGraphics* theGraphics, std::span<NPoint const> points, bool relative);
void GFXFillPolygon(NGraphics* theGraphics, std::span<NPoint const> points, RGBColor const* color,
                    bool relative);

inline void GFXFramePolygon(NGraphics* theGraphics, std::span<NPoint const> points)
{
    if (HasGraphics(theGraphics))
        theGraphics->framePolygon(points);
}

inline void GFXFrameAndFillPolygon(NGraphics* theGraphics, std::span<NPoint const> points,
                                   RGBColor const* color)
{
    if (HasGraphics(theGraphics))
        theGraphics->frameAndFillPolygon(points, color);
}

// A colour and an opacity for each point, blended in between.
void GFXFillVertexColoredPolygon(NGraphics* theGraphics, std::span<NPoint const> points,
                                 std::span<RGBColor const> colors, std::span<float const> opacities);

inline void GFXFrameRect(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->frameRect(rect);
}

inline void GFXPaintRect(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->paintRect(rect);
}

inline void GFXPaintRect(NGraphics* theGraphics, FloatRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->paintRectF(rect);
}

// Degrees; 0 and 0 is the whole oval. The transform, if any, shapes the oval and not the pen.
void GFXFrameOval(NGraphics* theGraphics, NRect const& oval, double start, double end,
                  Transform2D const* transform = nullptr);
void GFXPaintOval(NGraphics* theGraphics, NRect const& oval, double start, double end,
                  Transform2D const* transform = nullptr);

inline void GFXDrawPoints(NGraphics* theGraphics, std::span<NPoint const> points, FixCoord size)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawPoints(points, size);
}

// The kind is the notebook's `WindowFrame` value, 1 without a notebook.
inline void GFXEraseRect(NGraphics* theGraphics, NRect const& rect, int kind)
{
    if (HasGraphics(theGraphics))
        theGraphics->eraseRect(rect, kind);
}

void GFXFillBackgroundRect(NGraphics* theGraphics, NRect const& rect, TypedColor const& color, int kind,
                           Transform2D const* transform = nullptr);

// Inversion and highlighting: twice restores.

inline void GFXInvertRect(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->invertRect(rect);
}

inline void GFXInvertPolygon(NGraphics* theGraphics, std::span<NPoint const> points)
{
    if (HasGraphics(theGraphics))
        theGraphics->invertPolygon(points);
}

inline void GFXHighlightRect(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightRect(rect, false, false, false);
}

inline void GFXHighlightRectRoundAll(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightRect(rect, false, true, true);
}

inline void GFXHighlightRectRoundTop(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightRect(rect, false, true, false);
}

inline void GFXHighlightRectRoundBottom(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightRect(rect, false, false, true);
}

inline void GFXHighlightRectFrame(NGraphics* theGraphics, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightRect(rect, true, false, false);
}

inline void GFXHighlightOval(NGraphics* theGraphics, NRect const& oval)
{
    if (HasGraphics(theGraphics))
        theGraphics->highlightOval(oval);
}

// Text, pictures, scrolling.

// Draws with the current font at the current point, which moves to the end of the text unless it shall stay.
void GFXDrawText(NGraphics* theGraphics, std::string_view codes, std::u16string_view characters, bool stay);

inline void GFXDrawBitmap(NGraphics* theGraphics, NBitmap* bitmap, NRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawBitmap(bitmap, rect);
}

inline void GFXDrawBitmap(NGraphics* theGraphics, NBitmap* bitmap, FloatRect const& rect)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawBitmapF(bitmap, rect);
}

// What must be drawn anew after the pixels have moved.
inline void GFXScrollRect(NRect& out, NGraphics* theGraphics, NRect const& rect, FixCoord dx, FixCoord dy)
{
    out = HasGraphics(theGraphics) ? theGraphics->scrollRect(rect, dx, dy) : NRect{};
}

// The insets by which a rectangle shrinks so that its frame lies inside it; zeros without an object.
inline void GFXPixelAlignmentMargins(NRect& out, NGraphics* theGraphics)
{
    out = theGraphics ? theGraphics->pixelAlignQuery() : NRect{};
}

// Documents.

// Data that goes along with the document under a name and is never drawn.
inline void GFXIncludeCommentText(NGraphics* theGraphics, std::string_view data, char const* name)
{
    if (HasGraphics(theGraphics))
        theGraphics->includeCommentText(data, name);
}

inline void GFXStartPostScript(NGraphics* theGraphics)
{
    if (HasGraphics(theGraphics))
        theGraphics->startPostScript();
}

inline void GFXSendPostScript(NGraphics* theGraphics, std::string_view text)
{
    if (HasGraphics(theGraphics))
        theGraphics->sendPostScript(text);
}

inline void GFXEndPostScript(NGraphics* theGraphics)
{
    if (HasGraphics(theGraphics))
        theGraphics->endPostScript();
}

// Controls.

inline void GFXDrawButtonFrame(NGraphics* theGraphics, ButtonInfo const& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawButton(info);
}

inline void GFXDrawCheckbox(NGraphics* theGraphics, CheckboxInfo const& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawCheckbox(info);
}

inline void GFXDrawOpener(NGraphics* theGraphics, OpenerInfo const& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawOpener(info);
}

inline void GFXDrawSlider(NGraphics* theGraphics, SliderInfo const& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawSlider(info);
}

inline void GFXDrawProgressBar(NGraphics* theGraphics, ProgressBarInfo const& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawProgressBar(info);
}

inline void GFXDrawPanel(NGraphics* theGraphics, PanelInfo const& info, int kind)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawPanel(info, kind);
}

inline void GFXDrawTabs(NGraphics* theGraphics, TabInfo const& info, FixCoord dx, FixCoord dy)
{
    if (HasGraphics(theGraphics))
        theGraphics->drawTabs(info, dx, dy);
}

// The record's bounds change in place.
inline void GFXButtonFrameRectFromContent(NGraphics* theGraphics, ButtonInfo& info)
{
    if (HasGraphics(theGraphics))
        info.bounds = theGraphics->buttonFrameRectFromContent(info);
}

inline void GFXButtonContentRectFromFrame(NGraphics* theGraphics, ButtonInfo& info)
{
    if (HasGraphics(theGraphics))
        info.bounds = theGraphics->buttonContentRectFromFrame(info);
}

inline NPoint GFXGetIdealCheckboxSize(NGraphics* theGraphics, CheckboxInfo const& info)
{
    return HasGraphics(theGraphics) ? theGraphics->getCheckboxSize(info) : NPoint{};
}

inline NPoint GFXGetIdealOpenerSize(NGraphics* theGraphics, OpenerInfo const& info)
{
    return HasGraphics(theGraphics) ? theGraphics->getOpenerSize(info) : NPoint{};
}

inline NPoint GFXGetIdealProgressBarSize(NGraphics* theGraphics, ProgressBarInfo const& info)
{
    return HasGraphics(theGraphics) ? theGraphics->getProgressBarSize(info) : NPoint{};
}

// For an upright slider the first output is the thickness, the second the thumb's length along the track.
inline void GFXGetIdealSliderSize(NGraphics* theGraphics, SliderInfo const& info, FixCoord& width,
                                  FixCoord& height)
{
    width = height = 0;
    if (HasGraphics(theGraphics))
        theGraphics->getSliderSize(info, width, height);
}

inline void GFXGetPanelInfo(NGraphics* theGraphics, PanelInfo& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->getPanelInfo(info);
}

inline void GFXGetTabInfo(NGraphics* theGraphics, TabInfo& info)
{
    if (HasGraphics(theGraphics))
        theGraphics->getTabInfo(info);
}
