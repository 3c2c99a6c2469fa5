// Boxes as fragments of linear syntax and as text for other programs.
#include "Boxes/Writing/BoxText.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Support/BoxText.h"

namespace {

class BoxTextTest : public testing::Test
{
protected:
    static std::string written(std::string_view source, BoxTextMode mode)
    {
        const BoxSlot box = ReadFormula(source, nullptr);
        const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
        SetTextStreamLineWidth(stream.get(), -1);
        WriteBoxAsLinearSyntax(box.get(), mode, stream.get());
        return std::string(GetTextStreamText(stream.get()));
    }
};

TEST_F(BoxTextTest, BecomesFragmentsThatSpellTheSameBoxes)
{
    struct
    {
        char const *boxes, *fragment;
    } const cases[] = {
        {R"~(RowBox[{"a", "+", "b"}])~", R"~(\!\(a+b\))~"},
        {R"~(RowBox[{"a", "*", RowBox[{"(", RowBox[{"b", "+", "c"}], ")"}]}])~", R"~(\!\(a*\((b+c)\)\))~"},
        {R"~(FractionBox["a", RowBox[{"b", "+", "c"}]])~", R"~(\!\(\*FractionBox[\(a\), \(b+c\)]\))~"},
        {R"~(StyleBox["a", FontSize -> 20])~", "\\!\\(\\*StyleBox[\"a\",\n  FontSize->20]\\)"},
    };
    for (auto const& [boxes, fragment] : cases) {
        EXPECT_EQ(written(boxes, BoxTextMode::LinearSyntax), fragment);
        BoxSlot box = ReadFormula(fragment, DefaultSheetStyle());
        FormatBox(box, DefaultSheetStyle());
        EXPECT_EQ(test::expressionText(*box), test::expressionText(*ReadFormula(boxes, nullptr))) << fragment;
    }
}

TEST_F(BoxTextTest, BecomesTextAsPeopleTypeIt)
{
    struct
    {
        char const *boxes, *text;
    } const cases[] = {
        {R"~(RowBox[{"a", "+", FractionBox["b", "c"]}])~", "a+b/c"},
        {R"~(SuperscriptBox[RowBox[{"a", "+", "b"}], "2"])~", "(a+b)^2"},
        {R"~(SqrtBox["x"])~", "Sqrt[x]"},
        {R"~(RowBox[{"2", "x"}])~", "2x"},
        {R"~(RowBox[{"2", "3"}])~", "2 3"},
        {R"~(RowBox[{SuperscriptBox["x", "a"], "y"}])~", "x^a y"},
        {R"~(RowBox[{SuperscriptBox["x", "2"], "3"}])~", "x^2 3"},
        {R"~(RowBox[{FractionBox["a", "b"], "c"}])~", "a/b c"},
        {R"~(RowBox[{StyleBox["x", FontSize -> 20], "y"}])~", "x y"},
        {R"~(StyleBox["a", FontSize -> 20])~", "a"},
    };
    for (auto const& [boxes, text] : cases)
        EXPECT_EQ(written(boxes, BoxTextMode::InputText), text);
}
}
