#include "Drawing/Pictures/Picture.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Graphics.h"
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

void DrawPicturePlaceholder(Graphics& graphics, FloatRect const& place, std::span<std::string const> lines)
{
    constexpr std::uint16_t gray = 0xAAAA;
    constexpr FixCoord gap = 4 * FixCoordsPerPoint;
    const Rect frame = FloatRectToRect(place);
    graphics.gsave();
    graphics.clipToRect(frame, true);
    graphics.setOpacity(1);
    graphics.setForeground({gray, gray, gray});
    graphics.paintRect(frame);
    graphics.setForeground({});
    graphics.setLineWidth(FixCoordsPerPoint);
    graphics.frameRect(frame);
    Font* const font = GetDefaultFont();
    graphics.setFont(font);
    Point start{frame.left + gap, frame.top};
    for (std::string const& line : lines) {
        start.y += GetFontLineHeight(font) + gap;
        graphics.drawUnicodeTextAtPoint(FromUTF8(line), start);
    }
    graphics.grestore();
}

bool DrawPicture(Picture const& picture, Graphics& graphics, FloatRect const& place, CellStyle const* style)
{
    const std::unique_ptr<PictureRun> run = picture.draw(graphics, place, style);
    const bool isOver = run->goOn(PictureRun::WholeRun);
    if (run->isMissing())
        run->drawPlaceholder();
    return isOver;
}
