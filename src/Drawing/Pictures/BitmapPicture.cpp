#include "Drawing/Pictures/BitmapPicture.h"

#include "Drawing/Graphics.h"

FloatPoint BitmapPicture::size() const
{
    const Rect bounds = BitmapSizeRect(bitmap.get());
    return {FixCoordToPoints(bounds.right), FixCoordToPoints(bounds.bottom)};
}

std::unique_ptr<PictureRun> BitmapPicture::draw(Graphics& graphics, FloatRect const& place,
                                                CellStyle const*) const
{
    graphics.drawBitmapF(bitmap.get(), place);
    return std::make_unique<FinishedRun>();
}
