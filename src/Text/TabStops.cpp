#include "Text/TabStops.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Drawing/LegibleText.h"
#include "Expressions/Links/LinkStrings.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/VXRec.h"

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

void drawLine(NGraphics& graphics, sCellStyle const* style, std::string_view filling, FixCoord x,
              FixCoord width, FixCoord baseline)
{
    constexpr RGBColor gray{0x8000, 0x8000, 0x8000};
    graphics.gsave();
    GFXPenNormal(graphics);
    graphics.setForeground(filling == "GrayUnderline" ? gray : ShownFontColor(style->font));
    GFXMoveTo(graphics, x, baseline + FixCoordsPerPoint, false);
    GFXLineTo(graphics, width - FixCoordsPerPoint, 0, true);
    graphics.drawPath(true, false);
    graphics.grestore();
}

// As many copies as fit, from one end to the other.
void drawCopies(NGraphics& graphics, sCellStyle const* style, std::u16string_view filling, FixCoord x,
                FixCoord width, FixCoord baseline)
{
    sNoteFont* const font = GetCompositeNoteFont(style->font);
    const FixCoord one = GetWidthOfString(font, filling);
    if (one <= 0)
        return;
    const int copies = width / one;
    for (int i = 0; i < copies; ++i) {
        const FixCoord place = copies > 1 ? FixCoord(std::int64_t(width - one) * i / (copies - 1)) : 0;
        GFXMoveTo(graphics, x + place, baseline, false);
        UnicodeDrawText(graphics, font, filling);
    }
}

}

FixCoord TabWidth(VXRec const& text, FormatRec const& run, FixCoord x)
{
    std::vector<double> const& spacings = text.settings().tabSpacings;
    if (spacings.empty())
        return 0;
    sNoteFont* const font = GetCompositeNoteFont(run.style->font);
    const FixCoord unit = GetWidthOfCharacter(font, 'm');
    return unit > 0 ? stopBehind(x, spacings, unit) - x : GetWidthOfCharacter(font, ' ');
}

bool HasTabLeader(sCellStyle const* style)
{
    return GetCellStyleString(style, CellStyleCommand::TabFilling) != nullptr;
}

void DrawTabLeader(NGraphics& graphics, sCellStyle const* style, FixCoord x, FixCoord width,
                   FixCoord baseline)
{
    const std::string_view filling = GetCellStyleString(style, CellStyleCommand::TabFilling);
    if (filling == "Underline" || filling == "GrayUnderline")
        drawLine(graphics, style, filling, x, width, baseline);
    else
        drawCopies(graphics, style, SYStringToUnicodeCached(filling.data()), x, width, baseline);
}
