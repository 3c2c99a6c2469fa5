#include "Platform/DesktopTheme.h"

#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventUtilities.h"
#include "Platform/Exchange/ColorScheme.h"
#include "Resources/SystemAppearance.h"

#include <QApplication>
#include <QEvent>
#include <QFontDatabase>
#include <QFontInfo>
#include <QPalette>
#include <QScreen>
#include <QStyle>
#include <QStyleHints>
#include <vector>

namespace {

void takeHighlightColor()
{
    const QRgba64 color = QGuiApplication::palette().color(QPalette::Highlight).rgba64();
    SetSystemHighlightColor({color.red(), color.green(), color.blue()});
}

// Sheets say what notebooks look like on dark screens. On paper they look as ever.
void takeBrightness()
{
    const QPalette palette = QGuiApplication::palette();
    const bool isDark = palette.color(QPalette::Base).lightness() < palette.color(QPalette::Text).lightness();
    SetSystemIsDark(isDark);
    SetSessionCellStyle(SetCellStyleExpr(GetSessionCellStyle(), StyleOption::ScreenStyleEnvironment,
                                         MakeStringExpr(isDark ? "Dark" : "Working").get(), true));
}

void takeScreens()
{
    std::vector<ScreenDescription> screens;
    for (ScreenInfo const& screen : EnumerateScreens())
        screens.push_back({screen.usable, screen.full, screen.depth, screen.resolution});
    SetSessionCellStyle(UpdateScreenInformation(GetSessionCellStyle(), screens));
}

class PaletteWatcher : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::ApplicationPaletteChange) {
            takeHighlightColor();
            takeBrightness();
        }
        return false;
    }
};

void followScreen(const QScreen* screen)
{
    QObject::connect(screen, &QScreen::availableGeometryChanged, qApp, takeScreens);
    QObject::connect(screen, &QScreen::geometryChanged, qApp, takeScreens);
}

}

double GetTooltipDelay()
{
    return QApplication::style()->styleHint(QStyle::SH_ToolTip_WakeUpDelay) / 1000.0;
}

double GetCaretBlinkTime()
{
    return QGuiApplication::styleHints()->cursorFlashTime() / 2000.0;
}

int GrowWithLetters(int length)
{
    constexpr double usual = 13; // pixels
    return qRound(length * qMax(1., QFontInfo(QApplication::font()).pixelSize() / usual));
}

void FollowDesktopTheme()
{
    FollowColorScheme();
    SetSystemColorFunction([](char const* name) { return GetSystemColor(name ? name : ""); });
    takeHighlightColor();
    takeBrightness();
    takeScreens();
    qApp->installEventFilter(new PaletteWatcher(qApp));
    QObject::connect(qApp, &QGuiApplication::screenRemoved, qApp, takeScreens);
    QObject::connect(qApp, &QGuiApplication::screenAdded, qApp, [](QScreen* screen) {
        followScreen(screen);
        takeScreens();
    });
    for (const QScreen* screen : QGuiApplication::screens())
        followScreen(screen);
}
