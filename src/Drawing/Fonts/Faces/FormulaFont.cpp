#include "Drawing/Fonts/Faces/FormulaFont.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/ShapingFont.h"

#include <algorithm>
#include <hb-ot.h>

namespace {

constexpr char32_t SquareRoot = 0x221A;
constexpr char32_t FractionLine = 0xF3A5;

// Boxes put whole extenders together, so shorter ones come closer to the length that is asked for.
constexpr double RuleLength = 0.125;
constexpr double CutLength = 0.25;

hb_direction_t directionOf(bool vertical)
{
    return vertical ? HB_DIRECTION_BTT : HB_DIRECTION_LTR;
}

}

struct FormulaFont::Tables : ShapingFont
{
    using ShapingFont::ShapingFont;

    double constant(hb_ot_math_constant_t which) const
    {
        return hb_ot_math_get_constant(font, which) / unitsPerEm;
    }
};

std::unique_ptr<FormulaFont> FormulaFont::read(FontFace& face, QRawFont const& font)
{
    auto tables = std::make_unique<Tables>(font);
    if (!hb_ot_math_has_data(tables->face))
        return nullptr;
    return std::unique_ptr<FormulaFont>(new FormulaFont(face, std::move(tables)));
}

FormulaFont::FormulaFont(FontFace& face, std::unique_ptr<Tables> tables)
    : face_(face), tables_(std::move(tables)),
      axisHeight_(tables_->constant(HB_OT_MATH_CONSTANT_AXIS_HEIGHT)),
      fractionRuleThickness_(tables_->constant(HB_OT_MATH_CONSTANT_FRACTION_RULE_THICKNESS)),
      radicalRuleThickness_(tables_->constant(HB_OT_MATH_CONSTANT_RADICAL_RULE_THICKNESS)),
      radicalDegreeRaise_(
          hb_ot_math_get_constant(tables_->font, HB_OT_MATH_CONSTANT_RADICAL_DEGREE_BOTTOM_RAISE_PERCENT) /
          100.0),
      displayOperatorHeight_(tables_->constant(HB_OT_MATH_CONSTANT_DISPLAY_OPERATOR_MIN_HEIGHT))
{}

FormulaFont::~FormulaFont() = default;

StretchGlyphs const& FormulaFont::stretchGlyphs(char32_t character, StretchUse use)
{
    const auto key = std::pair(character, use);
    if (const auto known = stretched_.find(key); known != stretched_.end())
        return known->second;
    return stretched_[key] = findStretchGlyphs(character, use);
}

StretchGlyphs FormulaFont::findStretchGlyphs(char32_t character, StretchUse use)
{
    StretchGlyphs glyphs;
    if (character == FractionLine) {
        glyphs.extender = makeRule(-axisHeight_ - fractionRuleThickness_ / 2, fractionRuleThickness_);
        glyphs.sizes[0] = glyphs.extender;
        glyphs.sizeCount = 1;
        return glyphs;
    }
    const bool vertical = use != StretchUse::AcrossLine;
    if (character == SquareRoot && !vertical)
        return radicalBar();

    const std::uint32_t glyph = face_.glyphOf(character);
    if (glyph == 0)
        return glyphs;
    chooseSizes(glyphs, variants(glyph, vertical), use == StretchUse::LargeOperator);
    choosePieces(glyphs, assembly(glyph, vertical), vertical);
    if (character == SquareRoot) {
        for (int i = 0; i < glyphs.sizeCount; ++i)
            glyphs.sizes[std::size_t(i)] = makeRadicalSign(glyphs.sizes[std::size_t(i)]);
        for (std::uint16_t* const piece : {&glyphs.top, &glyphs.bottom})
            if (*piece)
                *piece = makeRadicalSign(*piece);
    }
    return glyphs;
}

// A bar for each size of the sign, level with its top, and one below the baseline for the sign in pieces.
StretchGlyphs FormulaFont::radicalBar()
{
    StretchGlyphs bar;
    const StretchGlyphs sign = stretchGlyphs(SquareRoot, StretchUse::UpAndDown);
    for (; bar.sizeCount < sign.sizeCount; ++bar.sizeCount) {
        const MadeGlyph* const size = madeGlyph(sign.sizes[std::size_t(bar.sizeCount)]);
        bar.sizes[std::size_t(bar.sizeCount)] =
            makeRule(size->outline.boundingRect().top(), radicalRuleThickness_);
    }
    if (sign.sizeCount > 0)
        bar.extender = makeRule(0, radicalRuleThickness_);
    return bar;
}

std::vector<std::uint16_t> FormulaFont::variants(std::uint32_t glyph, bool vertical) const
{
    hb_ot_math_glyph_variant_t found[StretchyCharacter::MostSizes + 1];
    unsigned count = std::size(found);
    hb_ot_math_get_glyph_variants(tables_->font, glyph, directionOf(vertical), 0, &count, found);
    std::vector<std::uint16_t> glyphs;
    for (unsigned i = 0; i < count; ++i)
        glyphs.push_back(std::uint16_t(found[i].glyph));
    if (glyphs.empty())
        glyphs.push_back(std::uint16_t(glyph));
    return glyphs;
}

