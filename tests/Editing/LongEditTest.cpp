// Edits in long formulas parse only what is near them.
#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/TreeText.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

#include <random>

namespace {

class LongEditTest : public testing::TestWithParam<char16_t const*>
{
protected:
    void SetUp() override
    {
        std::u16string text;
        for (int i = 0; i < 12; ++i)
            text += GetParam();
        root = MakeBoxDataBox(TokenizeAndCreate(text + u"a", DefaultSheetStyle("Input")));
        layOut();
        selection.reset(root.get(), nullptr);
    }
    void layOut()
    {
        FormatPass info;
        info.setFormatWidth(200 * FixCoordsPerPoint);
        root->format(root, DefaultSheetStyle("Input"), 0, &info);
    }
    Box& content() const { return *static_cast<BoxDataBox&>(*root).content(); }

    BoxSlot root;
    Selection selection;
};

TEST_P(LongEditTest, GivesWhatTheWholeTextWouldBe)
{
    std::mt19937 random{5};
    constexpr char16_t typed[] = u"ab2+*-^=, ";
    for (int edit = 0; edit < 300; ++edit) {
        const std::string before = test::treeText(content());
        const int place = int(random() % unsigned(root->characterCount));
        const bool deletes = random() % 3 == 0;
        const std::u16string_view text(typed + random() % 10, 1);
        selection.setRange(place, place + int(deletes));
        if (!deletes)
            selection.setCaret(place);
        ReplaceSelection(selection, deletes ? nullptr : TokenizeAndCreate(text));
        ASSERT_EQ(CheckBoxTree(*root), "") << before;
        ASSERT_EQ(test::treeText(content()),
                  test::treeText(*TokenizeAndCreate(test::charactersIn(content()))))
            << "edit " << edit << " at " << place << (deletes ? ", deleted" : " typed ")
            << test::treeText(*TokenizeAndCreate(text)) << " in " << before;
    }
}

INSTANTIATE_TEST_SUITE_P(Editing, LongEditTest,
                         testing::Values(u"a+b*c-", u"f[x,y+1]+", u"a=f[x,2];\n", u"x^2 y+"));

}
