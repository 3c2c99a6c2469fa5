#include "Application/SettingsChanges.h"

#include "Expressions/MakeExpr.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

TEST(SettingsChanges, ReachOpenNotebooks)
{
    const LiveOwner<Notebook> follows = test::makeNotebook(R"(Cell["Words", "Text"])"),
                              hasItsOwn = test::makeNotebook(R"(Cell["Words", "Text"])");
    ConnectSettings();
    const FERef<NotebookWindow> first = FERef<NotebookWindow>::make(*follows),
                                second = FERef<NotebookWindow>::make(*hasItsOwn);
    const auto with = [](sCellStyle* style, char const* environment) {
        return SetCellStyleExpr(style, CellStyleCommand::ScreenStyleEnvironment,
                                MakeStringExpr(environment).get(), true);
    };
    hasItsOwn->setOwnStyle(with(hasItsOwn->ownStyle(), "Presentation"));
    ApplyGlobalOptionChanges(with(GetGlobalCellStyle(), "Dark"));
    EXPECT_STREQ(follows->styleEnvironment(), "Dark");
    EXPECT_STREQ(hasItsOwn->styleEnvironment(), "Presentation");
}
