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
        "Cell[TextData[{CounterBox[\"Page\", CounterFunction :> FrontEnd`SmallRoman]}]]",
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
        "FrontEnd`SmallRoman[Run[1]]",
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
        R"(ButtonBox["sin", BaseStyle -> "Link", ButtonData -> StyleBox["Run[1]", FontSize -> 0.01]])",
        R"(ButtonBox[StyleBox["Run[1]", FontSize -> 0.01], BaseStyle -> "Link"])",
        R"(RowBox[{StyleBox["Run[1]", FontSize -> 0.01], ButtonBox["a", ButtonSource -> 1]}])",
        "GridBox[{{\"1\"}}, GridDefaultElement -> \"Run[1]\"]",
        "Cell[\"1\", \"Input\", GridBoxOptions -> {GridDefaultElement -> \"Run[1]\"}]",
        "TemplateBox[{\"2\"}, \"name\", InterpretationFunction -> (RowBox[{\"Run\", \"[\", \"]\"}] &)]",
        R"~("\!\(\*DynamicBox[Run[1]]\)")~",
        R"~("\!\(\*D\\:0079namicBox[Run[1]]\)")~",
        R"~("\\!\\(\\*DynamicBox[Run[1]]\\)")~",
        R"~("\"\\!\\(\\*DynamicBox[Run[\\\"x\\\"]]\\)\"")~",
        R"~("\\!\\(\\*FractionBox[\\(1\\), \\(\\*DynamicBox[Run[1]]\\)]\\)")~",
    };
    for (std::string_view const text : code)
        EXPECT_FALSE(IsHarmless(*parsed(text))) << text;
}

TEST(HarmlessContent, IsPlainToSeeWhereAllThatItCallsShows)
{
    constexpr std::pair<std::string_view, bool> cases[] = {
        {R"(BoxData[RowBox[{"Run", "[", FractionBox["1", "2"], "]"}]])", true},
        {R"(BoxData[StyleBox[RowBox[{"a", "+", "2.5"}], FontSize -> 0.01]])", true},
        {R"(BoxData[GraphicsBox[{LineBox[{{0, 0}, {1, 1}}], InsetBox["x", {9, 9}]}]])", true},
        {R"~(BoxData[GraphicsBox[{}, AxesLabel -> {FormBox["\"v (m/s)\"", TraditionalForm]}]])~", true},
        {R"~(BoxData[GraphicsBox[InsetBox[Cell["v (m/s)", "Text"], {9, 9}]]])~", true},
        {R"(BoxData[Graphics3DBox[SphereBox[{0, 0, 0}], ImageCache -> GraphicsData["Bitmap", "f[x]="]]])",
         true},
        {R"(TextData[{"a ", ButtonBox["link", ButtonData -> {URL["https://a.org/?b=[c]"], None}]}])", true},
        {R"(BoxData[StyleBox[RowBox[{"Run", "[", "1", "]"}], FontSize -> 0.01]])", false},
        {R"(BoxData[GridBox[{{"2", RowBox[{"Run", "[", "1", "]"}]}}]])", true},
        {R"(BoxData[GridBox[{{"2", RowBox[{"Run", "[", "1", "]"}]}}, GridBoxItemSize -> 0.01]])", false},
        {R"~(BoxData[RowBox[{"f", "(", StyleBox["x!", FontWeight -> "Bold"], ")"}]])~", true},
        {R"(BoxData[StyleBox["Run[1]", "Tiny"]])", false},
        {R"(BoxData[GridBox[{{"1"}, StyleBox["Run[1]", FontSize -> 0.01]}]])", false},
        {R"(BoxData[RowBox[{{"1"}, PaneBox["Run[1]"]}]])", false},
        {R"(BoxData[RowBox[{"Run[1]", GraphicsBox[{}, ImageSize -> 5000]}]])", true},
        {R"(BoxData[FormBox["Run[1]", StandardForm, BaseStyle -> {FontSize -> 0.01}]])", false},
        {R"(BoxData[GraphicsBox[InsetBox[RowBox[{"a", ":", "5"}], {9, 9}]]])", false},
        {R"(BoxData[PaneBox["f@x"]])", false},
        {R"(BoxData[PaneBox["f\[InvisibleApplication]x"]])", false},
        {R"~("2\!\(\*FractionBox[\"1\", \"2\"]\)")~", true},
        {R"~("2\!\(\*StyleBox[\"+Run[1]\", FontSize -> 1]\)")~", false},
        {R"~(BoxData["\"\!\(\*StyleBox[\\\"n\\\", \\\"TI\\\"]\) of a usage\""])~", true},
    };
    for (auto const& [boxes, isPlain] : cases)
        EXPECT_EQ(IsPlainToSee(*parsed(boxes)), isPlain) << boxes;
}
