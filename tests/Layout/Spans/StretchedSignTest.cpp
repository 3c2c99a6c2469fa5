#include "Layout/Spans/StretchedSign.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Graphics.h"
#include "Drawing/GraphicsPath.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Layout/Spans/GlyphOutlines.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Rounding = SpanOptions::Rounding;

constexpr FixCoord Size = 12 * FixCoordsPerPoint;

class StretchedSigns : public testing::Test
{
protected:
    StretchedSigns()
    {
        font = SetFontSize(SetFontFamily(GetDefaultFont(), "TeX Gyre Pagella"), Size);
        axis = GetFontMetrics(GetStretchyFont(font)).axisOffset;
        options = SpanOptions::exact();
        options.rounding = Rounding::Round;
    }

    // Covers so much above and below the axis.
    StretchedSign around(Unicode character, FixCoord half) const
    {
        StretchedSign sign(FindStretchyCharacter(character));
        sign.stretchToHeight(font, options, half + axis, half - axis);
        return sign;
    }
    StretchedSign across(Unicode character, FixCoord width) const
    {
        StretchedSign sign(FindStretchyCharacter(character));
        sign.stretchToWidth(font, options, width);
        return sign;
    }
    StretchMeasures const& glyphs(Unicode character) const
    {
        return *StretchMeasures::of(*FindStretchyCharacter(character), font);
    }

    Font* font;
    FixCoord axis;
    SpanOptions options;
};

FixCoord heightOf(StretchedSign const& sign)
{
    return sign.ascent + sign.descent;
}

TEST_F(StretchedSigns, TakeTheSizeThatTheRoundingAsksFor)
{
    std::array<Rect, StretchyCharacter::MostSizes> const& sizes = glyphs(u'(').sizes;
    const FixCoord small = sizes[2].height(), large = sizes[3].height();
    ASSERT_GT(large - small, 4);
    const FixCoord middle = (small + large) / 2;
    const struct
    {
        Rounding rounding;
        FixCoord asked, taken;
    } cases[] = {{Rounding::Round, middle - 2, small},  {Rounding::Round, middle + 2, large},
                 {Rounding::Ceiling, small + 2, large}, {Rounding::Ceiling, small, small},
                 {Rounding::Floor, large - 2, small},   {Rounding::Floor, large, small}};
    for (auto const& [rounding, asked, taken] : cases) {
        options.rounding = rounding;
        EXPECT_EQ(taken, heightOf(around(u'(', asked / 2))) << int(rounding) << ' ' << asked;
    }
}

TEST_F(StretchedSigns, AreJoinedToTheLengthAskedForButNeverShorterThanTheirPieces)
{
    StretchMeasures const& brace = glyphs(u'{');
    const FixCoord longest = 40 * Size;
    EXPECT_EQ(longest, heightOf(around(u'{', longest / 2)));
    EXPECT_EQ(longest, across(0x23DE, longest).width);

    // Beyond the ready sizes the length is never off by more than an extender on each side of the middle.
    const FixCoord smallest = brace.smallestJoined.height(), step = 2 * brace.extender.height();
    for (FixCoord asked = brace.largest().height(); asked < smallest + 3 * step; asked += 2) {
        const FixCoord height = heightOf(around(u'{', asked / 2));
        EXPECT_TRUE(height >= smallest || height == brace.largest().height()) << asked;
        EXPECT_LE(std::abs(height - asked), step) << asked;
    }
}

TEST_F(StretchedSigns, StandAroundTheAxisUnlessTheyNeedNot)
{
    options.isSymmetric = true;
    StretchedSign bracket(FindStretchyCharacter(u'['));
    bracket.stretchToHeight(font, options, 20 * Size, 0);
    EXPECT_NEAR(bracket.ascent - axis, bracket.descent + axis, 1);
    EXPECT_NEAR(bracket.ascent, 20 * Size, 1);

    options.isSymmetric = false;
    bracket.stretchToHeight(font, options, 20 * Size, 0);
    EXPECT_EQ(0, bracket.descent);
    EXPECT_EQ(20 * Size, bracket.ascent);
}

