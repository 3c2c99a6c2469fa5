#include "Drawing/Fonts/Faces/GlyphSet.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Foundation/Everlasting.h"

#include <map>

namespace {

// Appends a glyph to a shape at its present end.
void addGlyph(GlyphShape& shape, const FontFace& face, quint32 glyph)
{
    FontFace::Glyph const& measured = face.measure(glyph);
    if (!measured.ink.isEmpty())
        shape.pieces.push_back({&face, glyph, shape.advance, {}});
    shape.ink |= measured.ink.translated(shape.advance, 0);
    shape.advance += measured.advance;
}

class Characters final : public GlyphSet
{
public:
    explicit Characters(FontFace& face) : GlyphSet(&face) {}

private:
    std::unique_ptr<GlyphShape> makeShape(char32_t character) override
    {
        const quint32 glyph = character == NoGlyph ? 0 : face_->glyphOf(character);
        if (glyph == 0)
            return nullptr;
        auto shape = std::make_unique<GlyphShape>();
        addGlyph(*shape, *face_, glyph);
        const FormulaFont* const formulas = face_->formulaFont();
        shape->italicCorrection =
            formulas ? formulas->italicCorrection(glyph) : std::max(0.0, shape->ink.right() - shape->advance);
        return shape;
    }
};

// A code is the number of a glyph of the formula font, or of one that was made for it.
class MathGlyphCodes final : public GlyphSet
{
public:
    explicit MathGlyphCodes(FontFace& face) : GlyphSet(&face) {}

private:
    std::unique_ptr<GlyphShape> makeShape(char32_t code) override
    {
        const FormulaFont* const formulas = face_->formulaFont();
        if (!formulas || code == 0 || code > 0xFFFF)
            return nullptr;
        auto shape = std::make_unique<GlyphShape>();
        if (code >= FormulaFont::FirstMadeGlyph) {
            const FormulaFont::MadeGlyph* const made = formulas->madeGlyph(std::uint16_t(code));
            if (!made)
                return nullptr;
            shape->pieces.push_back({nullptr, 0, 0, made->outline});
            shape->ink = made->outline.boundingRect();
            shape->advance = made->advance;
            shape->isRule = made->isRule;
            return shape;
        }
        addGlyph(*shape, *face_, code);
        shape->italicCorrection = formulas->italicCorrection(code);
        // Accents have no advance; so they stand centred all the same.
        if (shape->advance == 0)
            shape->advance = shape->ink.right();
        return shape;
    }
};

// A private code is drawn as the characters that the table gives for it, any other character as itself. What
// the formula font lacks of them comes from the plain text font.
class PrivateShapeCodes final : public GlyphSet
{
public:
    PrivateShapeCodes(FontFace& face, FontStyle style) : GlyphSet(&face), style_(style) {}

private:
    std::unique_ptr<GlyphShape> makeShape(char32_t code) override
    {
        auto shape = std::make_unique<GlyphShape>();
        const std::u32string_view shown = PrivateCharacterShape(code);
        for (const char32_t character : shown.empty() ? std::u32string_view(&code, 1) : shown) {
            const FontFace* face = face_;
            if (!face->glyphOf(character))
                face = &FontFace::get(PlainTextFamily(face_->isMonospaced()), style_);
            const quint32 glyph = face->glyphOf(character);
            if (!glyph)
                return nullptr;
            addGlyph(*shape, *face, glyph);
        }
        return shape;
    }

    const FontStyle style_;
};

class InternalGlyphs final : public GlyphSet
{
public:
    InternalGlyphs() : GlyphSet(nullptr) {}

private:
    std::unique_ptr<GlyphShape> makeShape(char32_t) override
    {
        constexpr double Advance = 0.6, Height = 0.7, Margin = 0.06, Line = 0.04;
        const QRectF frame(Margin, -Height, Advance - 2 * Margin, Height);
        auto shape = std::make_unique<GlyphShape>();
        QPainterPath outline;
        outline.addRect(frame);
        outline.addRect(frame.adjusted(Line, Line, -Line, -Line));
        shape->pieces.push_back({nullptr, 0, 0, outline});
        shape->ink = frame;
        shape->advance = Advance;
        return shape;
    }
};

using GlyphSets = std::map<std::tuple<std::string, bool, bool, std::string>, std::unique_ptr<GlyphSet>>;
GlyphSets& glyphSets()
{
    static Everlasting<GlyphSets> only;
    return *only;
}

std::unique_ptr<GlyphSet> makeSet(FontFace& face, FontStyle style, std::string_view encoding)
{
    if (encoding == GlyphSet::MathGlyphs)
        return std::make_unique<MathGlyphCodes>(face);
    if (encoding == GlyphSet::PrivateShapes)
        return std::make_unique<PrivateShapeCodes>(face, style);
    return std::make_unique<Characters>(face);
}

}

GlyphSet& GlyphSet::get(std::string_view family, FontStyle style, std::string_view encoding)
{
    // The numbers of glyphs are those of one face, whatever the weight and slant of the text.
    if (encoding == MathGlyphs)
        style = {};
    const bool isOwn = encoding == MathGlyphs || encoding == PrivateShapes;
    auto& set = glyphSets()[{std::string(family), style.isBold, style.isItalic,
                             std::string(isOwn ? encoding : std::string_view())}];
    if (!set)
        set = makeSet(FontFace::get(family, style), style, encoding);
    return *set;
}

GlyphSet& GlyphSet::internal()
{
    static Everlasting<InternalGlyphs> only;
    return *only;
}

const GlyphShape* GlyphSet::shape(char32_t code)
{
    const auto [place, isNew] = shapes_.try_emplace(code);
    if (isNew)
        place->second = makeShape(code);
    return place->second.get();
}

void ForgetGlyphSets()
{
    glyphSets().clear();
}
