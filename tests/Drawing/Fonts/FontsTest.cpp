// Fonts as text and formulas need them. The families come from the packages that the program needs.
#include "Support/Desktop.h"
#include "Support/StyleWith.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/AbsentFonts.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/Fonts/StretchyCharacters.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GraphicsPath.h"
#include "Foundation/InternedStrings.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Support/Fixtures.h"

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>
#include <sstream>

namespace {

constexpr FixCoord Size = 12 * FixCoordsPerPoint;

Font* fontOf(const char* family, FixCoord size = Size)
{
    return SetFontSize(SetFontFamily(GetDefaultFont(), InternText(family)), size);
}

struct TableRow
{
    char32_t code;
    std::string name, kind, drawnAs;
};

// The characters that the program knows.
std::vector<TableRow> tableRows()
{
    std::istringstream lines(test::readFile(test::sourcePath("resources/characters.tsv")));
    std::vector<TableRow> rows;
    for (std::string line; std::getline(lines, line);) {
        std::vector<std::string> fields;
        std::istringstream columns(line);
        for (std::string field; std::getline(columns, field, '\t');)
            fields.push_back(field);
        fields.resize(8);
        if (fields[0].starts_with("U+"))
            rows.push_back(
                {char32_t(std::stoul(fields[0].substr(2), nullptr, 16)), fields[1], fields[3], fields[5]});
    }
    return rows;
}

// The ink that drawing leaves on paper, in whole pixels.
Rect paintedInk(std::function<void(Graphics& graphics)> const& draw)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(400, 100, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    {
        const GraphicsScope port(*graphics);
        draw(*graphics);
    }
    graphics->flush();
    Rect ink = InvertedRect;
    for (FixCoord y = 0; y < 100; ++y)
        for (FixCoord x = 0; x < 400; ++x)
            if ((GetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(y)) & 0xFF) < 160)
                ink.unionWith({x * 16, y * 16, x * 16 + 16, y * 16 + 16});
    return ink;
}

Rect movedBy(Rect rect, Point const& by)
{
    OffsetRect(rect, by.x, by.y);
    return rect;
}

FixCoord heightOf(Font* font, std::uint16_t glyph)
{
    return GetGlyphInkBounds(font, glyph).height();
}

}

TEST(Fonts, FamilySizeAndStyleMakeTheWidth)
{
    Font* const plain = fontOf("TeX Gyre Pagella");
    Font* const mono = fontOf("DejaVu Sans Mono");
    const std::u16string_view text = u"Hello, formula";
    const FixCoord width = GetWidthOfString(plain, text);
    EXPECT_NEAR(width * 4, GetWidthOfString(fontOf("TeX Gyre Pagella", Size * 4), text),
                8 * int(text.size()));
    EXPECT_GT(GetWidthOfString(SetFontWeight(plain, BoldFontWeight), text), width);
    EXPECT_LT(GetWidthOfString(SetFontSlant(plain, ItalicFontSlant), text), width);
    EXPECT_EQ(GetWidthOfCharacter(mono, 'i'), GetWidthOfCharacter(mono, 'W'));
    EXPECT_TRUE(GetFontMetrics(mono).isMonospaced);
    EXPECT_TRUE(GetFontMetrics(plain).isSerifed);
    EXPECT_EQ(GetWidthOfString(SetFontColor(plain, {65535, 0, 0}), text), width);

    // Tracking widens each character, whole-point layout keeps to whole points.
    EXPECT_EQ(GetWidthOfString(SetFontTracking(plain, 16), text), width + 16 * int(text.size()));
    CellStyle* const whole = test::styleWith(CellStyleWithFont(GetBaseCellStyle(), plain),
                                             "{PrivateFontOptions -> {\"FontType\" -> \"Bitmap\"}}");
    EXPECT_EQ(0, GetWidthOfString(whole->font, text) % FixCoordsPerPoint);
}

