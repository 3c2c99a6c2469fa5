// Graphics that nobody would make, but a file may hold: they are laid out, drawn, and come back as they were
// written. Names of all primitives take part, whatever reads them.
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Support/BoxText.h"
#include "Support/RandomGraphicText.h"

namespace {

class RandomGraphic final : test::RandomGraphicText
{
public:
    using RandomGraphicText::RandomGraphicText;

    std::string make() { return "GraphicsBox[" + item(4) + options(); }

private:
    std::string number()
    {
        static constexpr char const* odd[] = {"0",        "-1",     "1.*^300",      "-1.*^300",
                                              "1.*^-300", "1.*^17", "-0.",          "Infinity",
                                              "x",        "\"y\"",  "Indeterminate"};
        return below(4) == 0 ? oneOf(odd) : std::to_string((below(2001) - 1000) / 100.0);
    }
    std::string pair() { return "{" + number() + ", " + number() + "}"; }
    std::string point()
    {
        switch (below(12)) {
        case 0:
            return "Scaled[" + pair() + "]";
        case 1:
            return "Offset[" + pair() + ", " + point() + "]";
        case 2:
            return "ImageScaled[" + pair() + "]";
        case 3:
            return number();
        default:
            return pair();
        }
    }
    std::string points()
    {
        return list(6, [this] { return point(); });
    }
    std::string coordinates()
    {
        return below(4) == 0 ? list(3, [this] { return points(); }) : points();
    }

    std::string numbers()
    {
        return list(3, [this] { return number(); });
    }

    std::string inset()
    {
        static constexpr char const* contents[] = {"\"text\"", "FractionBox[\"x\", \"y\"]",
                                                   "GraphicsBox[DiskBox[{0, 0}]]", "{}"};
        std::string text = "InsetBox[" + oneOf(contents) + ", " + point();
        for (int i = below(4); i > 0; --i)
            text += ", " + (below(3) == 0 ? "Automatic" : point());
        return text + "]";
    }

    std::string directive() override
    {
        static constexpr char const* heads[] = {
            "RGBColor", "GrayLevel",         "Thickness", "AbsoluteThickness", "PointSize",
            "Opacity",  "AbsolutePointSize", "Dashing",   "AbsoluteDashing",   "EdgeForm",
            "FaceForm", "Directive",         "Arrowheads"};
        std::string text = oneOf(heads) + "[";
        for (int i = 1 + below(3); i > 0; --i)
            text += (below(5) == 0 ? directive() : number()) + (i > 1 ? ", " : "");
        return text + "]";
    }
    std::string item(int depth) override
    {
        static constexpr char const* primitives[] = {"LineBox", "PointBox", "PolygonBox", "ArrowBox"};
        static constexpr char const* shapes[] = {"CircleBox", "DiskBox", "RectangleBox"};
        const int kind = below(depth > 0 ? 15 : 9);
        if (kind < 5)
            return oneOf(primitives) + "[" + coordinates() + "]";
        if (kind < 6)
            return oneOf(shapes) + "[" + point() + ", " + point() + (below(3) == 0 ? ", " + pair() : "") +
                   "]";
        if (kind < 7)
            return below(2) == 0 ? inset() : "LocatorBox[" + point() + "]";
        if (kind < 8)
            return "RasterBox[" + list(3, [this] { return numbers(); }) + ", {" + point() + ", " + point() +
                   "}, " + pair() + "]";
        if (kind < 9)
            return "ArrowBox[" + coordinates() + ", " + number() + "]";
        if (kind < 10)
            return "GraphicsGroupBox[" + items(depth) + "]";
        if (kind < 11)
            return "StyleBox[" + item(depth - 1) + ", " + directive() + "]";
        if (kind < 12)
            return "GraphicsComplexBox[" + points() + ", " + items(depth) + "]";
        if (kind < 13)
            return "GeometricTransformationBox[" + item(depth - 1) + ", {{" + pair() + ", " + pair() + "}, " +
                   pair() + "}]";
        return items(depth);
    }
    std::string option() override
    {
        static constexpr char const* names[] = {"ImageSize",        "AspectRatio", "PlotRange",
                                                "PlotRangePadding", "PlotRegion",  "ImagePadding",
                                                "AxesOrigin",       "ImageMargins"};
        static constexpr char const* others[] = {"Axes -> True",
                                                 "Frame -> True",
                                                 "PlotRange -> Automatic",
                                                 "ImageSize -> Full",
                                                 "AspectRatio -> Full",
                                                 "PlotRangeClipping -> True",
                                                 "GridLines -> Automatic",
                                                 "PlotLabel -> \"label\"",
                                                 "Background -> RGBColor[1, 1, 0]",
                                                 "ImagePadding -> All",
                                                 "Ticks -> {{0, 1}, None}",
                                                 "FrameLabel -> {x, y}",
                                                 "Epilog -> DiskBox[{0, 0}]"};
        switch (below(4)) {
        case 0:
            return oneOf(names) + " -> " + number();
        case 1:
            return oneOf(names) + " -> {" + pair() + ", " + pair() + "}";
        default:
            return oneOf(others);
        }
    }
};

std::string drawing(Box& box)
{
    DumpGraphics graphics;
    DrawBox(graphics, box, 0, box.ascent, {}, LargeRect);
    return graphics.takeText();
}

TEST(RandomGraphics, AreDrawnAndComeBackAsTheyWereWritten)
{
    for (unsigned seed = 1; seed <= 500; ++seed) {
        const std::string source = RandomGraphic(seed).make();
        BoxSlot box = test::boxFromText(source);
        ASSERT_TRUE(box) << source;
        FormatBox(box, DefaultSheetStyle("Output"));
        ASSERT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "") << seed << ": " << source;
        const std::string drawn = drawing(*box);
        box->invalidateFormat();
        FormatBox(box, DefaultSheetStyle("Output"));
        ASSERT_EQ(drawing(*box), drawn) << "once more, " << seed << ": " << source;

        const std::string text = test::boxText(*box);
        BoxSlot again = test::boxFromText(text);
        ASSERT_TRUE(again) << text;
        ASSERT_EQ(test::boxText(*again), text) << seed << ": " << source;
        ASSERT_EQ(test::expressionText(*again), test::expressionText(*box)) << seed << ": " << source;
    }
}

}
