#include "Drawing/Pictures/BitmapPicture.h"

#include "Drawing/NGraphics.h"

FloatPoint BitmapPicture::size() const
{
    const NRect bounds = BitmapSizeRect(bitmap.get());
    return {FixCoordToPoints(bounds.right), FixCoordToPoints(bounds.bottom)};
}

std::unique_ptr<PictureRun> BitmapPicture::draw(NGraphics& graphics, FloatRect const& place,
                                                sCellStyle const*) const
{
    graphics.drawBitmapF(bitmap.get(), place);
    return std::make_unique<FinishedRun>();
}