TEST(Fonts, AMissingFamilyHasAStandIn)
{
    Font* const missing = fontOf("No Such Family At All");
    EXPECT_GT(GetWidthOfString(missing, u"text"), 0);
    EXPECT_GT(GetFontMetrics(missing).xHeight, 0);
    const std::vector<std::string> absent = AbsentFontFamilies();
    EXPECT_EQ(std::ranges::count(absent, "No Such Family At All"), 1);
    EXPECT_EQ(std::ranges::count(absent, "DejaVu Sans Mono"), 0);
}

TEST(Fonts, CharactersThatNoneHasAreKnown)
{
    Font* const font = GetCompositeFont(fontOf("DejaVu Sans Mono"));
    constexpr char32_t unassigned = 0x50000;
    EXPECT_GT(GetWidthOfCharacter(font, U'a') + GetWidthOfCharacter(font, unassigned), 0);
    EXPECT_NE(CharactersWithoutFont().find("\xF1\x90\x80\x80"), std::string::npos);
    EXPECT_EQ(CharactersWithoutFont().find('a'), std::string::npos);
}

TEST(Fonts, EveryCharacterOfTheTableMeasuresAndDraws)
{
    Font* const font = GetCompositeFont(fontOf("TeX Gyre Pagella"));
    // These come from fonts that not every system has.
    const auto isEastAsian = [](char32_t code) { return (code >= 0x3000 && code < 0xA000) || code > 0xFF00; };
    int drawn = 0;
    for (TableRow const& row : tableRows()) {
        if (isEastAsian(row.code) || row.name == "Hourglass")
            continue;
        const CharacterGlyph glyph = GetCharacterComponent(font, row.code);
        EXPECT_NE(InternalFontIndex(), glyph.component) << "no font has " << row.name;
        const bool isPrivate = row.code >= 0xE000 && row.code <= 0xF8FF;
        const bool hasLooks = row.kind != "spacing" && (!isPrivate || !row.drawnAs.empty());
        if (!hasLooks)
            continue;
        ++drawn;
        EXPECT_FALSE(GetCharacterBounds(font, row.code).isEmpty()) << row.name << " has no ink";
    }
    EXPECT_GT(drawn, 1000);
}

// Some fonts have glyphs for them.
TEST(Fonts, CharactersThatOnlySteerTextTakeNoRoom)
{
    for (char const* family : {"TeX Gyre Pagella", "DejaVu Sans Mono"})
        for (const char32_t character : {0x9, 0xAD, 0x2061, 0x200B, 0xFEFF}) {
            Font* const font = fontOf(family);
            EXPECT_EQ(0, GetWidthOfCharacter(font, character)) << family << ' ' << std::uint32_t(character);
            EXPECT_EQ(EmptyRect, GetCharacterBounds(font, character))
                << family << ' ' << std::uint32_t(character);
        }
}

TEST(Fonts, MeasuresGoWithTheLastFontThatUsesThem)
{
    const auto measuredOf = [](FixCoord size) { return MeasuredFont::get(fontOf("DejaVu Sans", size)); };
    MeasurementsOf(fontOf("DejaVu Sans", 777));
    std::weak_ptr<MeasuredFont> const measured = measuredOf(777);
    EXPECT_FALSE(measured.expired());
    SweepCellStyles();
    EXPECT_TRUE(measured.expired());
    // An advance of any length keeps its sign.
    EXPECT_GT(GetWidthOfCharacter(fontOf("DejaVu Sans", 1 << 24), 'm'), 0);
}

TEST(Fonts, WhatNoFontHasIsAFrame)
{
    Font* const font = GetCompositeFont(fontOf("TeX Gyre Pagella"));
    EXPECT_EQ(InternalFontIndex(), GetCharacterComponent(font, 0xE001).component);
    EXPECT_FALSE(GetCharacterBounds(font, 0xE001).isEmpty());
    EXPECT_EQ(0, GetWidthOfCharacter(font, '\n'));
}