TEST_F(StretchedSigns, KeepToTheirLimitsAndCoverTheirShare)
{
    const FixCoord parenthesis = GetCharacterBounds(GetStretchyFont(font), u'(').height();
    options.minSize = 30;
    EXPECT_NEAR(30 * parenthesis, heightOf(around(u'|', Size)), 2);
    EXPECT_NEAR(30 * parenthesis, heightOf(around(u'|', 0)), 2);
    // The least is the stronger one.
    options.maxSize = 20;
    EXPECT_NEAR(30 * parenthesis, heightOf(around(u'|', 100 * Size)), 2);
    options.minSize = OptionCode::Automatic;
    EXPECT_NEAR(20 * parenthesis, heightOf(around(u'|', 100 * Size)), 2);
    options.maxSize = OptionCode::Infinity;
    EXPECT_NEAR(200 * Size, heightOf(around(u'|', 100 * Size)), 2);

    options.ascentFactor = options.descentFactor = 0.5;
    options.ascentOffset = options.descentOffset = -10;
    EXPECT_NEAR(200 * Size - 20 * GetFontMetrics(GetStretchyFont(font)).xHeight,
                heightOf(around(u'|', 100 * Size)), 2);
    options.ascentOffset = options.descentOffset = -200;
    EXPECT_NEAR(100 * Size, heightOf(around(u'|', 100 * Size)), 2);
}

TEST_F(StretchedSigns, StayWithinBoundsWhateverTheyAreTold)
{
    constexpr double values[] = {
        -1e300, -1, 0, 1e-300, 1e6, 1e300, OptionCode::Infinity, OptionCode::Automatic};
    std::mt19937 random{1};
    const auto any = [&] { return values[random() % std::size(values)]; };
    for (int i = 0; i < 2000; ++i) {
        options.isSymmetric = random() % 2;
        options.isLargeOperator = random() % 2;
        options.rounding = Rounding(random() % 3);
        for (double* const option :
             {&options.minSize, &options.maxSize, &options.lineThickness, &options.ascentFactor,
              &options.descentFactor, &options.ascentOffset, &options.descentOffset})
            *option = random() % 2 ? OptionCode::Automatic : any();
        const FixCoord asked = random() % 4 ? FixCoord(random() % 1000) : UnboundedWidth;
        for (const Unicode character : {u'(', u'\u2211', u'\u27E8', u'\u2502', u'\u2192', u'\u2500'}) {
            StretchedSign sign(FindStretchyCharacter(character));
            if (sign.character().isVertical())
                sign.stretchToHeight(font, options, asked, asked / 3);
            else
                sign.stretchToWidth(font, options, asked);
            EXPECT_GE(heightOf(sign), 0);
            EXPECT_LE(heightOf(sign), UnboundedWidth);
            EXPECT_GE(sign.width, 0);
            EXPECT_LE(sign.width, UnboundedWidth);
        }
    }
}

// Code would not stand in columns with brackets of another font.
TEST_F(StretchedSigns, LettersLeaveBracketsAsTheyAre)
{
    for (char const* const family : {"DejaVu Sans Mono", "DejaVu Sans", "TeX Gyre Pagella"}) {
        Font* const text = SetFontFamily(font, family);
        SpanOptions usual = SpanOptions::of(CellStyleWithFont(GetBaseCellStyle(), text));
        for (const Unicode character : {u'(', u'[', u'}'}) {
            StretchedSign sign(FindStretchyCharacter(character));
            usual.coversLetters = true;
            for (const Unicode neighbour : {u'y', u'Q', u'a', u'b', u')'}) {
                const Rect ink = GetCharacterBounds(text, neighbour);
                sign.stretchToHeight(text, usual, CeilToPoint(-ink.top), CeilToPoint(ink.bottom));
                EXPECT_EQ(GetWidthOfCharacter(text, character), sign.width)
                    << family << ' ' << char(neighbour);
            }
            usual.coversLetters = false;
            sign.stretchToHeight(text, usual, 2 * Size, 2 * Size);
            EXPECT_NEAR(4 * Size, heightOf(sign), Size);
        }
    }
}

