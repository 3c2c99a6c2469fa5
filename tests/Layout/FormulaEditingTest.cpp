// Edits inside fractions, roots and scripts, as the boxes around hand them down.
#include "BoxEdits.h"
#include "Boxes/HitTest.h"
#include "Editing/Selection.h"
#include "Foundation/Streams/TextStream.h"
#include "Layout/Formulas/ScriptsBox.h"

namespace {

using test::EditCase;
using test::laidOut;
using test::shown;

TEST(FormulaEditing, EmptiesPartsBeforeItTakesThemAway)
{
    const EditCase cases[] = {
        {"FractionBox[\"a\", \"b\"]", 1, 2, "", {"FractionBox[#, b]", 1, 1}},
        {"FractionBox[\"#\", \"b\"]", 1, 2, "", {"<b>", -1, 0}},
        {"FractionBox[\"a\", \"#\"]", 3, 4, "", {"<a>", 0, 0}},
        {"FractionBox[\"#\", \"b\"]", 1, 2, "\"x\"", {"FractionBox[x, b]", 2, 0}},
        {"SqrtBox[\"a\"]", 1, 2, "", {"SqrtBox[#]", 1, 1}},
        {"SqrtBox[\"#\"]", 1, 2, "", {"<>", 0, 0}},
        {"SqrtBox[\"a\"]", 0, 1, "", {"<a>", -1, 0}},
        {"RadicalBox[\"a\", \"n\"]", 3, 4, "", {"RadicalBox[a, #]", 3, 1}},
        {"RadicalBox[\"a\", \"#\", MultilineFunction -> None]",
         3,
         4,
         "",
         {"SqrtBox[a, MultilineFunction->None]", 2, 0}},
        {"RadicalBox[\"a\", \"#\"]", 2, 3, "", {"SqrtBox[a]", 2, 0}},
        {"RadicalBox[\"a\", \"n\"]", 2, 3, "", {"RadicalBox[a, n]", 2, 0}},
        {"RadicalBox[\"#\", \"n\"]", 1, 2, "", {"<n>", -1, 0}},
        {"SubscriptBox[\"x\", \"i\"]", 2, 3, "", {"SubscriptBox[x, #]", 2, 1}},
        {"SubscriptBox[\"x\", \"#\"]", 2, 3, "", {"<x>", 0, 0}},
        {"SubsuperscriptBox[\"x\", \"#\", \"n\"]",
         2,
         3,
         "",
         {"x<>SuperscriptBox[\\[EmptyScriptBase], n]", 1, 0}},
        {"UnderscriptBox[\"x\", \"#\"]", 3, 4, "", {"<x>", 0, 0}},
    };
    test::checkEdits(cases);
}

TEST(FormulaEditing, StepsOverStructure)
{
    const EditCase cases[] = {
        {"FractionBox[\"a\", \"b\"]", 0, 1, "", {"FractionBox[a, b]", 0, 0}},
        {"FractionBox[\"#\", \"b\"]", 2, 3, "", {"FractionBox[#, b]", 1, 1}},
        {"FractionBox[\"a\", \"#\"]", 4, 5, "", {"FractionBox[a, #]", 3, 1}},
        {"RadicalBox[\"a\", \"n\"]", 0, 1, "", {"RadicalBox[a, n]", 0, 0}},
        {"SuperscriptBox[\"x\", \"#\"]", 3, 4, "", {"SuperscriptBox[x, #]", 2, 1}},
        {"MultiscriptBox[\"x\", {}, {{\"a\", \"#\"}}]", 6, 7, "", {"MultiscriptBox[x, {}, {{a, #}}]", 5, 1}},
    };
    test::checkEdits(cases);
}

TEST(FormulaEditing, KeepsABaseTogetherThatIsReplaced)
{
    const EditCase cases[] = {
        {"SuperscriptBox[\"x\", \"2\"]",
         0,
         1,
         "RowBox[{\"a\", \"+\", \"b\"}]",
         {"SuperscriptBox[RowBox[{(, RowBox[{a, +, b}], )}], 2]", 4, 0}},
        // What binds as tightly is read again with what stands before it.
        {"SuperscriptBox[\"x\", \"2\"]", 0, 1, "\"y\"", {"<y>SuperscriptBox[\\[EmptyScriptBase], 2]", 0, 0}},
    };
    test::checkEdits(cases);
}

TEST(FormulaEditing, AddsTheOtherScript)
{
    struct
    {
        char const* before;
        int caret;
        test::Outcome after;
    } const cases[] = {
        {"SubscriptBox[\"x\", \"i\"]", 3, {"SubsuperscriptBox[x, i, n]", 3, 0}},
        {"SuperscriptBox[\"x\", \"2\"]", 3, {"SubsuperscriptBox[x, n, 2]", 1, 0}},
        {"OverscriptBox[\"x\", \"2\", LimitsPositioning -> True]",
         4,
         {"UnderoverscriptBox[x, n, 2, LimitsPositioning->True]", 2, 0}},
        {"SubsuperscriptBox[\"x\", \"i\", \"#\"]", 3, {"SubsuperscriptBox[x, i, #]", 4, 1}},
        {"SubsuperscriptBox[\"x\", \"i\", \"2\"]", 5, {"SubsuperscriptBox[x, i, 2]", 3, 0}},
    };
    for (auto const& each : cases) {
        BoxSlot box = laidOut(each.before);
        CharacterRange selected = {each.caret, 0};
        ScriptsBoxAddScript(box, laidOut("\"n\""), selected);
        EXPECT_EQ(shown(box.get()), each.after.boxes);
        EXPECT_EQ(selected, (CharacterRange{each.after.start, each.after.length})) << each.before;
    }
}

// From the left of a square root to its right the caret passes the sign, the body and the end of the bar.
TEST(FormulaEditing, TakesClicksOnASquareRootByHalves)
{
    const BoxSlot root = laidOut("SqrtBox[\"a\"]");
    const FixCoord bodyX = root->pointOffsetToChild(0).x, bodyEnd = bodyX + root->child(0)->width;
    const std::pair<FixCoord, int> carets[] = {{1, 0},           {bodyX - 1, 1},   {bodyX + 1, 1},
                                               {bodyEnd - 1, 2}, {bodyEnd + 1, 2}, {root->width - 1, 3}};
    for (auto const& [x, caret] : carets) {
        Selection selection(root.get(), nullptr);
        HitTest info({x, 0}, root.get());
        root->selectAtPoint({x, 0}, 0, selection, info);
        EXPECT_EQ(selection.left(), caret) << x;
        EXPECT_EQ(selection.right(), caret) << x;
    }
    EXPECT_EQ(root->boxAtPoint({1, 0}), root.get());
    EXPECT_EQ(root->boxAtPoint({bodyX - 1, 0}), root->child(0));
}

TEST(FormulaEditing, IsWrittenAsPeopleTypeIt)
{
    using enum BoxTextMode;
    struct
    {
        char const* box;
        BoxTextMode mode;
        char const* text;
    } const cases[] = {
        {"FractionBox[FractionBox[\"a\", \"b\"], FractionBox[\"c\", \"d\"]]", PlainText, "a/b/(c/d)"},
        {"FractionBox[RowBox[{\"a\", \"+\", \"b\"}], RowBox[{\"f\", \"(\", \"x\", \")\"}]]", PlainText,
         "(a+b)/f(x)"},
        {"FractionBox[\"1\", StyleBox[RowBox[{\"a\", \"+\", \"b\"}], FontSize -> 9]]", PlainText, "1/(a+b)"},
        {"FractionBox[RowBox[{\"-\", \"a\"}], \"2\"]", PlainText, "-a/2"},
        {"SuperscriptBox[RowBox[{\"-\", \"a\"}], \"2\"]", PlainText, "(-a)^2"},
        {"SuperscriptBox[SuperscriptBox[\"a\", \"2\"], RowBox[{\"-\", \"1\"}]]", PlainText, "(a^2)^-1"},
        {"SuperscriptBox[\"a\", FractionBox[\"1\", \"2\"]]", PlainText, "a^(1/2)"},
        {"SubscriptBox[\"x\", \"i\"]", SpacedText, "Subscript[x, i]"},
        {"SuperscriptBox[\"x\", \"i\"]", RichText, "x\\[SuperscriptTemplate]i\\[RunEnd]"},
        {"SqrtBox[\"x\"]", InputText, "Sqrt[x]"},
        {R"b(SuperscriptBox["2", RowBox[{RowBox[{"(", "2", ")"}], "*", "3"}]])b", InputText, "2^((2)*3)"},
        {R"b(SuperscriptBox["2", RowBox[{RowBox[{"2", ")"}], "*", "3"}]])b", InputText,
         R"b(\!\(\*SuperscriptBox["2", RowBox[{RowBox[{"2", ")"}], "*", "3"}]]\))b"},
        {"RadicalBox[\"x\", \"3\"]", PlainText, "Power[x, (3)^-1]"},
    };
    for (auto const& each : cases) {
        const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
        BoxTextWriting info;
        info.mode = each.mode;
        laidOut(each.box)->writeToTextStream(stream.get(), info);
        EXPECT_EQ(GetTextStreamText(stream.get()), std::string_view(each.text)) << each.box;
    }
}