// Latin, operators of the formula font, Cyrillic from the system, a private sign of two characters, a letter
// beyond 16 bits.
TEST(Fonts, PaintsWhereItMeasures)
{
    for (const char* const family : {"TeX Gyre Pagella", "DejaVu Sans Mono"})
        for (const std::u16string_view text :
             {u"(xyz)", u"a\u2211b\u2264c", u"\u0414\u0430", u"x\uF51Fy", u"\U0001D400B"}) {
            Font* const font = fontOf(family, Size * 2);
            const Point at{320, 800};
            const Rect measured = movedBy(GetUnicodeTextBounds(font, text), at);
            const Rect painted = paintedInk([&](Graphics& graphics) {
                graphics.moveTo(at);
                DrawTextAtCurrentPoint(graphics, font, text);
                EXPECT_EQ(at.x + GetWidthOfString(font, text), graphics.currentPoint().x);
            });
            SCOPED_TRACE(ToUTF8(text) + " in " + family);
            EXPECT_NEAR(measured.left, painted.left, 20);
            EXPECT_NEAR(measured.top, painted.top, 20);
            EXPECT_NEAR(measured.right, painted.right, 20);
            EXPECT_NEAR(measured.bottom, painted.bottom, 20);
        }
}

// Justified text ends where the line does: blanks take the extra space, or every character when there is
// none.
TEST(Fonts, ARunOfALineTakesExtraSpace)
{
    Font* const font = fontOf("TeX Gyre Pagella", Size * 2);
    constexpr FixCoord left = 320, extra = 479;
    for (const std::u16string_view text : {u"a bb c H", u"abbcH"}) {
        const FixCoord width = GetWidthOfString(font, text);
        const Rect painted = paintedInk([&](Graphics& graphics) {
            EXPECT_EQ(width + extra, DrawTextRun(graphics, left, 800, font, 320, 160, text, extra, false));
        });
        const FixCoord lastShare = text.find(u' ') == text.npos ? extra / 5 : 0;
        EXPECT_NEAR(left + width + extra - lastShare, painted.right, 40);
    }
    const Rect band = paintedInk([&](Graphics& graphics) {
        DrawTextRun(graphics, left, 800, SetFontBackground(font, TypedColor(RGBColor{})), 320, 160, u"x", 0,
                    true);
    });
    EXPECT_EQ((Rect{left, 480, (left + GetWidthOfString(font, u"x")) / 16 * 16, 960}), band);
}

// As books do; formulas, code and all that stands beside a blank keep to the advances.
TEST(Fonts, LettersOfRunningTextAreKerned)
{
    for (char const* family : {"TeX Gyre Pagella", "TeX Gyre Heros", "DejaVu Sans", "DejaVu Sans Mono"}) {
        SCOPED_TRACE(family);
        Font* const plain = GetCompositeFont(fontOf(family, Size * 4));
        Font* const kerned = GetRunningTextFont(fontOf(family, Size * 4));
        const auto kerning = [&](std::u16string_view text) {
            return GetWidthOfString(kerned, text) - GetWidthOfString(plain, text);
        };
        const bool isCode = GetFontMetrics(plain).isMonospaced;
        for (std::u16string_view pair : {u"AV", u"To", u"Wa", u"\u201CA"})
            EXPECT_EQ(kerning(pair) < 0, !isCode) << ToUTF8(pair);
        for (std::u16string_view apart : {u"A V", u"A\u2211V", u"e\u0301", u"nn", u"\u05D0\u05D1"})
            EXPECT_EQ(kerning(apart), 0) << ToUTF8(apart);
        EXPECT_EQ(kerning(u"AVA To"), kerning(u"AV") + kerning(u"VA") + kerning(u"To"));
    }
}

TEST(Fonts, TheHalvesOfAPairAreOneCharacter)
{
    Font* const font = fontOf("TeX Gyre Pagella");
    const std::u16string_view text = u"a \U0001D400";
    FixCoord positions[5];
    EXPECT_EQ(1, MeasureText(font, text, positions));
    EXPECT_EQ(0, positions[0]);
    EXPECT_EQ(GetWidthOfString(font, u"a "), positions[2]);
    EXPECT_EQ(positions[3], positions[4]);
    EXPECT_EQ(GetWidthOfString(font, text), positions[4]);
    EXPECT_EQ(2, CharacterUnitsBefore(text.data(), 4));
    EXPECT_EQ(1, CharacterUnits(text.data() + 3, 1));
}

