#include "Application/SettingsChanges.h"

#include "Cells/Layout/CellLayout.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

// Two that are open: one that sets nothing itself, and one that does.
class SettingsChanges : public testing::Test
{
protected:
    LiveOwner<Notebook> const follows = test::makeNotebook(
                                  R"(Cell[BoxData["iiii"], "Input", FontFamily -> "Unheard"])"),
                              hasItsOwn = test::makeNotebook(R"(Cell["Words", "Text"])");
    CountedRef<NotebookWindow> const first = CountedRef<NotebookWindow>::make(*follows),
                                     second = CountedRef<NotebookWindow>::make(*hasItsOwn);
    CellStyle* const before = GetGlobalCellStyle();

    void SetUp() override { ConnectSettings(); }
    void TearDown() override { ApplyGlobalOptionChanges(before); }

    static void set(char const* option, char const* value)
    {
        const ExprRef rule = MakeRuleExpr(MakeSymbolExpr(option), ParseStringToExpr(value));
        ExprObject const* const rules = rule.get();
        ApplyGlobalOptionChanges(ReadCellStyleFromExprs({&rules, 1}, GetGlobalCellStyle(), {}));
    }
};

}

TEST_F(SettingsChanges, ReachOpenNotebooks)
{
    const auto with = [](CellStyle* style, char const* environment) {
        return SetCellStyleExpr(style, StyleOption::ScreenStyleEnvironment, MakeStringExpr(environment).get(),
                                true);
    };
    hasItsOwn->setOwnStyle(with(hasItsOwn->ownStyle(), "Presentation"));
    ApplyGlobalOptionChanges(with(GetGlobalCellStyle(), "Dark"));
    EXPECT_STREQ(follows->styleEnvironment(), "Dark");
    EXPECT_STREQ(hasItsOwn->styleEnvironment(), "Presentation");
}

TEST_F(SettingsChanges, OfTheDefaultSheetRestyleWhatNamesNone)
{
    hasItsOwn->setStyleDefinitions(MakeStringExpr("Default.nb").get());
    StyleSheet const* const sheet = hasItsOwn->styleSheet();
    EXPECT_EQ(follows->styleSheet(), sheet);
    set("DefaultStyleDefinitions", "\"Notepad.nb\"");
    EXPECT_NE(follows->styleSheet(), sheet);
    EXPECT_EQ(hasItsOwn->styleSheet(), sheet);
}

TEST_F(SettingsChanges, OfFontsMeasureFormulasAnew)
{
    const auto width = [&] {
        LayoutCell(*follows->cells.first());
        return follows->cells.first()->measures.contentWidth;
    };
    const FixCoord widthBefore = width();
    set("FontSubstitutions", R"({"Unheard" -> "JetBrains Mono"})");
    EXPECT_NE(width(), widthBefore);
}
