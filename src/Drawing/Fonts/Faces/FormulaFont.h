// What a formula font's own tables say: where signs stand, in which sizes it has them, and of which pieces
// the longer ones are made. Lengths are parts of an em. For the sources of this floor only.
#pragma once

#include "Drawing/Fonts/StretchyCharacters.h"

#include <map>
#include <memory>
#include <QPainterPath>
#include <vector>

class FontFace;
class QRawFont;

class FormulaFont
{
public:
    // Null when the font has no table for formulas.
    static std::unique_ptr<FormulaFont> read(FontFace& face, QRawFont const& font);
    ~FormulaFont();

    double axisHeight() const { return axisHeight_; }
    double fractionRuleThickness() const { return fractionRuleThickness_; }

    // The codes of its glyphs are their numbers. From here on they are glyphs that the program makes.
    static constexpr std::uint16_t FirstMadeGlyph = 0xF000;

    StretchGlyphs const& stretchGlyphs(char32_t character, StretchUse use);

    struct MadeGlyph
    {
        QPainterPath outline;
        double advance = 0;
        bool isRule = false; // as long as its advance, but at least a point
    };
    // Null for a code that was not made.
    const MadeGlyph* madeGlyph(std::uint16_t code) const;
    // How far a glyph leans out over its advance, by the font's own word.
    double italicCorrection(std::uint32_t code) const;

private:
    struct Tables;

    FormulaFont(FontFace& face, std::unique_ptr<Tables> tables);

    struct Part
    {
        std::uint16_t glyph = 0;
        bool isExtender = false;
        bool isUniform = false; // along its length, so that it can be cut anywhere
    };
    std::vector<std::uint16_t> variants(std::uint32_t glyph, bool vertical) const;
    std::vector<Part> assembly(std::uint32_t glyph, bool vertical) const;

    StretchGlyphs findStretchGlyphs(char32_t character, StretchUse use);
    StretchGlyphs radicalBar();
    void chooseSizes(StretchGlyphs& glyphs, std::vector<std::uint16_t> const& variants,
                     bool isLargeOperator) const;
    void choosePieces(StretchGlyphs& glyphs, std::vector<Part> const& parts, bool vertical);
    double heightOf(std::uint16_t glyph) const;

    std::uint16_t make(MadeGlyph glyph);
    std::uint16_t makeRule(double top, double thickness);
    std::uint16_t makeCutExtender(std::uint16_t glyph, bool vertical);
    // With the baseline and the right end where radicals want them.
    std::uint16_t makeRadicalSign(std::uint16_t glyph);

    FontFace& face_;
    std::unique_ptr<Tables> tables_;
    double axisHeight_;
    double fractionRuleThickness_;
    double radicalRuleThickness_;
    double radicalDegreeRaise_;
    double displayOperatorHeight_;
    std::vector<MadeGlyph> made_;
    std::map<std::pair<char32_t, StretchUse>, StretchGlyphs> stretched_;
};
