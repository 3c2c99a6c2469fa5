// What an edit says must be drawn again is enough: a picture that is brought up to date after each step of a
// random script looks like one that is drawn anew.
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "EditingScript.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "RandomScript.h"

#include <gtest/gtest.h>

namespace {

constexpr int Width = 240, Height = 120;
constexpr Rect Page = {0, 0, Width* FixCoordsPerPoint, Height* FixCoordsPerPoint};

class Picture
{
public:
    void draw(FormulaEditor& editor, Rect area)
    {
        area = {FloorToPoint(area.left), FloorToPoint(area.top), CeilToPoint(area.right),
                CeilToPoint(area.bottom)};
        if (!IntersectRects(area, Page, area))
            return;
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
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
    CountedRef<Bitmap> const bitmap = Bitmap::create(Width, Height, false);
};

std::string firstFault(test::ScriptStart const& start, test::Script& script)
{
    const std::unique_ptr<FormulaEditor> owned = start.editor();
    FormulaEditor& editor = *owned;
    Picture screen;
    for (std::size_t i = 0; i < script.size(); ++i) {
        FormulaPlayer(editor).play(script[i]);
        Picture().draw(editor, Page); // a glyph may be smoothed otherwise when it is drawn the first time
        const Rect changed = editor.takeChangedArea();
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

TEST(Redraw, ShowsWhichEntryOfAMatrixTheNextLetterReplaces)
{
    test::Script script = {"!MoveCellEnd", "!MovePrevious*2", "!MovePreviousPlaceHolder*2", "!Tab"};
    EXPECT_EQ(firstFault({R"(GridBox[{{"1", "2", "3"}, {"4", "5", "6"}}])", Width}, script), "");
}

}
