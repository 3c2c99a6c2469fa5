#include "OptionFixture.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionStyles.h"
#include "Options/Values/OptionValueTable.h"

using namespace test;
using Option = StyleOption;

namespace {

class CellStyleTest : public OptionsTest
{};

TEST_F(CellStyleTest, holdsEveryOptionAndSetsNone)
{
    CellStyle* const base = GetBaseCellStyle();
    EXPECT_FALSE(CellStyleSetsAny(base));
    EXPECT_TRUE(GetCellStyleBool(base, Option::Editable));
    EXPECT_EQ(GetCellStyleRect(base, Option::CellMargins).left, 320);
    EXPECT_STREQ(GetCellStyleString(base, Option::FormatType), "TextForm");
    EXPECT_EQ(GetSessionCellStyle(), base);
    for (StyleOptionPlace const& place : AllStyleOptions())
        if (place.option != StyleOption::None) {
            ASSERT_EQ(CellStyleOptionValue(base, place.option), DefaultOptionValue(place.command));
        }
}

TEST_F(CellStyleTest, givesOneStyleForEqualValues)
{
    CellStyle* const base = GetBaseCellStyle();
    CellStyle* const locked = SetCellStyleBool(base, Option::Editable, false);
    EXPECT_NE(locked, base);
    EXPECT_EQ(locked, SetCellStyleBool(base, Option::Editable, false));
    EXPECT_EQ(locked, styleOf("{Editable -> False}"));
    EXPECT_TRUE(GetCellStyleBool(base, Option::Editable));
    EXPECT_TRUE(CellStyleSetsOption(locked, Option::Editable));
    EXPECT_FALSE(CellStyleSetsOption(locked, Option::Selectable));
    EXPECT_EQ(MarkCellStyleOption(SetCellStyleBool(locked, Option::Editable, true), Option::Editable, false),
              base);
}

TEST_F(CellStyleTest, setsEachKindOfValue)
{
    CellStyle* style = GetBaseCellStyle();
    style = SetCellStyleInt(style, Option::PageWidth, 6400);
    style = SetCellStyleKeyword(style, Option::ShowSpecialCharacters, Decision::Automatic);
    style = SetCellStyleDouble(style, Option::SpanMaxSize, OptionCode::Infinity);
    style = SetCellStyleString(style, Option::Evaluator, nullptr);
    style = SetCellStylePoint(style, Option::ImageSize, {160, OptionCode::AutomaticSize});
    style = SetCellStyleRect(style, Option::CellFrame, {8, 8, 8, 8});
    style = SetCellStyleExpr(style, Option::EdgeColor, expr("RGBColor[1, 0, 0]").get());
    style = SetCellStyleGrouping(style, Option::CellGroupingRules, {GroupingRule::SectionGrouping, 40});
    style = SetCellStyleScriptLevel(style, 2, true);
    EXPECT_EQ(GetCellStyleInteger(style, Option::PageWidth), 400);
    EXPECT_EQ(GetCellStyleDouble(style, Option::SpanMaxSize), OptionCode::Infinity);
    EXPECT_EQ(GetCellStyleString(style, Option::Evaluator), nullptr);
    EXPECT_EQ(GetCellStylePoint(style, Option::ImageSize).y, OptionCode::AutomaticSize);
    EXPECT_EQ(GetCellStyleRect(style, Option::CellFrame), (Rect{8, 8, 8, 8}));
    EXPECT_EQ(GetCellStyleColor(style, Option::EdgeColor).type(), ColorType::RGB);
    EXPECT_EQ(GetCellStyleGrouping(style, Option::CellGroupingRules),
              (GroupingValue{GroupingRule::SectionGrouping, 40}));
    EXPECT_EQ(GetCellStyleInteger(style, Option::ScriptLevel), 2);
    EXPECT_TRUE(GetCellStyleBool(style, Option::CrampedStyle));
}

// The layers of a style: which values the result has, and which of them it sets.
TEST_F(CellStyleTest, laysStylesOverOneAnother)
{
    CellStyle* const base = styleOf("{Editable -> False, FontSize -> 10, CellOpen -> False}");
    CellStyle* const overlay = styleOf("{FontSize -> \"Larger\", FontWeight -> \"Bold\"}");
    struct Case
    {
        StyleCombination mode;
        char const* written;
    };
    const Case cases[] = {
        {StyleCombination::BaseValues, "CellOpen->False, Editable->False, FontSize->12"},
        {StyleCombination::OverlayValues, "FontSize->12, FontWeight->\"Bold\""},
        {StyleCombination::BothValues,
         "CellOpen->False, Editable->False, FontSize->12, FontWeight->\"Bold\""},
        {StyleCombination::NoValues, ""},
    };
    EvaluationContext context;
    for (Case const& each : cases) {
        CellStyle* const combined = CombineCellStyles(&context, base, overlay, nullptr, each.mode, true);
        EXPECT_EQ(GetFontSize(combined->font), 12 * 16);
        EXPECT_FALSE(GetCellStyleBool(combined, Option::Editable));
        EXPECT_EQ(writtenRules(combined), each.written);
        EXPECT_EQ(combined, CombineCellStyles(&context, base, overlay, nullptr, each.mode, true));
    }
    // Until the last layer, what is relative stays as written.
    CellStyle* const open =
        CombineCellStyles(nullptr, base, overlay, nullptr, StyleCombination::OverlayValues, false);
    EXPECT_EQ(writtenRules(open), "FontSize->\"Larger\", FontWeight->\"Bold\"");

    EXPECT_EQ(CombineCellStyles(nullptr, nullptr, overlay, nullptr, StyleCombination::BothValues, false),
              overlay);
    EXPECT_EQ(CombineCellStyles(nullptr, base, nullptr, nullptr, StyleCombination::BothValues, false), base);
    EXPECT_EQ(writtenRules(CombineCellStyles(nullptr, base, styleOf("{CellOpen -> False}"), base,
                                             StyleCombination::BothValues, false)),
              "Editable->False, FontSize->10");
}

TEST_F(CellStyleTest, takesStylesApart)
{
    CellStyle* const style = styleOf("{Editable -> False, FontSize -> 10}");
    CellStyle* const other = styleOf("{FontSize -> 20, CellOpen -> False}");
    CellStyle* const empty = CellStyleWithNothingSet(style);
    EXPECT_FALSE(CellStyleSetsAny(empty));
    EXPECT_EQ(GetFontSize(empty->font), 160);
    EXPECT_EQ(writtenRules(StyleReduction(other, style)), "FontSize->10");
    EXPECT_EQ(writtenRules(MergeCellStyleValues(style, other)),
              "CellOpen->False, Editable->False, FontSize->20");
    EXPECT_TRUE(CellStyleSetsOptionNotIn(style, other));
    EXPECT_FALSE(CellStyleSetsOptionNotIn(styleOf("{FontSize -> 1}"), style));
}

TEST_F(CellStyleTest, forgetsWhatNobodyHolds)
{
    static CellStyle* kept = nullptr;
    static CellStyle* rebuilt = nullptr;
    const CachedStyleSlot holdsKept(kept, SlotContent::Kept), holdsRebuilt(rebuilt);
    kept = styleOf("{CellMargins -> 77, FontSize -> 77}");
    rebuilt = styleOf("{CellMargins -> 78}");
    const std::size_t before = StyleTablesMemory();
    for (int i = 0; i < 200; ++i)
        SetCellStyleInt(kept, Option::PageWidth, 16 * i);
    EXPECT_GT(StyleTablesMemory(), before);
    SweepCellStyles();
    EXPECT_LE(StyleTablesMemory(), before);
    EXPECT_EQ(kept, styleOf("{CellMargins -> 77, FontSize -> 77}"));
    EXPECT_EQ(GetFontSize(kept->font), 77 * 16);
    ResetCachedStyles();
    EXPECT_TRUE(kept);
    EXPECT_FALSE(rebuilt);
}

TEST_F(CellStyleTest, keepsTheGlobalStyleOverTheSession)
{
    struct Listener : GlobalStyleListener
    {
        std::string heard;
        void menusChanged() override
        {
            heard += "menus ";
            if (changesMore)
                ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), Option::Editable, false));
        }
        void fontSettingsChanged() override { heard += "fonts "; }
        void defaultStyleSheetChanged() override { heard += "sheet "; }
        void dynamicExpressionChanged() override { heard += "dynamic "; }
        void debuggerChanged() override { heard += "debugger "; }
        void notebookOptionsChanged() override { heard += "notebooks "; }
        void preferencesChanged(bool isLanguageChanged) override
        {
            heard += isLanguageChanged ? "language" : "preferences";
            // Changes made meanwhile come afterwards, all of them.
            if (std::exchange(changesMore, false))
                ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), Option::CellOpen, false));
        }
        bool changesMore = false;
    } listener;
    SetGlobalStyleListener(&listener);
    CellStyle* const before = GetGlobalCellStyle();

    ApplyGlobalOptionChanges(styleOf("{Language -> \"German\"}"));
    EXPECT_EQ(listener.heard, "menus language");
    listener.heard.clear();
    SetSessionCellStyle(styleOf("{NotebooksMenuHistoryLength -> 3}"));
    EXPECT_EQ(listener.heard, "preferences");
    EXPECT_EQ(GetCellStyleInteger(GetGlobalCellStyle(), Option::NotebooksMenuHistoryLength), 3);
    EXPECT_STREQ(GetCellStyleString(GetGlobalCellStyle(), Option::Language), "German");
    EXPECT_EQ(writtenRules(GetGlobalCellStyle()), "Language->\"German\"");

    listener.heard.clear();
    listener.changesMore = true;
    ApplyGlobalOptionChanges(styleOf("{Language -> \"French\"}"));
    EXPECT_EQ(listener.heard, "menus languagenotebooks preferences");
    EXPECT_EQ(writtenRules(GetGlobalCellStyle()), "CellOpen->False, Editable->False, Language->\"French\"");
    SetSessionCellStyle(GetBaseCellStyle());
    ApplyGlobalOptionChanges(before);
    EXPECT_EQ(GetGlobalCellStyle(), before);
    SetGlobalStyleListener(nullptr);
}

}
