#include "Drawing/Pictures/Picture.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Foundation/Text/UTF8.h"

#include <exception>

bool PictureRun::goOn(double seconds)
{
    try {
        return hasFailed || drawFor(seconds);
    } catch (std::exception const&) {
        return hasFailed = true;
    }
}

std::unique_ptr<MoviePlayer> Picture::play() const
{
    return nullptr;
}

void DrawPicturePlaceholder(NGraphics& graphics, FloatRect const& place, std::span<std::string const> lines)
{
    constexpr std::uint16_t gray = 0xAAAA;
    constexpr FixCoord gap = 4 * FixCoordsPerPoint;
    const NRect frame = FloatRectToNRect(place);
    graphics.gsave();
    graphics.clipToRect(frame, true);
    graphics.setOpacity(1);
    graphics.setForeground({gray, gray, gray});
    graphics.paintRect(frame);
    graphics.setForeground({});
    graphics.setLineWidth(FixCoordsPerPoint);
    graphics.frameRect(frame);
    sNoteFont* const font = GetDefaultNoteFont();
    graphics.setFont(font);
    NPoint start{frame.left + gap, frame.top};
    for (std::string const& line : lines) {
        start.y += GetNoteFontLineHeight(font) + gap;
        graphics.drawUnicodeTextAtPoint(FromUTF8(line), start);
    }
    graphics.grestore();
}

bool DrawPicture(Picture const& picture, NGraphics& graphics, FloatRect const& place, sCellStyle const* style)
{
    const std::unique_ptr<PictureRun> run = picture.draw(graphics, place, style);
    const bool isOver = run->goOn(PictureRun::WholeRun);
    if (run->isMissing())
        run->drawPlaceholder();
    return isOver;
}