TEST_F(StretchedSigns, LargeOperatorsHaveTheirSizeWhateverStandsBesideThem)
{
    CellStyle* const style = CellStyleWithFont(GetBaseCellStyle(), font);
    StretchMeasures const& sum = glyphs(0x2211);
    for (const int level : {0, 1}) {
        options = SpanOptions::of(SetCellStyleScriptLevel(style, level, false), true);
        const Rect expected = sum.sizes[level == 0 ? 1 : 0];
        for (const FixCoord half : {0, Size / 4, Size / 2}) {
            const StretchedSign sign = around(0x2211, half);
            EXPECT_EQ(expected.height(), heightOf(sign)) << level << ' ' << half;
            EXPECT_NEAR(sign.ascent - axis, sign.descent + axis, 1);
        }
    }
}

TEST_F(StretchedSigns, RulesAreAsThickAsTheyAreTold)
{
    const FixCoord thickness = GetFontMetrics(GetStretchyFont(font)).thickness;
    for (const double factor : {OptionCode::Automatic, 2.0, 0.0}) {
        options.lineThickness = factor;
        const FixCoord expected = factor < 0 ? thickness : FixCoord(factor * thickness);
        EXPECT_EQ(expected, around(0x2502, Size).width);
        EXPECT_EQ(2 * Size, heightOf(around(0x2502, Size)));
        EXPECT_EQ(expected, heightOf(across(0x2500, Size)));
        EXPECT_EQ(Size, across(0x2500, Size).width);
    }
}

// Black where something is drawn.
class Picture
{
public:
    static constexpr int Side = 200;

    template <class Draw>
    explicit Picture(Draw draw) : bitmap(Bitmap::create(Side, Side, false))
    {
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
        {
            GraphicsScope port(*graphics);
            draw(*graphics);
        }
        graphics->flush();
    }

    int darkness(int x, int y) const
    {
        return 255 - int(GetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(y)) & 0xFF);
    }
    int darknessOfRow(int y) const
    {
        int sum = 0;
        for (int x = 0; x < Side; ++x)
            sum += darkness(x, y);
        return sum;
    }

private:
    CountedRef<Bitmap> bitmap;
};

// However the pieces are drawn they reach from end to end, and as one shape they are as dark all along.
TEST_F(StretchedSigns, AreDrawnWithoutGapsOrSeams)
{
    for (const bool asOutline : {false, true}) {
        CellStyle* const style = SetCellStyleBool(CellStyleWithFont(GetBaseCellStyle(), font),
                                                  StyleOption::SpanRenderingUsesOutlines, asOutline);
        for (const Unicode character : {u'(', u'|', u'{', u'\u2308', u'\u222B', u'\u27E6', u'\u21D5'}) {
            SCOPED_TRACE(testing::Message() << std::hex << int(character) << ' ' << asOutline);
            const StretchedSign sign = around(character, 80 * FixCoordsPerPoint);
            ASSERT_EQ(160 * FixCoordsPerPoint, heightOf(sign));
            // Between two pixels, where seams show most.
            const Picture picture([&](Graphics& graphics) {
                sign.draw(graphics, style, 50 * FixCoordsPerPoint + 5, 100 * FixCoordsPerPoint + axis + 3);
            });
            for (int y = 21; y < 179; ++y)
                ASSERT_GT(picture.darknessOfRow(y), 60) << y;
            EXPECT_EQ(0, picture.darknessOfRow(18));
            EXPECT_EQ(0, picture.darknessOfRow(182));
            // Clear of the ends and the middle.
            for (int y = 60; asOutline && y < 80; ++y)
                EXPECT_NEAR(picture.darknessOfRow(60), picture.darknessOfRow(y), 2) << y;
        }
    }
}

