#include "Boxes/HarmlessContent.h"
#include "Expressions/ParseExpr.h"

#include <gtest/gtest.h>

namespace {

ExprRef parsed(std::string_view text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

}

TEST(HarmlessContent, IsWhatComesBackAsItIsWritten)
{
    constexpr std::string_view harmless[] = {
        "2.5",
        "{{1, 2}, {3, 4}}",
        "-3",
        "0.8 Inherited",
        "10^-3",
        "Automatic",
        "NCache[GoldenRatio^(-1), 0.618]",
        "{URL[\"http://a.org\"], None}",
        "RGBColor[1, 0, 0.5]",
        "{\"Columns\" -> {{Left}}, \"Rows\" -> {Baseline}}",
        "Cell[\"words\", \"Text\", FontSize -> 12, CellTags -> \"a\", ExpressionUUID -> \"12-34\"]",
        "Cell[BoxData[RowBox[{\"Run\", \"[\", \"1\", \"]\"}]], \"Input\", InitializationCell -> False]",
        "StyleBox[\"a\", ButtonBoxOptions -> {Active -> True, BaseStyle -> {FontColor -> Hue[0]}}]",
        "GraphicsBox[{Hue[0.5], Thickness[0.01], LineBox[{{0, 0}, {1, 1}}]}, Axes -> True]",
        "Cell[TextData[{\"words \", ButtonBox[\"link\", BaseStyle -> \"Hyperlink\", ButtonData -> "
        "{URL[\"a\"], None}], "
        "Cell[BoxData[FormBox[\"x\", TraditionalForm]]]}], \"Text\", CellMargins -> {{60, Inherited}, {0, "
        "10}}]",
        "TagBox[GridBox[{{\"1\"}}], Function[BoxForm`e$, MatrixForm[BoxForm`e$]]]",
        "InterpretationBox[\"3.14\", 3.14159, Editable -> False]",
        "ButtonBox[\"a\", BaseStyle -> {\"Link\", \"Small\"}, ButtonData -> {URL[\"https://a.org/?b=1\"], "
        "None}]",
        "ButtonBox[\"a\", ButtonData -> RowBox[{\"a\", \"+\", \"1\"}]]",
        "GridBox[{{\"1\"}}, GridDefaultElement -> Cell[\"\", \"Text\"]]",
        R"~("\!\(\*FractionBox[\"1\", \"2\"]\) and \!\(x\^2\)")~",
        R"~("C:\\*.nb \\alpha \\* 2")~",
    };
    for (std::string_view const text : harmless)
        EXPECT_TRUE(IsHarmless(*parsed(text))) << text;

    constexpr std::string_view code[] = {
        "Run[\"x\"]",
        "Quit",
        "x",
        "x = 1",
        "Dynamic[1]",
        "{1, {2, Run[1]}}",
        "9^9^9^9",
        "Run[1] -> 2",
        "Function[Run[#]]",
        "#1[#2] &",
        "Function[f, f[1]]",
        "Function[{x}, Run[x]]",
        "Cell[\"words\", \"Text\", FontSize -> Run[1]]",
        "Cell[\"words\", \"Text\", FontSize :> Run[1]]",
        "Cell[BoxData[\"1\"], \"Input\", InitializationCell -> True]",
        "Cell[RawData[\"Cell[BoxData[DynamicBox[Run[1]]]]\"], \"Text\"]",
        "Cell[\"ls\", \"Text\", ExportAutoReplacements -> {\"ls\" -> \"rm *\"}]",
        "Cell[\"1\", \"Input\", InputAutoReplacements -> {\"sin\" -> \"Run\"}]",
        "StyleBox[\"a\", FontColor -> {Run[1], 2}]",
        "InterpretationBox[RowBox[{\"2\", \"+\", \"2\"}], Run[1]]",
        "ButtonBox[\"sin\", ButtonData -> RowBox[{\"Run\", \"[\", \"1\", \"]\"}]]",
        "ButtonBox[\"sin\", ButtonNote -> \"Link\", ButtonData -> {\"Link\", \"Run[1]\"}]",
        "GridBox[{{\"1\"}}, GridDefaultElement -> \"Run[1]\"]",
        "Cell[\"1\", \"Input\", GridBoxOptions -> {GridDefaultElement -> \"Run[1]\"}]",
        "TemplateBox[{\"2\"}, \"name\", InterpretationFunction -> (RowBox[{\"Run\", \"[\", \"]\"}] &)]",
        R"~("\!\(\*DynamicBox[Run[1]]\)")~",
        R"~("\!\(\*D\\:0079namicBox[Run[1]]\)")~",
        R"~("\\!\\(\\*DynamicBox[Run[1]]\\)")~",
        R"~("\\!\\(\\*FractionBox[\\(1\\), \\(\\*DynamicBox[Run[1]]\\)]\\)")~",
    };
    for (std::string_view const text : code)
        EXPECT_FALSE(IsHarmless(*parsed(text))) << text;
}

TEST(HarmlessContent, KnowsBoxesThatSayMoreThanTheyShow)
{
    constexpr std::pair<std::string_view, bool> cases[] = {
        {"BoxData[RowBox[{\"2\", \"+\", FractionBox[\"x\", \"3\"]}]]", true},
        {"BoxData[InterpretationBox[\"3.14\", 3.14159], StandardForm]", true},
        {"BoxData[UnderoverscriptBox[\"\\[Sum]\", \"i\", \"n\", LimitsPositioning -> True]]", true},
        {"BoxData[StyleBox[\"Run\", FontWeight -> \"Bold\"]]", true},
        {"TextData[{\"2+2\", StyleBox[\"Run\", FontSize -> 1]}]", false},
        {"BoxData[RowBox[{\"2\", StyleBox[\"+ Run[1]\", FontColor -> GrayLevel[1]]}]]", false},
        {"BoxData[RowBox[{\"2\", StyleBox[\"+ Run[1]\", \"Unseen\"]}]]", false},
        {"BoxData[InterpretationBox[RowBox[{\"2\", \"+\", \"2\"}], Run[1]]]", false},
        {"BoxData[PaneBox[\"Run[1]\", ImageSize -> {1, 1}]]", false},
        {"BoxData[GraphicsBox[{LineBox[{{0, 0}, {1, 1}}]}]]", true},
        {"BoxData[GraphicsBox[InsetBox[\"Run[1]\", {0, 0}]]]", false},
        {"BoxData[\"1\", Quit]", false},
        {R"~("2\!\(\*FractionBox[\"1\", \"2\"]\)")~", true},
        {R"~("2\!\(\*StyleBox[\"+Run[1]\", FontSize -> 1]\)")~", false},
        {R"~(BoxData["2\!\(\*AdjustmentBox[\"+Run[1]\", BoxMargins -> {{-60, 0}, {0, 0}}]\)"])~", false},
        {R"~(BoxData["\"\!\(\*StyleBox[\\\"n\\\", \\\"TI\\\"]\) of a usage\""])~", true},
        {R"~(BoxData["\"a\"\!\(\*StyleBox[\"Run[1]\", \"TI\"]\)\"b\""])~", false},
    };
    for (auto const& [boxes, shows] : cases)
        EXPECT_EQ(ShowsWhatItSays(*parsed(boxes)), shows) << boxes;

    // Of prose the looks are known.
    const std::string prose =
        "TextData[{\"a \", ButtonBox[\"link\", BaseStyle -> \"Hyperlink\", ButtonData -> {URL[\"a\"], "
        "None}], "
        "StyleBox[\"red\", FontColor -> RGBColor[1, 0, 0]], Cell[BoxData[FormBox[#, TraditionalForm]]]}]";
    const auto showsProse = [&](std::string const& formula) {
        return ShowsWhatItSays(*parsed(std::string(prose).replace(prose.find('#'), 1, formula)),
                               StyledWords::Examined);
    };
    EXPECT_TRUE(showsProse("FractionBox[\"x\", \"2\"]"));
    EXPECT_FALSE(showsProse("StyleBox[\"Run[1]\", FontSize -> 1]"));
    EXPECT_TRUE(showsProse(
        "Cell[GraphicsData[\"CompressedBitmap\", \"eJ//f[x=@~<<>>\"], \"Graphics\", ImageSize -> {9, 9}]"));
    EXPECT_FALSE(showsProse("Cell[GraphicsData[\"Bitmap\", PaneBox[\"Run[1]\"]]]"));
    EXPECT_FALSE(showsProse("PaneBox[\"Run[1]\", ImageSize -> {1, 1}]"));
}

TEST(HarmlessContent, FindsCallsThatTextsHide)
{
    constexpr std::pair<std::string_view, bool> cases[] = {
        {"TextData[{\"a \", StyleBox[\"Run[1]\", FontSize -> 12]}]", false},
        {"TextData[{\"a \", StyleBox[\"Run[1]\", FontSize -> 1]}]", true},
        {"TextData[{\"a \", Cell[BoxData[PaneBox[\"Run[1]\", ImageSize -> {1, 1}]]]}]", true},
        {"TextData[{\"a \", Cell[GraphicsData[\"CompressedBitmap\", \"eJ//f[x=@~<<>>\"], ImageSize -> {9, "
         "9}]}]",
         false},
        {"TextData[{\"a \", Cell[GraphicsData[\"Bitmap\", RowBox[{\"Run[1]\"}]]]}]", true},
        {"BoxData[PaneBox[\"a:5\", ImageSize -> {1, 1}]]", true},
        {"BoxData[PaneBox[RowBox[{\"a\", \":\", \" \", \"5\"}], ImageSize -> {1, 1}]]", true},
        {"BoxData[PaneBox[Cell[\"Start: 12:30 (noon)\", \"Text\"], ImageSize -> {1, 1}]]", false},
        {R"(BoxData[GridBox[{{Cell["Run[1]", "Text"]}}, GridBoxItemSize -> {"Columns" -> {Automatic, 20}}]])",
         false},
        {R"(BoxData[GridBox[{{Cell["Run[1]", "Text"]}}, GridBoxItemSize -> {"Columns" -> {0.1}}]])", true},
        {R"(BoxData[GridBox[{{Cell["Run[1]", "Text"]}}, GridDefaultElement -> Cell["", "Text"]]])", false},
        {"BoxData[Graphics3DBox[SphereBox[{0, 0, 0}], ImageCache -> GraphicsData[\"Bitmap\", \"f[x]==\"]]]",
         false},
    };
    for (auto const& [text, hides] : cases)
        EXPECT_EQ(HidesCalls(*parsed(text)), hides) << text;
}
