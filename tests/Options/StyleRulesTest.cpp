#include "OptionFixture.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Support/Fuzz.h"
#include "Synaptor/Handles.h"

using namespace test;

namespace {

class StyleRulesTest : public OptionsTest
{};

TEST_F(StyleRulesTest, writesBackWhatItRead)
{
    // In the order of the command table; groups as one rule.
    char const* const written[] = {
        "CellMargins->{{20, Inherited}, {4, 4}}",
        "CellTags->\"a\"",
        "Editable->Dynamic[isFree]",
        "CellProlog:>Print[1]",
        "WindowElements->{\"StatusArea\", \"MenuBar\"}",
        "InputAliases->{\"a\"->\"b\"}",
        "PrintingOptions->{\"FacingPages\"->True, \"PrintCellBrackets\"->True}",
        "FontSize->1.2*Inherited",
        "FontVariations->{\"Underline\"->True}",
        "FontFamily->\"Courier\", FontColor->RGBColor[1, 0, 0]",
        "FontSize:>Dynamic[y]",
        "FontSize:>10 + 2",
        "WindowTitle:>Dynamic[t]",
        "Editable:>Toggle",
        "FontSize->\"enormous\"",
        "PrintingOptions->{\"FacingPages\"->\"sometimes\"}",
    };
    for (char const* rules : written) {
        CellStyle* const style = styleOf((std::string("{") + rules + "}").c_str());
        if (std::string(rules).starts_with("CellTags")) {
            EXPECT_EQ(style, GetBaseCellStyle()); // a property of the cell
            continue;
        }
        EXPECT_EQ(writtenRules(style), rules);
        EXPECT_EQ(styleOf(("{" + writtenRules(style) + "}").c_str()), style);
    }
}

TEST_F(StyleRulesTest, keepsWhatItDoesNotKnow)
{
    CellStyle* const style =
        styleOf("{FutureOption -> {1, x}, FontSize -> 9, PrintingOptions -> {\"Duplex\" -> True}}");
    EXPECT_EQ(writtenRules(style), "FontSize->9, FutureOption->{1, x}, PrintingOptions->{\"Duplex\"->True}");
    EXPECT_EQ(CellStyleOptionCount(style, true), 3);
    // An internal option comes from nobody.
    EXPECT_EQ(styleOf("{\":iActive\" -> True}"), GetBaseCellStyle());
}

TEST_F(StyleRulesTest, takesTheLaterOfTwoRulesAndSkipsInherited)
{
    EXPECT_EQ(
        writtenRules(styleOf("{FontSize -> 9, {FontSize -> 10}, FontSize -> Inherited, Editable -> 7}")),
        "FontSize->10, Editable->7");
}

// What ":>" says is no other value.
TEST_F(StyleRulesTest, worksOutDelayedValues)
{
    EXPECT_EQ(GetFontSize(styleOf("{FontSize :> 10 + 2}")->font), 12 * 16);
    CellStyle* const larger =
        CombineCellStyles(nullptr, styleOf("{FontSize -> 20}"), styleOf("{FontSize :> \"Larger\"}"), nullptr,
                          StyleCombination::BothValues, false);
    EXPECT_EQ(GetFontSize(larger->font), 22 * 16);
}

TEST_F(StyleRulesTest, keepsRefusedValuesUntilTheOptionIsSet)
{
    CellStyle* const style = styleOf("{FontSize -> \"enormous\"}");
    EXPECT_EQ(GetFontSize(style->font), GetFontSize(GetBaseCellStyle()->font));
    EXPECT_EQ(writtenRules(styleOf("{FontSize -> 9}", style)), "FontSize->9");
}

TEST_F(StyleRulesTest, removesOptions)
{
    CellStyle* const style =
        styleOf("{FontSize -> 9, Editable -> False, PrintingOptions -> {\"FacingPages\" -> True}}");
    CellStyle* removed = GetBaseCellStyle();
    StyleReading reading;
    reading.remove = true;
    reading.removed = &removed;
    const ExprRef names = expr("{FontSize, PrintingOptions, CellOpen -> True}");
    ExprObject const* const expression = names.get();
    EXPECT_EQ(writtenRules(ReadCellStyleFromExprs(std::span(&expression, 1), style, reading)),
              "Editable->False");
    EXPECT_TRUE(CellStyleSetsOption(removed, CommandOrOption::FontSize));
    EXPECT_TRUE(CellStyleSetsOption(removed, CommandOrOption::PrintingOptionsFacingPages));
}

TEST_F(StyleRulesTest, goesOverALink)
{
    CellStyle* const style =
        styleOf("{FontSize -> 9, PrintingOptions -> {\"FacingPages\" -> True}, CellProlog :> f[x]}");
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    bool needComma = false;
    WriteCellStyle(style, {nullptr, link.get()}, needComma);
    EXPECT_EQ(ReadCellStyleFromLink(link.get(), CellStyleOptionCount(style, true), GetBaseCellStyle()),
              style);
    EXPECT_EQ(ReadCellStyleFromLink(link.get(), 1, GetBaseCellStyle()), nullptr);
}

TEST_F(StyleRulesTest, handsPropertiesToTheirOwner)
{
    struct Receiver : PropertyReceiver
    {
        bool setCellProperty(Notebook*, Cell*, CommandOrOption property,
                             ExprObject const* value) const override
        {
            received += std::string(CommandName(property)) + "=" + text(value);
            return property == CommandOrOption::CellLabel;
        }
        mutable std::string received;
    } receiver;
    SetPropertyReceiver(&receiver);
    int cell = 0;
    StyleReading reading;
    reading.place.cell = reinterpret_cast<Cell*>(&cell);
    const ExprRef rules = expr("{CellLabel -> \"In[1]:=\", StyleDefinitions -> \"Default.nb\"}");
    ExprObject const* const expression = rules.get();
    EXPECT_EQ(ReadCellStyleFromExprs(std::span(&expression, 1), nullptr, reading), GetBaseCellStyle());
    EXPECT_EQ(receiver.received, "CellLabel=\"In[1]:=\"");
    SetPropertyReceiver(nullptr);
}

TEST_F(StyleRulesTest, survivesDamagedOptions)
{
    const std::vector<std::string> samples = {
        "{FontSize->1.2*Inherited, CellMargins->{{20, Inherited}, {4, 4}}, "
        "FontVariations->{\"Underline\"->True}}",
        "{ImageSize->{All, 300}, WindowElements->{\"StatusArea\"}, Dashing->{Small}, PointSize->Absolute[3]}",
        "{CellGroupingRules->{SectionGrouping, 40}, LineSpacing->{1, 2}, EdgeColor->Hue[0.5, 1], "
        "PageHeaders->"
        "{{None, None, None}, {None, None, None}}}"};
    fuzz(samples, 2000, [&](std::string const& text) {
        if (const ExprRef rules = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull)) {
            ExprObject const* const expression = rules.get();
            CellStyle* const style = ReadCellStyleFromExprs(std::span(&expression, 1), nullptr);
            const std::string written = writtenRules(style);
            EXPECT_EQ(written, writtenRules(styleOf(("{" + written + "}").c_str())));
        }
    });
}

