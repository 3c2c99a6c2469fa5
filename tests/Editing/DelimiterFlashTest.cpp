#include "Boxes/Inspection/DefaultSheet.h"
#include "Editing/FormulaEditor.h"
#include "Editing/Selecting/CursorTracker.h"
#include "Expressions/ParseExpr.h"
#include "Options/Styles/StyleRules.h"
#include "Support/Boxes.h"
#include "Support/PlainMainLoop.h"

#include <gtest/gtest.h>

namespace {

Rect areaOf(FormulaEditor& editor, int character)
{
    Selection selection(&editor.root(), nullptr);
    selection.setRange(character, character + 1);
    selection.computeGeometry();
    return selection.screenBounds();
}

TEST(DelimiterFlash, ShowsThePartnerForAMoment)
{
    test::PlainMainLoop loop;
    FormulaEditor editor;
    for (char16_t const character : u"(a+b")
        if (character)
            editor.typeText({&character, 1});
    const Rect open = areaOf(editor, 0);
    editor.takeChangedArea();
    loop.runFor(0.4);
    EXPECT_EQ(editor.takeChangedArea(), EmptyRect) << "nothing to flash yet";

    editor.typeText(u")");
    editor.takeChangedArea();
    loop.runFor(0.4);
    const Rect changed = editor.takeChangedArea();
    Rect common;
    EXPECT_TRUE(IntersectRects(changed, open, common));
    EXPECT_LT(changed.right, areaOf(editor, 2).right) << "only the bracket";
}

TEST(CursorTracker, ShowsEachCompletePairForASecondAtMost)
{
    test::PlainMainLoop loop;
    const ExprRef rules = ParseStringToExpr("{CursorTrackerParameters -> {24, 0.01, 12, 1000, 6}}");
    ExprObject const* const list = rules.get();
    std::vector<FixCoord> reaches;
    const FlashCursorTracker tracker(
        {}, 0.5, ReadCellStyleFromExprs({&list, 1}, DefaultSheetStyle("Input")),
        [&](Rect const& area) { reaches.push_back(area.right / FixCoordsPerPoint); });
    EXPECT_EQ(reaches, (std::vector<FixCoord>{12}));
    loop.runFor(1.5);
    EXPECT_EQ(reaches, (std::vector<FixCoord>{12, 12, 6, 6})) << "each comes and goes";
}

}
