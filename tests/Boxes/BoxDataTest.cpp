#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/ParseExpr.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Synaptor.h"

#include <gtest/gtest.h>

namespace {

BoxSlot contentOf(std::string_view text)
{
    SYLink* link = nullptr;
    ParseTextToLink(text, {}, nullptr, &link);
    BoxSlot box = SynaptorReadBoxData(link, BoxFormatVersion());
    SYClose(link);
    return box;
}

class BoxDataTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { test::loadBoxes(); }
};

TEST_F(BoxDataTest, WritesWhatItRead)
{
    constexpr char const* cases[] = {
        R"(BoxData[""])",
        R"(BoxData["x"])",
        R"(BoxData[RowBox[{"x", "+", "1"}]])",
        R"(BoxData[{"a", "\n", "b"}])",
        R"(BoxData[{RowBox[{"a", "+", "b"}], "\n", "\n", RowBox[{"c", "-", "d"}]}])",
        R"(BoxData[FormBox[FractionBox["a", "b"], TraditionalForm]])",
    };
    for (char const* const text : cases) {
        const BoxSlot box = contentOf(text);
        const std::string written = test::expressionText(*box);
        EXPECT_EQ(written, text);
        EXPECT_EQ(test::expressionText(*contentOf(test::boxText(*box))), written);
    }
}

TEST_F(BoxDataTest, EvaluatesLineByLine)
{
    const BoxSlot box = contentOf(R"(BoxData[{RowBox[{"a", "+", "b"}], "\n", "\n", "c"}])");
    EXPECT_EQ(ExprToString(ReadExprThroughLoopback(*box, {.isInput = true}).get()),
              R"(BoxData[{RowBox[{"a", "+", "b"}], "c"}])");
}

TEST_F(BoxDataTest, CountsStatements)
{
    const struct
    {
        char const* text;
        int stored, input;
    } cases[] = {
        {R"(BoxData[""])", 0, 0},
        {R"(BoxData[RowBox[{"x", "+", "1"}]])", 1, 1},
        {R"(BoxData[{"a", "\n", "\n", RowBox[{"c", "-", "d"}]}])", 2, 2},
        {R"-(BoxData[{"a", "\n", RowBox[{"(*", "c", "*)"}]}])-", 1, 1},
    };
    for (auto const& each : cases) {
        const BoxSlot box = contentOf(each.text);
        auto const& data = static_cast<BoxDataBox const&>(*box);
        EXPECT_EQ(BoxDataCountStatements(data, false), each.stored) << each.text;
        EXPECT_EQ(BoxDataCountStatements(data, true), each.input) << each.text;
    }
}

TEST_F(BoxDataTest, IsReadAgainForOtherCalls)
{
    sCellStyle* const standard = DefaultSheetStyle();
    sCellStyle* const traditional = DefaultSheetStyle("Output", "TraditionalForm");
    BoxSlot box = contentOf(R"-(BoxData[RowBox[{"2", "f", RowBox[{"(", SqrtBox["\[Alpha]"], ")"}]}]])-");
    FormatBox(box, standard);
    Selection caret(box.get(), nullptr);
    caret.setCursor(2);
    FormatInfo info;
    info.selection = &caret;
    box->format(box, traditional, 0, &info);
    EXPECT_EQ(test::expressionText(*box),
              R"-(BoxData[RowBox[{"2", RowBox[{"f", "(", SqrtBox["\[Alpha]"], ")"}]}]])-");
    EXPECT_EQ(caret.left(), 2);
}

TEST_F(BoxDataTest, TakesTheFormOfWhatReplacesIt)
{
    BoxSlot box = contentOf(R"(BoxData["x"])");
    FormatBox(box, DefaultSheetStyle());
    BoxSlot form = test::boxFromText(R"(FormBox["y", TraditionalForm])");
    CharacterRange selected;
    UpdateInfo update({}, nullptr);
    EXPECT_TRUE(box->replace(box, 0, 1, form, selected, &update));
    EXPECT_EQ(test::expressionText(*box), R"(BoxData[FormBox["y", TraditionalForm]])");
    EXPECT_EQ(update.valid, eRectSizeChanged);
}

TEST_F(BoxDataTest, IsAtLeastAsHighAsALine)
{
    sCellStyle* const style = GetBaseCellStyle();
    BoxSlot low = contentOf(R"(BoxData["."])"), high = contentOf(R"(BoxData[FractionBox["a", "b"]])");
    FormatBox(low, style);
    EXPECT_EQ(low->ascent, GetNoteFontAscent(low->cstyle->font));
    EXPECT_EQ(low->descent, GetNoteFontDescent(low->cstyle->font));
    FormatBox(high, style);
    EXPECT_EQ(high->ascent, high->child(0)->ascent + FixCoordsPerPoint);
}
}
