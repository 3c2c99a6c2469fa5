// What shows the codes of an encoding: glyphs by number, or outlines that the program makes. For the sources
// of this floor only.
#pragma once

#include <memory>
#include <QPainterPath>
#include <string_view>
#include <unordered_map>
#include <vector>

class FontFace;
struct FontStyle;

// Lengths are parts of an em.
struct GlyphShape
{
    struct Piece
    {
        const FontFace* face = nullptr; // draws the glyph; without one the outline is filled
        quint32 glyph = 0;
        double x = 0;
        QPainterPath outline;
    };

    std::vector<Piece> pieces; // none for a blank
    double advance = 0;
    double italicCorrection = 0;
    QRectF ink;
    bool isRule = false; // as long as its advance, but at least a point
};

class GlyphSet
{
public:
    // The encodings of the program's own fonts; every other name means characters.
    static constexpr std::string_view MathGlyphs = "MathGlyphs";
    static constexpr std::string_view PrivateShapes = "PrivateShapes";

    // Good until ForgetGlyphSets.
    static GlyphSet& get(std::string_view family, FontStyle style, std::string_view encoding);
    // Holds the frame that stands for a character no font has.
    static GlyphSet& internal();

    virtual ~GlyphSet() = default;

    // Null for a code that it has nothing for.
    const GlyphShape* shape(char32_t code);
    const FontFace* face() const { return face_; }

protected:
    explicit GlyphSet(FontFace* face) : face_(face) {}
    virtual std::unique_ptr<GlyphShape> makeShape(char32_t code) = 0;

    FontFace* const face_;

private:
    std::unordered_map<char32_t, std::unique_ptr<GlyphShape>> shapes_;
};

void ForgetGlyphSets();