TEST_F(StyleRulesTest, joinsRelativeValuesThatAreSetAtOneLevel)
{
    CellStyle* const large = styleOf("{FontSize -> 20}");
    struct Case
    {
        char const* first;
        char const* second;
        char const* over; // what the level says over another style
        char const* alone;
    };
    const Case cases[] = {
        {"{FontSize -> 2 Inherited}", "{FontSize -> 1.5 Inherited}", "60.", ""},
        {"{FontSize -> 10}", "{FontSize -> 1.5 Inherited}", "15.", "FontSize->15."},
        {"{FontSize -> \"Larger\"}", "{FontSize -> \"Larger\"}", "16", "FontSize->16"},
        {"{FontSize -> 10}", "{FontSize -> \"Larger\"}", "12", "FontSize->12"},
        {"{FontSize -> 11}", "{FontSize -> 9}", "9", "FontSize->9"},
    };
    for (Case const& each : cases) {
        CellStyle* const level = styleOf(each.second, styleOf(each.first));
        CellStyle* const over =
            CombineCellStyles(nullptr, large, level, nullptr, StyleCombination::OverlayValues, false);
        EXPECT_EQ(text(CellStyleOptionValue(over, CommandOrOption::FontSize)->value()), each.over)
            << each.first << each.second;
        if (*each.alone) {
            EXPECT_EQ(writtenRules(level), each.alone);
        }
    }
}

}
