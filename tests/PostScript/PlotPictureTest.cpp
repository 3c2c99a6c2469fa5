#include "PlotPictures.h"

#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/Pictures/Picture.h"
#include "PostScript/EPSHeader.h"
#include "PostScript/PlotPicture.h"
#include "PostScript/PostScriptPicture.h"
#include "Support/Fuzz.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

constexpr int width = 300, height = 200;

// Pictures such as old kernels wrote them, with all that they knew.
class RandomPicture
{
public:
    explicit RandomPicture(unsigned seed) : random(seed) {}

    std::string text()
    {
        out = "/Courier findfont 10 scalefont setfont\n[[0 0 0 0] [1 1 0 0]\n";
        for (int i = 0; i < 2; ++i) {
            label();
            out += "Qsboxa\n";
        }
        out += "[0 0 0 0] [1 1 0 0]] Qscale\n";
        for (int marks = 4 + below(8); marks > 0; --marks)
            mark();
        return out;
    }

private:
    int below(int limit) { return int(random() % unsigned(limit)); }

    template <class... Numbers>
    void put(char const* format, Numbers... numbers)
    {
        char line[400];
        std::snprintf(line, sizeof line, format, numbers...);
        out += line;
    }
    double place() { return below(1001) / 1000.0; }

    void label()
    {
        static constexpr char const* sides[] = {"-1 0", "0 1", "0 0", "1 -1"};
        put("[(%c%d) (line)] %.3f %.3f %s ", 'a' + below(26), below(1000), place(), place(), sides[below(4)]);
    }

    void path(int points)
    {
        put("%.3f %.3f m ", place(), place());
        for (int i = 0; i < points; ++i)
            put("%.3f %.3f L ", place(), place());
    }

    void mark()
    {
        put("%.2f %.2f %.2f r %.1f Qabswid\n", place(), place(), place(), 0.5 + below(60) / 10.0);
        switch (below(10)) {
        case 0:
            path(1 + below(5));
            out += "s\n";
            break;
        case 1:
            path(2);
            out += "closepath F\n";
            break;
        case 2:
            put("%.3f %.3f Qdot\n", place(), place());
            break;
        case 3:
            put("[%d %d] %d Qabsdash ", 2 + below(9), 2 + below(9), below(9));
            path(1);
            out += "Qistroke 0.5 0.5 L Qfstroke [] 0 Qabsdash\n";
            break;
        case 4:
            label();
            put("%d Qrotshowa\n", 15 * below(24));
            break;
        case 5:
            put("%.3f %.3f %.3f %d %d arc F\n", place(), place(), place() / 4, below(360), below(360));
            break;
        case 6: {
            const double x = place() * 0.8, y = place() * 0.8;
            put("gsave %.3f %.3f translate 0.2 0.3 scale 4 3 8 [4 0 0 3 0 0] {currentfile 12 string "
                "readhexstring pop} Qimage\n",
                x, y);
            for (int i = 0; i < 12; ++i)
                put("%02x", below(256));
            out += "\ngrestore\n";
            break;
        }
        case 7: {
            const double x = place() * 0.7, y = place() * 0.6;
            put("gsave %.3f %.3f m %.3f %.3f L %.3f %.3f L %.3f %.3f L closepath clip newpath\n", x, y,
                x + 0.3, y, x + 0.3, y + 0.4, x, y + 0.4);
            path(3);
            out += "F grestore\n";
            break;
        }
        case 8:
            put("%.3f %.3f m %.3f %.3f %.3f %.3f %.3f %.3f C s\n", place(), place(), place(), place(),
                place(), place(), place(), place());
            break;
        case 9:
            put("%.3f %.3f %.3f %.3f QuorSubStart [[0 0 0 0] [2 1 0 0]] Qscale 1 Qabswid 0 0 m 2 1 L s "
                "1 0.5 Qdot [(in)] 1 0.2 0 0 Qshowa QuorSubEnd\n",
                place() * 0.5, place() * 0.5, 0.6 + place() * 0.4, 0.6 + place() * 0.4);
        }
    }

    std::mt19937 random;
    std::string out;
};

