// What an edit says must be drawn again is enough: a picture that is brought up to date after each step of a
// random script looks like one that is drawn anew.
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "EditingScript.h"
#include "Images/NBitmap.h"
#include "Images/PixelAccess.h"
#include "RandomScript.h"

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

std::string firstFault(test::ScriptStart const& start, test::Script& script)
{
    const std::unique_ptr<FormulaEditor> owned = start.editor();
    FormulaEditor& editor = *owned;
    Picture screen;
    for (std::size_t i = 0; i < script.size(); ++i) {
        FormulaPlayer(editor).play(script[i]);
        Picture().draw(editor, Page); // a glyph may be smoothed otherwise when it is drawn the first time
        const NRect changed = editor.takeChangedArea();
        screen.draw(editor, changed);
        Picture fresh;
        fresh.draw(editor, Page);
        if (const std::string place = screen.difference(fresh); !place.empty()) {
            script.resize(i + 1);
            const auto points = [](FixCoord length) {
                return ' ' + std::to_string(length / FixCoordsPerPoint);
            };
            return "stale at " + place + ", drawn again:" + points(changed.left) + points(changed.top) +
                   points(changed.right) + points(changed.bottom) + '\n' + DumpBoxTree(editor.root());
        }
    }
    return {};
}

TEST(Redraw, DrawsAllThatHasChanged)
{
    test::expectSoundScripts(14, firstFault);
}

TEST(Redraw, LeavesOtherLinesInPlaceWhenTheFirstAsksForSpace)
{
    test::Script script = {"!Linebreak", "!MoveCellBeginning", "\">\""};
    EXPECT_EQ(firstFault({"a+b", Width}, script), "");
}

}