std::vector<FormulaFont::Part> FormulaFont::assembly(std::uint32_t glyph, bool vertical) const
{
    hb_ot_math_glyph_part_t found[8];
    unsigned count = std::size(found);
    hb_position_t italicCorrection;
    hb_ot_math_get_glyph_assembly(tables_->font, glyph, directionOf(vertical), 0, &count, found,
                                  &italicCorrection);
    std::vector<Part> parts;
    for (unsigned i = 0; i < count; ++i) {
        hb_ot_math_glyph_part_t const& part = found[i];
        parts.push_back({std::uint16_t(part.glyph), bool(part.flags & HB_OT_MATH_GLYPH_PART_FLAG_EXTENDER),
                         part.start_connector_length >= part.full_advance &&
                             part.end_connector_length >= part.full_advance});
    }
    return parts;
}

void FormulaFont::chooseSizes(StretchGlyphs& glyphs, std::vector<std::uint16_t> const& variants,
                              bool isLargeOperator) const
{
    std::vector<std::uint16_t> sizes = variants;
    if (isLargeOperator) {
        // The text size, then the first that is tall enough for a formula by itself, then the taller ones.
        auto display = std::find_if(sizes.begin() + 1, sizes.end(),
                                    [&](auto size) { return heightOf(size) >= displayOperatorHeight_; });
        if (display == sizes.end() && sizes.size() > 1)
            --display;
        sizes.erase(sizes.begin() + 1, display);
        while (sizes.size() < 3)
            sizes.push_back(sizes.back());
    }
    glyphs.sizeCount = std::min(int(sizes.size()), StretchyCharacter::MostSizes);
    std::copy_n(sizes.begin(), glyphs.sizeCount, glyphs.sizes.begin());
}

// The parts come from bottom to top, or from left to right.
void FormulaFont::choosePieces(StretchGlyphs& glyphs, std::vector<Part> const& parts, bool vertical)
{
    const auto extender =
        std::find_if(parts.begin(), parts.end(), [](Part const& p) { return p.isExtender; });
    if (extender == parts.end())
        return;
    glyphs.extender = extender->isUniform ? makeCutExtender(extender->glyph, vertical) : extender->glyph;

    std::vector<std::uint16_t> ends;
    for (Part const& part : parts)
        if (!part.isExtender)
            ends.push_back(part.glyph);
    std::uint16_t& first = vertical ? glyphs.bottom : glyphs.top;
    std::uint16_t& last = vertical ? glyphs.top : glyphs.bottom;
    if (ends.size() == 1)
        (parts.front().isExtender ? last : first) = ends[0];
    if (ends.size() < 2)
        return;
    first = ends.front();
    last = ends.back();
    if (ends.size() == 3)
        glyphs.middle = ends[1];
}

double FormulaFont::heightOf(std::uint16_t glyph) const
{
    return face_.measure(glyph).ink.height();
}

const FormulaFont::MadeGlyph* FormulaFont::madeGlyph(std::uint16_t code) const
{
    const std::size_t index = std::size_t(code) - FirstMadeGlyph;
    return code >= FirstMadeGlyph && index < made_.size() ? &made_[index] : nullptr;
}

double FormulaFont::italicCorrection(std::uint32_t code) const
{
    return code < FirstMadeGlyph
               ? hb_ot_math_get_glyph_italics_correction(tables_->font, code) / tables_->unitsPerEm
               : 0;
}

std::uint16_t FormulaFont::make(MadeGlyph glyph)
{
    made_.push_back(std::move(glyph));
    return std::uint16_t(FirstMadeGlyph + made_.size() - 1);
}

std::uint16_t FormulaFont::makeRule(double top, double thickness)
{
    MadeGlyph rule;
    rule.outline.addRect(0, top, RuleLength, thickness);
    rule.advance = RuleLength;
    rule.isRule = true;
    return make(std::move(rule));
}

std::uint16_t FormulaFont::makeCutExtender(std::uint16_t glyph, bool vertical)
{
    const QPainterPath whole = face_.outline(glyph);
    const QRectF ink = whole.boundingRect();
    const double length = vertical ? ink.height() : ink.width();
    if (length <= CutLength)
        return glyph;

    // It looks the same all along, so a shorter one is a shrunk one.
    const double scale = CutLength / length;
    const QTransform shrink = vertical ? QTransform(1, 0, 0, scale, 0, ink.bottom() * (1 - scale))
                                       : QTransform(scale, 0, 0, 1, ink.left() * (1 - scale), 0);
    MadeGlyph cut;
    cut.outline = shrink.map(whole);
    cut.advance = vertical ? face_.measure(glyph).advance : CutLength;
    return make(std::move(cut));
}

std::uint16_t FormulaFont::makeRadicalSign(std::uint16_t glyph)
{
    const QPainterPath sign = face_.outline(glyph);
    const QRectF ink = sign.boundingRect();
    MadeGlyph moved;
    moved.outline = sign.translated(0, radicalDegreeRaise_ * ink.height() - ink.bottom());
    moved.advance = ink.right();
    return make(std::move(moved));
}
