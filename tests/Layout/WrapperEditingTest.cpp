// Edits inside frames, tags, forms, templates and styled text.
#include "BoxEdits.h"
#include "Boxes/HitTest.h"
#include "Editing/Selection.h"

namespace {

using test::EditCase;
using test::laidOut;

TEST(WrapperEditing, LeavesContentOrTakesItAlong)
{
    const EditCase cases[] = {
        {R"(FrameBox["ab"])", 0, 1, "", {"<ab>", -2, 0}},
        {R"(FrameBox["ab"])", 3, 4, "", {"FrameBox[ab]", 3, 0}},
        {R"(FrameBox["ab"])", 1, 3, "", {"FrameBox[#]", 1, 1}},
        {R"(FrameBox["#"])", 1, 2, "", {"<>", 0, 0}},
        {R"(TagBox["ab", t])", 0, 1, "", {"TagBox[ab, t]", 0, 0}},
        {R"(TagBox["ab", t])", 1, 3, "", {"<>", 0, 0}},
        {R"(TagBox["ab", t, AutoDelete -> True])", 1, 2, "", {"b", 0, 0}},
        {R"(FormBox["ab", TraditionalForm])", 1, 3, "", {"FormBox[#, TraditionalForm]", 1, 1}},
        {R"(FormBox["#", TraditionalForm])", 1, 2, "", {"<>", 0, 0}},
    };
    test::checkEdits(cases);
}

TEST(WrapperEditing, RefusesWhatIsLocked)
{
    const EditCase cases[] = {
        {R"(TagBox["ab", t, Editable -> False])", 1, 3, "", {"TagBox[ab, t, Editable->False]", 1, 2}},
        {R"(TagBox["ab", t, Editable -> False])", 1, 2, "", {"TagBox[ab, t, Editable->False]", 1, 1}},
        {R"(InterpretationBox["ab", t])", 2, 2, R"("x")", {"InterpretationBox[ab, t]", 2, 0}},
        {R"(InterpretationBox["ab", t])", 0, 4, "", {"<>", 0, 0}},
    };
    test::checkEdits(cases);
}

TEST(WrapperEditing, KeepsTheStyleOfPieces)
{
    const EditCase cases[] = {
        {R"(StyleBox["ab", FontSize -> 9])", 0, 1, "", {"<>StyleBox[b, FontSize->9]", 0, 0}},
        {R"(StyleBox["ab", FontSize -> 9, StyleBoxAutoDelete -> True])", 0, 1, "", {"<>b", 0, 0}},
        {R"(StyleBox[RowBox[{"a", "+", "b"}], FontSize -> 9])",
         1,
         2,
         R"("-")",
         {"StyleBox[a, FontSize->9]<StyleBox[-, FontSize->9]>StyleBox[b, FontSize->9]", 1, 0}},
        {R"(StyleBox[RowBox[{"a", "+", "b"}], FontSize -> 9])",
         2,
         3,
         R"(StyleBox["c", FontSize -> 10])",
         {"StyleBox[+, FontSize->9]<StyleBox[c, FontSize->10]>", 2, 0}},
        {R"(StyleBox[SuperscriptBox["x", "2"], FontSize -> 9])",
         1,
         1,
         R"("y")",
         {R"(StyleBox[x, FontSize->9]<StyleBox[y, FontSize->9]>)"
          R"(StyleBox[SuperscriptBox[\[EmptyScriptBase], 2], FontSize->9])",
          1, 0}},
    };
    test::checkEdits(cases);
}

// What is typed into one slot is the argument, in every place of the display.
TEST(WrapperEditing, GivesTemplatesTheirArguments)
{
    constexpr char twice[] = R"(TemplateBox[{"a"}, t, Wrapper -> (RowBox[{Slot[1], "+", Slot[1]}]&)])";
    const EditCase cases[] = {
        {R"(TemplateBox[{"a", "b"}, t, Wrapper -> (FractionBox[Slot[1], Slot[2]]&)])",
         3,
         4,
         R"("x")",
         {"TemplateBox[{x, b}, t, Wrapper->(FractionBox[#, #2]&)]", 4, 0}},
        {twice, 2, 3, "", {"TemplateBox[#, t, Wrapper->(RowBox[{#, +, #}]&)]", 2, 1}},
        {twice, 7, 7, R"("+")", {"TemplateBox[RowBox[{a, +}], t, Wrapper->(RowBox[{#, +, #}]&)]", 9, 0}},
        {twice, 4, 5, "", {"TemplateBox[a, t, Wrapper->(RowBox[{#, +, #}]&)]", 4, 1}},
    };
    test::checkEdits(cases);
}

// Clicks go where the content shows.
TEST(WrapperEditing, TakesClicksOnWhatTheyHold)
{
    struct
    {
        char const* box;
        double x, y; // parts of its width, and of its height from above
        int left, right;
    } const cases[] = {
        {R"(RotationBox["abcd", BoxRotation -> 3.14159265])", 0.95, 0.5, 1, 1},
        {R"(RotationBox["abcd", BoxRotation -> 3.14159265])", 0.05, 0.5, 5, 5},
        {R"(RotationBox["abcdef", BoxRotation -> 1.57079633])", 0.5, 0.95, 1, 1},
        {R"(RotationBox["abcdef", BoxRotation -> 1.57079633])", 0.5, 0.05, 7, 7},
        {R"(PaneBox["ab", ImageSize -> {100, 50}, Alignment -> {1, -1}])", 0.97, 0.95, 3, 3},
        {R"(TagBox["ab", "GeneralizedPlaceholder"])", 0.2, 0.5, 0, 4},
    };
    for (auto const& each : cases) {
        const BoxSlot box = laidOut(each.box);
        const Point point = {FixCoord(each.x * box->width),
                             FixCoord(each.y * (box->ascent + box->descent)) - box->ascent};
        Selection selection(box.get(), nullptr);
        HitTest info(point, box.get());
        box->selectAtPoint(point, 0, selection, info);
        EXPECT_EQ(selection.left(), each.left) << each.box << ' ' << each.x;
        EXPECT_EQ(selection.right(), each.right) << each.box << ' ' << each.x;
    }
}

}
