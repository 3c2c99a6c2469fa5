// A font of the platform at one size: what measures and draws the codes of a font record.
#pragma once

#include "Drawing/Fonts/GlyphMetrics.h"
#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

#include <span>
#include <string>

class GlyphSet;
class GraphicsPath;
class QPainter;
struct GlyphShape;

class PlatformFont : public PooledObject
{
public:
    // With whole points advances are multiples of a point.
    PlatformFont(GlyphSet& glyphs, FixCoord size, bool wholePoints);

    FixCoord size() const { return size_; }
    bool hasGlyph(char32_t code) const;
    FineCoord advance(char32_t code) const;
    // Rounded, so that the widths of layout add up.
    FixCoord advanceInLayout(char32_t code) const;
    Rect inkBounds(char32_t code) const;
    FixCoord italicCorrection(char32_t code) const;
    CountedRef<GraphicsPath> outline(char32_t code) const;

    FixCoord ascent() const;
    FixCoord descent() const;
    bool isMonospaced() const;
    bool isSerifed() const;
    std::string postScriptName() const;
    // How far the second character stands from where the first one ends, in running text.
    FixCoord kerning(char32_t first, char32_t second) const;

    struct PlacedCode
    {
        char32_t code;
        FixCoord x;
    };
    // Paints in the painter's pen colour, with the baseline's left end at the point.
    void draw(QPainter& painter, Point const& at, std::span<const PlacedCode> codes) const;

private:
    double points() const { return FixCoordToPoints(size_); }
    double advanceInPoints(GlyphShape const& shape) const;

    GlyphSet& glyphs_;
    const FixCoord size_;
    const bool wholePoints_;
};