TEST(FormulaEditing, TakesAnyLengthThatOptionsAskFor)
{
    for (const std::string shape :
         {"FractionBox[$, \"b\", FractionLine -> 1.*^12]",
          "SubsuperscriptBox[$, \"i\", $, ScriptBaselineShifts -> {1.*^12, 1.*^12}]",
          "SuperscriptBox[$, \"i\", ScriptSizeMultipliers -> 1.*^12]",
          "FrameBox[$, BoxFrame -> 1.*^12, ImageMargins -> {{1.*^12, 1.*^12}, {1.*^12, 1.*^12}}]",
          "PaneBox[$, ImageSize -> {1.*^12, 1.*^12}, ImageMargins -> 100000000, "
          "ImageSizeAction -> \"ResizeToFit\"]",
          "RotationBox[$, BoxRotation -> 1.*^12, BoxBaseline -> {1.*^12, -1.*^12}]",
          "AdjustmentBox[$, BoxMargins -> {{1.*^12, 1.*^12}, {1.*^12, 1.*^12}}, BoxBaselineShift -> "
          "-1.*^12]"}) {
        std::string box = "\"a\"";
        for (int depth = 0; depth < 8; ++depth) {
            std::string outer = shape;
            outer.replace(outer.find('$'), 1, box);
            if (const std::size_t second = outer.find('$'); second != outer.npos)
                outer.replace(second, 1, "\"n\"");
            box = outer;
        }
        const BoxSlot whole = laidOut(box);
        EXPECT_GT(whole->width, 0) << shape;
        EXPECT_GT(whole->ascent + whole->descent, 0) << shape;
    }
}

}
