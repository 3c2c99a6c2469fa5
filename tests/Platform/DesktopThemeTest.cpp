#include "Platform/DesktopTheme.h"

#include "Expressions/WriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Toolkit/DesktopStyle.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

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

TEST(DesktopTheme, OutlinesAreSeenOnBlack)
{
    const QString usual = QApplication::style()->name();
    UseDesktopStyle();
    for (const auto element :
         {QStyle::PE_IndicatorCheckBox, QStyle::PE_PanelButtonCommand, QStyle::PE_FrameLineEdit}) {
        QImage image(40, 20, QImage::Format_RGB32);
        image.fill(Qt::black);
        QStyleOptionFrame frame;
        QStyleOptionButton button;
        QStyleOption& option =
            element == QStyle::PE_FrameLineEdit ? static_cast<QStyleOption&>(frame) : button;
        frame.lineWidth = 1;
        option.rect = image.rect();
        option.state = QStyle::State_Enabled | QStyle::State_Raised;
        option.palette =
            QPalette(Qt::white, Qt::black, Qt::black, Qt::black, Qt::black, Qt::white, Qt::black);
        QPainter painter(&image);
        QApplication::style()->drawPrimitive(element, &option, &painter);
        painter.end();
        int brightest = 0;
        for (int x = 0; x < image.width(); ++x)
            for (int y = 0; y < image.height(); ++y)
                brightest = std::max(brightest, qGray(image.pixel(x, y)));
        EXPECT_GT(brightest, 100) << element;
    }
    QApplication::setStyle(usual);
}
