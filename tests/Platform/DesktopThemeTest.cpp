#include "Platform/DesktopTheme.h"

#include "Expressions/WriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Toolkit/DesktopStyle.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QStyle>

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

TEST(DesktopTheme, WhatCannotBeChosenIsSeenOnBlack)
{
    const QString usual = QApplication::style()->name();
    UseDesktopStyle();
    QPalette palette(Qt::black, Qt::black);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(QPalette::All, role, Qt::white);
        palette.setColor(QPalette::Disabled, role, Qt::black);
    }
    QApplication::style()->polish(palette);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        EXPECT_GT(palette.color(QPalette::Disabled, role).lightness(), 100);
    QApplication::setStyle(usual);
}