TEST(Fonts, SignsGrowInSizesAndPieces)
{
    Font* const font = GetStretchyFont(fontOf("TeX Gyre Pagella"));
    for (const Unicode sign : {u'(', u'{', u'|', u'\u2211', u'\u222B', u'\uF3A6'}) {
        const StretchyCharacter* const span = FindStretchyCharacter(sign);
        ASSERT_TRUE(span && span->sizeCount > 0) << std::hex << int(sign);
        EXPECT_EQ(StretchKind::Vertical, span->kind);
        Font* const glyphs = GetComponentFont(font, span->fontIndex);
        for (int i = 1; i < span->sizeCount; ++i)
            EXPECT_GE(heightOf(glyphs, span->sizeGlyphs[i]), heightOf(glyphs, span->sizeGlyphs[i - 1]));
        EXPECT_EQ(heightOf(glyphs, span->sizeGlyphs[0]) > 0, true);
        if (span->pieceFlags & StretchyCharacter::NoExtender)
            continue;
        // Short enough that whole ones come close to any length, and all in one line.
        const Rect extender = GetGlyphInkBounds(glyphs, span->extenderGlyph);
        EXPECT_LE(extender.height(), Size / 4 + 1);
        for (const std::uint16_t piece : {span->topGlyph, span->bottomGlyph}) {
            if (piece) {
                const Rect ink = GetGlyphInkBounds(glyphs, piece);
                EXPECT_LE(ink.left, extender.left + 1);
                EXPECT_GE(ink.right, extender.right - 1);
            }
        }
        EXPECT_TRUE(GetGlyphOutline(glyphs, span->sizeGlyphs[0]));
    }
    EXPECT_EQ(StretchyCharacter::TopPiece | StretchyCharacter::MiddlePiece | StretchyCharacter::BottomPiece,
              FindStretchyCharacter('{')->pieceFlags);
    EXPECT_GE(FindStretchyCharacter(0x2211)->sizeCount, 3);
    EXPECT_EQ(StretchKind::Horizontal, FindStretchyCharacter(0x2192)->kind);
    EXPECT_TRUE(IsStretchyScriptCharacter('^'));
    EXPECT_FALSE(IsStretchyCharacter('a'));
}

TEST(Fonts, SignsDoNotDependOnTheWeightOfTheText)
{
    Font* const plain = fontOf("TeX Gyre Pagella");
    for (Font* const text : {SetFontWeight(plain, BoldFontWeight), SetFontSlant(plain, ItalicFontSlant)})
        for (const Unicode sign : {u'(', u'\uF3A6', u'\uF3A7'}) {
            const StretchyCharacter* const span = FindStretchyCharacter(sign);
            for (const std::uint16_t glyph : {span->sizeGlyphs[0], span->extenderGlyph})
                EXPECT_EQ(GetGlyphInkBounds(GetComponentFont(GetStretchyFont(plain), span->fontIndex), glyph),
                          GetGlyphInkBounds(GetComponentFont(GetStretchyFont(text), span->fontIndex), glyph));
        }
}

// The bar begins where the sign ends, level with its top.
TEST(Fonts, TheRadicalSignAndItsBarMeet)
{
    Font* const font = GetStretchyFont(fontOf("TeX Gyre Pagella", Size * 4));
    const StretchyCharacter &sign = *FindStretchyCharacter(0xF3A6), &bar = *FindStretchyCharacter(0xF3A7);
    Font* const glyphs = GetComponentFont(font, sign.fontIndex);
    ASSERT_EQ(sign.sizeCount, bar.sizeCount);
    for (int i = 0; i < sign.sizeCount; ++i) {
        const Rect signInk = GetGlyphInkBounds(glyphs, sign.sizeGlyphs[i]);
        const Rect barInk = GetGlyphInkBounds(glyphs, bar.sizeGlyphs[i]);
        EXPECT_NEAR(signInk.top, barInk.top, 1);
        EXPECT_NEAR(signInk.right, GetGlyphMetrics(glyphs, sign.sizeGlyphs[i]).advance, 1);
    }
    EXPECT_EQ(0, GetGlyphInkBounds(glyphs, bar.extenderGlyph).top);
}

