#include "Drawing/Pictures/Picture.h"

#include "Drawing/Pictures/MoviePlayer.h"

std::unique_ptr<MoviePlayer> Picture::play() const
{
    return nullptr;
}

bool DrawPicture(Picture const& picture, NGraphics& graphics, FloatRect const& place, sCellStyle const* style)
{
    return picture.draw(graphics, place, style)->goOn(PictureRun::WholeRun);
}
