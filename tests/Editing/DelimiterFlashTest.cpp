#include "Editing/FormulaEditor.h"
#include "Support/Boxes.h"
#include "Support/PlainMainLoop.h"

#include <gtest/gtest.h>

namespace {

NRect areaOf(FormulaEditor& editor, int character)
{
    Selection selection(&editor.root(), nullptr);
    selection.setRange(character, character + 1);
    selection.computeGeometry();
    return selection.screenBounds();
}

TEST(DelimiterFlash, ShowsThePartnerForAMoment)
{
    test::loadBoxes();
    test::PlainMainLoop loop;
    FormulaEditor editor;
    for (char16_t const character : u"(a+b")
        if (character)
            editor.typeText({&character, 1});
    const NRect open = areaOf(editor, 0);
    editor.takeChangedArea();
    loop.runFor(0.4);
    EXPECT_EQ(editor.takeChangedArea(), EmptyRect) << "nothing to flash yet";

    editor.typeText(u")");
    editor.takeChangedArea();
    loop.runFor(0.4);
    const NRect changed = editor.takeChangedArea();
    NRect common;
    EXPECT_TRUE(SectNRect(changed, open, common));
    EXPECT_LT(changed.right, areaOf(editor, 2).right) << "only the bracket";
}

}
