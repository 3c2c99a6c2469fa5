#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

namespace {

TEST(BoxDataTest, WritesWhatItRead)
{
    constexpr char const* cases[] = {
        R"(BoxData[""])",
        R"(BoxData["x"])",
        R"(BoxData[RowBox[{"x", "+", "1"}]])",
        R"(BoxData[{"a", "\n", "b"}])",
        R"(BoxData[{RowBox[{"a", "+", "b"}], "\n", "\n", RowBox[{"c", "-", "d"}]}])",
        R"(BoxData[FormBox[FractionBox["a", "b"], TraditionalForm]])",
        R"(BoxData[{FormBox["x", "My Form"], "\n", FormBox["y", "My Form"]}])",
        R"(BoxData[FormBox["x", "TraditionalForm", BaseStyle->{FontSize->20}]])",
    };
    for (char const* const text : cases) {
        const BoxSlot box = test::cellFromText(text);
        const std::string written = test::expressionText(*box);
        EXPECT_EQ(written, text);
        EXPECT_EQ(test::expressionText(*test::cellFromText(test::boxText(*box))), written);
    }
}

// 2 e3 is a product, and 2e3 may be a number.
TEST(BoxDataTest, TellsTheKernelWhereANumberEnds)
{
    CellStyle* const style = DefaultSheetStyle("Input");
    const auto input = [style](std::u16string const& typed) {
        return test::inputText(*MakeBoxDataBox(TokenizeAndCreate(typed, style), nullptr, style));
    };
    EXPECT_EQ(input(u"2 e3"), R"(BoxData[RowBox[{"2", " ", "e3"}]])");
    EXPECT_EQ(input(u"x^2 e3"), R"(BoxData[RowBox[{RowBox[{"x", "^", "2"}], " ", "e3"}]])");
    EXPECT_EQ(input(u"2 e3/4"), R"(BoxData[RowBox[{"2", " ", RowBox[{"e3", "/", "4"}]}]])");
    EXPECT_EQ(input(u"x^2 y"), R"(BoxData[RowBox[{RowBox[{"x", "^", "2"}], "y"}]])");
}

// As it is typed, what the kernel gets, and how it is stored.
TEST(BoxDataTest, DividesStatements)
{
    constexpr struct
    {
        char const *typed, *input, *stored;
    } cases[] = {
        {"a=\nb", R"(BoxData[RowBox[{"a", "=", "b"}]])", R"(BoxData[RowBox[{"a", "=", "\n", "b"}]])"},
        {"f[\nx]", R"(BoxData[RowBox[{"f", "[", "x", "]"}]])",
         R"(BoxData[RowBox[{"f", "[", "\n", "x", "]"}]])"},
        {"(* c *)\na=1\nb", R"(BoxData[{RowBox[{"a", "=", "1"}], "b"}])",
         R"-(BoxData[{RowBox[{"(*", " ", "c", " ", "*)"}], "\n", RowBox[{"a", "=", "1"}], "\n", "b"}])-"},
        {"  a\nb", R"(BoxData[{"a", "b"}])", R"(BoxData[{RowBox[{"  ", "a"}], "\n", "b"}])"},
        {"\na\nb\n", R"(BoxData[{"a", "b"}])", R"(BoxData[{"\n", "a", "\n", "b", "\n"}])"},
        {"a (* c *)\n\nb", R"(BoxData[{"a", "b"}])",
         R"-(BoxData[{RowBox[{"a", " ", RowBox[{"(*", " ", "c", " ", "*)"}]}], "\n", "\n", "b"}])-"},
    };
    CellStyle* const style = DefaultSheetStyle("Input");
    for (auto const& [typed, input, stored] : cases) {
        const std::string_view text(typed);
        const BoxSlot box = MakeBoxDataBox(TokenizeAndCreate(std::u16string(text.begin(), text.end()), style),
                                           nullptr, style);
        EXPECT_EQ(test::inputText(*box), input) << typed;
        EXPECT_EQ(test::expressionText(*box), stored) << typed;
        BoxSlot again = test::cellFromText(test::boxText(*box));
        FormatBox(again, style);
        EXPECT_EQ(test::expressionText(*again), stored) << typed;
        EXPECT_EQ(FlattenTree(again.get()), FlattenTree(box.get())) << typed;
    }
}

TEST(BoxDataTest, KeepsStylesThatGoToTheKernelAroundEachStatement)
{
    constexpr char const* cases[][2] = {
        {R"(BoxData[StyleBox["x", StripOnInput->False]])", R"(BoxData[StyleBox["x", StripOnInput->False]])"},
        {R"(BoxData[StyleBox[RowBox[{"x", "+", "y"}], FontSize->20]])",
         R"(BoxData[RowBox[{"x", "+", "y"}]])"},
        {R"(BoxData[StyleBox[RowBox[{"x", "\n", "y"}], StripOnInput->False]])",
         R"(BoxData[{StyleBox["x", StripOnInput->False], StyleBox["y", StripOnInput->False]}])"},
    };
    for (auto const& [stored, input] : cases) {
        BoxSlot box = test::cellFromText(stored);
        FormatBox(box, DefaultSheetStyle("Input"));
        EXPECT_EQ(test::inputText(*box), input);
    }
}

TEST(BoxDataTest, EvaluatesLineByLine)
{
    const BoxSlot box = test::cellFromText(R"(BoxData[{RowBox[{"a", "+", "b"}], "\n", "\n", "c"}])");
    EXPECT_EQ(test::inputText(*box), R"(BoxData[{RowBox[{"a", "+", "b"}], "c"}])");
}

TEST(BoxDataTest, IsReadAgainForOtherCalls)
{
    CellStyle* const standard = DefaultSheetStyle();
    CellStyle* const traditional = DefaultSheetStyle("Output", "TraditionalForm");
    BoxSlot box =
        test::cellFromText(R"-(BoxData[RowBox[{"2", "f", RowBox[{"(", SqrtBox["\[Alpha]"], ")"}]}]])-");
    FormatBox(box, standard);
    Selection caret(box.get(), nullptr);
    caret.setCaret(2);
    FormatPass info;
    info.selection = &caret;
    box->format(box, traditional, 0, &info);
    EXPECT_EQ(test::expressionText(*box),
              R"-(BoxData[RowBox[{"2", RowBox[{"f", "(", SqrtBox["\[Alpha]"], ")"}]}]])-");
    EXPECT_EQ(caret.left(), 2);
}

TEST(BoxDataTest, TakesTheFormOfWhatReplacesIt)
{
    BoxSlot box = test::cellFromText(R"(BoxData["x"])");
    FormatBox(box, DefaultSheetStyle());
    BoxSlot form = test::boxFromText(R"(FormBox["y", TraditionalForm])");
    CharacterRange selected;
    EditReport update({}, nullptr);
    EXPECT_TRUE(box->replace(box, 0, 1, form, selected, &update));
    EXPECT_EQ(test::expressionText(*box), R"(BoxData[FormBox["y", TraditionalForm]])");
    EXPECT_EQ(update.valid, LineSizeChanged);
}

TEST(BoxDataTest, IsAtLeastAsHighAsALine)
{
    CellStyle* const style = GetBaseCellStyle();
    BoxSlot low = test::cellFromText(R"(BoxData["."])"),
            high = test::cellFromText(R"(BoxData[FractionBox["a", "b"]])");
    FormatBox(low, style);
    EXPECT_EQ(low->ascent, GetFontAscent(low->resolvedStyle->font));
    EXPECT_EQ(low->descent, GetFontDescent(low->resolvedStyle->font));
    FormatBox(high, style);
    EXPECT_EQ(high->ascent, high->child(0)->ascent + FixCoordsPerPoint);
}
}
