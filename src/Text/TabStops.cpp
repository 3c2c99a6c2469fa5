#include "Text/TabStops.h"

#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/LegibleText.h"
#include "Expressions/Links/LinkStrings.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <string_view>

namespace {

FixCoord distanceBetweenStops(double spacing, FixCoord unit)
{
    const double distance = spacing > 0 ? spacing * unit : unit;
    return std::max(FixCoord(std::min(distance, double(UnboundedWidth))), 1);
}

// The last distance repeats.
FixCoord stopBehind(FixCoord x, std::vector<double> const& spacings, FixCoord unit)
{
    std::int64_t stop = 0;
    for (double const spacing : spacings) {
        stop += distanceBetweenStops(spacing, unit);
        if (stop > x)
            return SaturatedFixCoord(stop);
    }
    const FixCoord last = distanceBetweenStops(spacings.back(), unit);
    return SaturatedFixCoord(stop + ((x - stop) / last + 1) * last);
}

void drawLine(Graphics& graphics, CellStyle const* style, std::string_view filling, FixCoord x,
              FixCoord width, FixCoord baseline)
{
    constexpr RGBColor gray{0x8000, 0x8000, 0x8000};
    graphics.gsave();
    ResetPen(graphics);
    graphics.setForeground(filling == "GrayUnderline" ? gray : ShownFontColor(style->font));
    const FixCoord y = baseline + FixCoordsPerPoint;
    graphics.moveTo(x, y);
    graphics.lineTo(x + width - FixCoordsPerPoint, y);
    graphics.drawPath(PathPaint::Stroke);
    graphics.grestore();
}

// As many copies as fit, from one end to the other.
void drawCopies(Graphics& graphics, CellStyle const* style, std::u16string_view filling, FixCoord x,
                FixCoord width, FixCoord baseline)
{
    Font* const font = GetCompositeFont(style->font);
    const FixCoord one = GetWidthOfString(font, filling);
    if (one <= 0)
        return;
    const int copies = width / one;
    for (int i = 0; i < copies; ++i) {
        const FixCoord place = copies > 1 ? FixCoord(std::int64_t(width - one) * i / (copies - 1)) : 0;
        graphics.moveTo(x + place, baseline);
        DrawTextAtCurrentPoint(graphics, font, filling);
    }
}

}

FixCoord TabWidth(StyledText const& text, TextRun const& run, FixCoord x)
{
    std::vector<double> const& spacings = text.settings().tabSpacings;
    if (spacings.empty())
        return 0;
    Font* const font = GetCompositeFont(run.style->font);
    const FixCoord unit = GetWidthOfCharacter(font, 'm');
    return unit > 0 ? stopBehind(x, spacings, unit) - x : GetWidthOfCharacter(font, ' ');
}

bool HasTabLeader(CellStyle const* style)
{
    return GetCellStyleString(style, StyleOption::TabFilling) != nullptr;
}

void DrawTabLeader(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord width, FixCoord baseline)
{
    const std::string_view filling = GetCellStyleString(style, StyleOption::TabFilling);
    if (filling == "Underline" || filling == "GrayUnderline")
        drawLine(graphics, style, filling, x, width, baseline);
    else
        drawCopies(graphics, style, LinkTextToUnicodeCached(filling.data()), x, width, baseline);
}