TEST(Fonts, FormulasShareOneAxis)
{
    const FontMetrics pagella = GetFontMetrics(GetCompositeFont(fontOf("TeX Gyre Pagella")));
    const FontMetrics mono = GetFontMetrics(GetCompositeFont(fontOf("DejaVu Sans Mono")));
    EXPECT_EQ(pagella.axisOffset, mono.axisOffset);
    EXPECT_EQ(pagella.emWidth, mono.emWidth);
    EXPECT_EQ(pagella.thickness, mono.thickness);
    EXPECT_GT(pagella.digitHeight, pagella.xHeight);
    EXPECT_GT(pagella.descenderDepth, 0);
}

// Limits follow the slant of an integral, and superscripts that of a slanted letter.
TEST(Fonts, SlantedSignsLeanOut)
{
    Font* const font = GetCompositeFont(fontOf("TeX Gyre Pagella", Size * 4));
    EXPECT_GT(GetItalicCorrection(font, 0x222B), 0);
    EXPECT_EQ(0, GetItalicCorrection(font, 'f'));
    EXPECT_GT(GetItalicCorrection(SetFontSlant(font, ItalicFontSlant), 'f'), 0);
}

TEST(Fonts, ABrokenPairOfBytesTakesNothingAlong)
{
    EXPECT_EQ(u"\uFFFD\"", FontEncoding::named("ShiftJIS").decodeText("\x83\""));
    EXPECT_EQ(u"\uFFFD\n\u30A2", FontEncoding::named("ShiftJIS").decodeText("\x83\n\x83\x41"));
}

TEST(Fonts, BytesMeanWhatTheEncodingSays)
{
    Font* const font = fontOf("TeX Gyre Pagella");
    const struct
    {
        const char* encoding;
        std::string_view bytes;
        std::u16string_view characters;
    } cases[] = {
        {"MacintoshRoman", "\x8A", u"\u00E4"},
        {"WindowsGreek", "a\xE1", u"a\u03B1"},
        {"MacintoshGreek", "a\xE1", u"a\u03B1"},
        {"Symbol", "a\xB3", u"\u03B1\u2265"},
        {"ShiftJIS", "\x83\x41.\xB1", u"\u30A2.\uFF71"},
        {"ISO8859-2", "\xB1", u"\u0105"},
        {"UTF8", "\xC3\xA4\xF0\x9D\x90\x80", u"\u00E4\U0001D400"},
        {"Unicode", std::string_view("\0a", 2), u"a"},
    };
    for (auto const& test : cases) {
        SCOPED_TRACE(test.encoding);
        Font* const encoded = SetFontCharacterEncoding(font, InternText(test.encoding));
        EXPECT_EQ(test.characters, FontEncoding::of(encoded).decodeText(test.bytes));
        EXPECT_EQ(test.bytes, FontEncoding::of(encoded).encode(test.characters));
        if (FontEncoding::of(encoded).kind() == CharacterSetKind::Unicode)
            continue;
        std::u16string codes;
        for (const char byte : test.bytes)
            codes += char16_t(std::uint8_t(byte));
        EXPECT_EQ(test.characters, DecodeFontCodes(codes, encoded));
    }
}

TEST(Fonts, MeasuresComeBackAfterAChangeOfTheFonts)
{
    Font* const font = fontOf("TeX Gyre Pagella");
    const FixCoord width = GetWidthOfString(font, u"x\u2211");
    const StretchyCharacter* const span = FindStretchyCharacter('(');
    RebuildFontTables();
    EXPECT_EQ(width, GetWidthOfString(font, u"x\u2211"));
    EXPECT_EQ(span, FindStretchyCharacter('('));
    EXPECT_GT(heightOf(GetComponentFont(GetStretchyFont(font), span->fontIndex), span->sizeGlyphs[0]), 0);
}
