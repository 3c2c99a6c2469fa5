#include "Platform/DesktopTheme.h"

#include "Drawing/ControlInfo.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Expressions/WriteExpr.h"
#include "Images/Bitmap.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Toolkit/DesktopStyle.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyle>
#include <QStyleOption>
#include <set>

TEST(DesktopTheme, TellsTheOptionsOfTheScreens)
{
    FollowDesktopTheme();
    EXPECT_EQ(GetCellStyleRect(GetGlobalCellStyle(), StyleOption::ScreenRectangle),
              (Rect{0, 0, 800 * 16, 800 * 16}));
    EXPECT_FALSE(CellStyleSetsOption(GetGlobalCellStyle(), StyleOption::ScreenRectangle));
    ExprObject const* const screens = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::ScreenInformation);
    ASSERT_EQ(screens->length(), 1);
    EXPECT_EQ(ExprToString(screens->part(1, 2)), "FullScreenArea->{{0, 800}, {0, 800}}");
}

TEST(DesktopTheme, KnowsFontsAndDelays)
{
    EXPECT_GT(GetTooltipDelay(), 0.1);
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

namespace {

class PaletteRecorder final : public QProxyStyle
{
public:
    explicit PaletteRecorder(std::set<qint64>& palettes) : palettes(palettes) {}

    void drawPrimitive(PrimitiveElement element, QStyleOption const* option, QPainter* painter,
                       QWidget const* widget) const override
    {
        palettes.insert(option->palette.cacheKey());
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    void drawControl(ControlElement element, QStyleOption const* option, QPainter* painter,
                     QWidget const* widget) const override
    {
        palettes.insert(option->palette.cacheKey());
        QProxyStyle::drawControl(element, option, painter, widget);
    }
    void drawComplexControl(ComplexControl control, QStyleOptionComplex const* option, QPainter* painter,
                            QWidget const* widget) const override
    {
        palettes.insert(option->palette.cacheKey());
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }

private:
    std::set<qint64>& palettes;
};

}

// Styles keep something of each palette for ever: an animation would fill the memory.
TEST(DesktopTheme, ControlsAreDrawnAgainWithTheSamePalettes)
{
    const QString usual = QApplication::style()->name();
    UseDesktopStyle();
    std::set<qint64> palettes;
    static_cast<QProxyStyle*>(QApplication::style())->setBaseStyle(new PaletteRecorder(palettes));

    const CountedRef<Bitmap> bitmap = Bitmap::create(120, 60, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    const auto drawAll = [&] {
        const auto draw = [&](auto info) {
            info.bounds = {0, 0, 100 * FixCoordsPerPoint, 30 * FixCoordsPerPoint};
            graphics->drawControl(info);
        };
        for (int kind = int(ButtonKind::DialogBox); kind <= int(ButtonKind::ActionMenu); ++kind) {
            ButtonInfo button;
            button.kind = ButtonKind(kind);
            draw(button);
            button.setBackground({0xFFFF, 0, 0});
            draw(button);
        }
        draw(CheckboxInfo());
        draw(SliderInfo());
        draw(ProgressBarInfo());
        draw(PanelInfo());
    };
    drawAll();
    const std::set<qint64> first = palettes;
    EXPECT_FALSE(first.empty());
    drawAll();
    EXPECT_EQ(palettes, first);
    static_cast<QProxyStyle*>(QApplication::style())
        ->setBaseStyle(nullptr); // where the usual one has no name
    QApplication::setStyle(usual);
}