TEST_F(StretchedSigns, OnlyShapesThatFitAreMerged)
{
    const auto rectangles = [](std::initializer_list<Rect> rects) {
        CountedRef<GraphicsPath> path = CountedRef<GraphicsPath>::make();
        for (Rect const& rect : rects) {
            path->moveTo(rect.left, rect.top);
            path->lineTo(rect.right, rect.top);
            path->lineTo(rect.right, rect.bottom);
            path->lineTo(rect.left, rect.bottom);
            path->closePath();
        }
        return path;
    };
    const auto count = [](GraphicsPath const& path, GraphicsPath::OperationKind kind) {
        int found = 0;
        path.walkOperations([&](GraphicsPath::Operation const& operation, int) {
            found += operation.kind == kind;
            return false;
        });
        return found;
    };
    // Two legs each, and a dot that the joint does not touch.
    const auto above = rectangles({{0, 0, 10, 10}, {20, 0, 30, 10}, {12, 2, 18, 8}});
    const auto below = rectangles({{0, 40, 10, 50}, {20, 40, 30, 50}});
    const CountedRef<GraphicsPath> both = MergeOutlines(*above, *below, false);
    ASSERT_TRUE(both);
    EXPECT_EQ(3, count(*both, GraphicsPath::OperationKind::Close));
    EXPECT_EQ((Rect{0, 0, 30, 50}), both->getBounds());

    EXPECT_FALSE(MergeOutlines(*above, *rectangles({{0, 40, 10, 50}}), false));
    CountedRef<GraphicsPath> oval = CountedRef<GraphicsPath>::make();
    oval->addOval({0, 40, 30, 60});
    EXPECT_FALSE(MergeOutlines(*above, *oval, false));

    // One contour that has both legs, on one side or on both.
    const auto arch = CountedRef<GraphicsPath>::make();
    for (const Point corner : {Point{0, 0}, {30, 0}, {30, 10}, {20, 10}, {20, 5}, {10, 5}, {10, 10}, {0, 10}})
        if (arch->isEmpty())
            arch->moveTo(corner);
        else
            arch->lineTo(corner);
    arch->closePath();
    const CountedRef<GraphicsPath> gate = MergeOutlines(*arch, *below, false);
    ASSERT_TRUE(gate);
    EXPECT_EQ(1, count(*gate, GraphicsPath::OperationKind::Close));
    const CountedRef<GraphicsPath> frame = MergeOutlines(
        *arch,
        *[&] {
            CountedRef<GraphicsPath> bowl = CountedRef<GraphicsPath>::make();
            for (const Point corner :
                 {Point{0, 40}, {10, 40}, {10, 45}, {20, 45}, {20, 40}, {30, 40}, {30, 50}, {0, 50}})
                if (bowl->isEmpty())
                    bowl->moveTo(corner);
                else
                    bowl->lineTo(corner);
            bowl->closePath();
            return bowl;
        }(),
        false);
    ASSERT_TRUE(frame);
    EXPECT_EQ(2, count(*frame, GraphicsPath::OperationKind::Close));
}

// The bar is level with the top of the sign and part of the same shape.
TEST_F(StretchedSigns, RootsHaveOneShape)
{
    CellStyle* const style = CellStyleWithFont(GetBaseCellStyle(), font);
    for (const int points : {8, 14, 30, 60, 100}) {
        RadicalSign root;
        root.stretch(font, points * FixCoordsPerPoint, 0);
        EXPECT_GE(root.ascent() + root.descent(), points * FixCoordsPerPoint);
        EXPECT_GT(root.crookHeight(), 0);
        const int bar = 100;
        const Picture picture([&](Graphics& graphics) {
            root.draw(graphics, style, 10 * FixCoordsPerPoint, 150 * FixCoordsPerPoint + 5,
                      bar * FixCoordsPerPoint);
        });
        const int top = 150 - root.ascent() / FixCoordsPerPoint;
        const int start = 10 + root.width() / FixCoordsPerPoint;
        const auto darknessAt = [&](int x) {
            int sum = 0;
            for (int y = top - 2; y < top + 3; ++y)
                sum += picture.darkness(x, y);
            return sum;
        };
        for (int x = start + 2; x < start + bar - 2; ++x)
            ASSERT_NEAR(darknessAt(start + bar / 2), darknessAt(x), 2) << points << ' ' << x;
        EXPECT_EQ(0, darknessAt(start + bar + 3));
    }
}

}
