// What an edit says must be drawn again is enough: a picture that is brought up to date after each step of a
// random script looks like one that is drawn anew.
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "EditingScript.h"
#include "Images/NBitmap.h"
#include "Images/PixelAccess.h"
#include "RandomScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

constexpr int Width = 240, Height = 120;
constexpr NRect Page = {0, 0, Width* FixCoordsPerPoint, Height* FixCoordsPerPoint};

class Picture
{
public:
    void draw(FormulaEditor& editor, NRect area)
    {
        area = {FloorToPoint(area.left), FloorToPoint(area.top), CeilToPoint(area.right),
                CeilToPoint(area.bottom)};
        if (!SectNRect(area, Page, area))
            return;
        const std::unique_ptr<NGraphics> graphics =
            CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
        graphics->clipToRect(area, true);
        graphics->eraseRect(area, 0);
        editor.draw(*graphics, area);
        graphics->flush();
    }
    // Where the two differ first; empty when they do not.
    std::string difference(Picture const& other) const
    {
        for (std::uint32_t y = 0; y < Height; ++y)
            for (std::uint32_t x = 0; x < Width; ++x)
                if (GetBitmapPixel(bitmap.get(), x, y) != GetBitmapPixel(other.bitmap.get(), x, y))
                    return std::to_string(x) + "," + std::to_string(y);
        return {};
    }

private:
    FERef<NBitmap> const bitmap = NBitmap::create(Width, Height, false);
};

std::string firstFault(char const* formula, test::Script& script)
{
    FormulaEditor editor(ReadFormula(formula, DefaultSheetStyle("Input")), nullptr, Page.right);
    Picture screen;
    for (std::size_t i = 0; i < script.size(); ++i) {
        test::EditingScript(editor).run(script[i]);
        Picture().draw(editor, Page); // a glyph may be smoothed otherwise when it is drawn the first time
        screen.draw(editor, editor.takeChangedArea());
        Picture fresh;
        fresh.draw(editor, Page);
        if (const std::string place = screen.difference(fresh); !place.empty()) {
            script.resize(i + 1);
            return "stale at " + place + '\n';
        }
    }
    return {};
}

TEST(Redraw, DrawsAllThatHasChanged)
{
    test::loadBoxes();
    for (char const* const formula : test::RandomScriptFormulas)
        test::expectSoundScripts(formula, 2, firstFault);
}

TEST(Redraw, LeavesOtherLinesInPlaceWhenTheFirstAsksForSpace)
{
    test::loadBoxes();
    test::Script script = {"!Linebreak", "!MoveCellBeginning", "\">\""};
    EXPECT_EQ(firstFault("a+b", script), "");
}

}
