#include "Resources/SystemAppearance.h"

#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <vector>

namespace {

constexpr RGBColor black = {0, 0, 0};
constexpr RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF};
constexpr RGBColor panel = {0xD6D8, 0xD6D8, 0xD6D8};
constexpr RGBColor note = {0xFFFF, 0xFFFF, 0xCACA};
constexpr RGBColor bar = {0xF700, 0xF700, 0xF700};

struct NamedColor
{
    std::string_view name;
    RGBColor color;
};

constexpr NamedColor systemColors[] = {
    {"Palette", panel},        {"PaletteButton", panel},      {"DialogButton", panel}, {"ModalDialog", panel},
    {"ModelessDialog", panel}, {"DialogText", black},         {"WindowText", black},   {"TooltipText", black},
    {"Tooltip", note},         {"DialogTextDisabled", black}, {"TooltipFrame", note},  {"Toolbar", bar},
    {"PanelBackground", bar},
};

// On dark desktops, for the colours that stand above.
constexpr struct
{
    RGBColor light, dark;
} darkColors[] = {{black, {0xE0E0, 0xE0E0, 0xE0E0}},
                  {panel, {0x3838, 0x3838, 0x3838}},
                  {note, {0x4A4A, 0x4848, 0x3636}},
                  {bar, {0x3030, 0x3030, 0x3030}}};

RGBColor highlightColor = {0x3838, 0x7575, 0xD7D7};
bool isDesktopDark = false;

// {{left, right}, {top, bottom}} in whole points.
ExprRef rectangleExpr(Rect const& area)
{
    return MakeListExpr(MakeListExpr({area.left / 16, area.right / 16}),
                        MakeListExpr({area.top / 16, area.bottom / 16}));
}

ExprRef ruleExpr(char const* name, ExprRef value)
{
    return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
}

ExprRef screenExpr(ScreenDescription const& screen)
{
    return MakeListExpr(ruleExpr("ScreenArea", rectangleExpr(screen.usableArea)),
                        ruleExpr("FullScreenArea", rectangleExpr(screen.fullArea)),
                        ruleExpr("BitDepth", MakeIntegerExpr(screen.bitDepth)),
                        ruleExpr("Resolution", MakeCoordinateExpr(screen.resolution, true)));
}

}

void SetSystemHighlightColor(RGBColor const& color)
{
    highlightColor = color;
}

void SetSystemIsDark(bool isDark)
{
    isDesktopDark = isDark;
}

RGBColor GetSystemColor(std::string_view name)
{
    if (name == "Highlight")
        return highlightColor;
    const auto found = std::ranges::find(systemColors, name, &NamedColor::name);
    if (found == std::end(systemColors))
        return white;
    for (auto const& [light, dark] : darkColors)
        if (isDesktopDark && found->color == light)
            return dark;
    return found->color;
}

CellStyle* UpdateScreenInformation(CellStyle* style, std::span<ScreenDescription const> screens)
{
    if (screens.empty())
        return style;
    std::vector<ExprRef> entries;
    for (ScreenDescription const& screen : screens)
        entries.push_back(screenExpr(screen));
    style = SetCellStyleRect(style, StyleOption::ScreenRectangle, screens.front().fullArea);
    return SetCellStyleExpr(style, StyleOption::ScreenInformation, MakeListExpr(std::span(entries)).get(),
                            true);
}
