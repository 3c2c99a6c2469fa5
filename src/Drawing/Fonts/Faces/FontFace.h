// One typeface of the platform in one style, measured in parts of an em, so that widths grow evenly with the
// size. y grows downward. For the sources of this floor only.
#pragma once

#include "Foundation/Types.h"

#include <memory>
#include <QPainterPath>
#include <QRawFont>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

class FormulaFont;
class ShapingFont;

struct FontStyle
{
    bool isBold = false;
    bool isItalic = false;

    friend bool operator==(FontStyle const&, FontStyle const&) = default;
};

class FontFace
{
public:
    // The platform's font of that name, or what it gives in its place. Good until ForgetFontFaces.
    static FontFace& get(std::string_view family, FontStyle style);
    // Whether the platform has a family of that name.
    static bool isInstalled(std::string_view family);
    // Whether it has a slanted form of its own; the platform would lean the upright one over.
    static bool isInstalledSlanted(std::string_view family);

    ~FontFace();
    FontFace(FontFace const&) = delete;
    FontFace& operator=(FontFace const&) = delete;

    // 0 for a character that it lacks.
    quint32 glyphOf(char32_t character) const;

    // What the toolkit can't tell by this glyph: a character beyond U+FFFF that was asked for, or one of
    // which it is a larger size. 0 for others.
    char32_t rareCharacterOf(quint32 glyph) const;
    void noteSizes(char32_t character, std::span<std::uint16_t const> glyphs);

    struct Glyph
    {
        double advance = 0;
        QRectF ink; // empty for a blank
    };
    Glyph const& measure(quint32 glyph) const;
    QPainterPath outline(quint32 glyph) const;

    double ascent() const { return ascent_; }
    double descent() const { return descent_; }
    bool isMonospaced() const { return isMonospaced_; }
    bool isSerifed() const { return isSerifed_; }
    // Whether other signs stand in the places of letters.
    bool isOfSigns() const { return isOfSigns_; }
    std::string const& postScriptName() const { return postScriptName_; }

    // The same at a size, to draw with.
    QRawFont atSize(double pixels) const;

    // How far the second stands from where the first one ends, in running text.
    double kerning(char32_t first, char32_t second) const;

    // What the font knows about formulas; null when it knows nothing.
    FormulaFont* formulaFont();

private:
    explicit FontFace(QFont const& font);

    QRawFont font_;
    double ascent_;
    double descent_;
    bool isMonospaced_;
    bool isSerifed_;
    bool isOfSigns_;
    bool hasLetters_; // not where no font is installed
    std::string postScriptName_;
    mutable std::unordered_map<quint32, char32_t> rareCharacters_;
    mutable std::unordered_map<quint32, Glyph> glyphs_;
    mutable std::unordered_map<int, QRawFont> sizes_; // by sixteenths of a pixel
    mutable std::unique_ptr<ShapingFont> shaping_;
    mutable std::unordered_map<std::uint64_t, double> pairs_;
    std::unique_ptr<FormulaFont> formulaFont_;
    bool hasLookedForFormulas_ = false;
};

void ForgetFontFaces();