TEST(PlotPictures, lookAsOnPrinters)
{
    constexpr int pictures = 8, tolerance = 24;
    for (unsigned seed = 1; seed <= pictures; ++seed) {
        const std::string text = test::plotText(RandomPicture(seed).text());
        const auto here = test::drawnHere(text, width, height),
                   there = test::drawnByGhostscript(text, width, height);
        ASSERT_TRUE(there);
        if (const int difference = test::differenceOf(*here, *there); difference > tolerance) {
            ADD_FAILURE() << "picture " << seed << " differs by " << difference << "\n" << text;
            test::keepPicture("plot-" + std::to_string(seed) + "-here", *here);
            test::keepPicture("plot-" + std::to_string(seed) + "-there", *there);
        }
    }
}

std::string dumped(std::string const& text)
{
    DumpGraphics graphics;
    DrawPicture(*OpenPlotPicture(text), graphics, {10, 110, 70, 20});
    return graphics.takeText();
}

TEST(PlotPictures, tellTheirSizeAndCoordinates)
{
    const auto sizeOf = [](std::string const& comment, std::string const& body = "") {
        return OpenPostScriptPicture("%!\n%%Creator: Quorvelline\n" + comment + "QuorPictureStart " + body)
            ->size();
    };
    EXPECT_EQ(sizeOf("%%AspectRatio: .5\n"), (FloatPoint{0, 0.5}));
    EXPECT_EQ(sizeOf("%%BoundingBox: 10 20 110 70\n"), (FloatPoint{100, 50}));
    EXPECT_EQ(sizeOf("%%BoundingBox: 0 0 0 0\n%%ImageSize: 30 40\n"), (FloatPoint{30, 40}));
    EXPECT_EQ(sizeOf("%%BoundingBox: (atend)\n%%BoundingBox: 0 0 8 9\n%%BoundingBox: 0 0 1 1\n"),
              (FloatPoint{8, 9}));
    EXPECT_EQ(sizeOf("", "[[0 0 0 0] [10 4 0 0]] Qscale"), (FloatPoint{0, 0.4}));
    EXPECT_EQ(sizeOf("", "{ } loop"), (FloatPoint{0, 0.618034}));

    DumpGraphics graphics;
    const CountedRef<Picture> picture =
        OpenPlotPicture(test::plotText("5 2 100 10 [[0 0 0 0] [1 1 0 0] [0 0 0 0] [1 1 0 0]] QuorScale"));
    const auto run = picture->draw(graphics, {10, 110, 70, 20}, nullptr);
    EXPECT_TRUE(run->goOn(1));
    ASSERT_EQ(run->parts().size(), 1u);
    const PicturePart part = run->parts()[0];
    EXPECT_EQ(part.place, (FloatRect{0, 100, 50, 0}));
    EXPECT_NEAR(part.origin.x, -2.5, 0.01);
    EXPECT_NEAR(part.origin.y, -10, 0.01);
    EXPECT_NEAR(part.scale.x * 100, 0.5, 0.01);
    EXPECT_NEAR(part.scale.y * 50, 0.1, 0.01);
}

TEST(PlotPictures, leaveTheirFontsBehind)
{
    const std::string font = "%%BeginResource: font A\n/A\n%%EndResource";
    std::string text = "a" + font + "b" + font + "c%%BeginResource: font cut";
    StripType1Fonts(text);
    EXPECT_EQ(text, "abc%%BeginResource: font cut");
}

TEST(PlotPictures, areDrawnAsVectors)
{
    EXPECT_EQ(
        dumped(test::plotText("1 0 0 r 2 w 0 0 m 100 50 L s 0 0 1 r 10 10 m 20 10 L 20 20 L F "
                              "gsave 0 0 m 50 0 L 50 50 L 0 50 L closepath clip 0 0 m 9 9 L s grestore")),
        "line 10,70 110,20 width 2 butt #ff0000\n"
        "polygon 20,60 30,60 30,50 #0000ff\n"
        "clip 10,20 50x50\n"
        "line 10,70 19,61 width 2 butt #0000ff\n");
}

TEST(PlotPictures, surviveDamage)
{
    std::vector<std::string> samples;
    for (unsigned seed = 1; seed <= 10; ++seed)
        samples.push_back(test::plotText(RandomPicture(seed).text()));
    test::fuzz(samples, 1500, [](std::string const& text) {
        DumpGraphics graphics;
        OpenPlotPicture(text)->draw(graphics, {0, 100, 100, 0}, nullptr)->goOn(0.5);
    });
}

}
