#include "Platform/DesktopTheme.h"

#include "Expressions/WriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <gtest/gtest.h>

TEST(DesktopTheme, TellsTheOptionsOfTheScreens)
{
    FollowDesktopTheme();
    EXPECT_EQ(GetCellStyleRect(GetGlobalCellStyle(), CellStyleCommand::ScreenRectangle),
              (NRect{0, 0, 800 * 16, 800 * 16}));
    EXPECT_FALSE(CellStyleSetsOption(GetGlobalCellStyle(), CellStyleCommand::ScreenRectangle));
    ExprObject const* const screens =
        GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::ScreenInformation);
    ASSERT_EQ(screens->length(), 1);
    EXPECT_EQ(ExprToString(screens->part(1, 2)), "FullScreenArea->{{0, 800}, {0, 800}}");
}

TEST(DesktopTheme, KnowsFontsAndDelays)
{
    EXPECT_GT(FEGetSystemTooltipDelay(), 0.1);
}
