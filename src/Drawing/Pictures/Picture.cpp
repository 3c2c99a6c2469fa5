#include "Drawing/Pictures/Picture.h"

#include "Drawing/Pictures/MoviePlayer.h"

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

bool DrawPicture(Picture const& picture, NGraphics& graphics, FloatRect const& place, sCellStyle const* style)
{
    const std::unique_ptr<PictureRun> run = picture.draw(graphics, place, style);
    const bool isOver = run->goOn(PictureRun::WholeRun);
    if (run->isMissing())
        run->drawPlaceholder();
    return isOver;
}
