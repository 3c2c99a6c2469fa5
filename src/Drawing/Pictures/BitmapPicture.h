// Pictures that consist of pixels.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Images/Bitmap.h"

class BitmapPicture final : public Picture
{
public:
    explicit BitmapPicture(CountedRef<Bitmap> bitmap) : bitmap(std::move(bitmap)) {}

    CountedRef<Bitmap> const& getBitmap() const { return bitmap; }

    // A point for each pixel.
    FloatPoint size() const override;
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;

private:
    const CountedRef<Bitmap> bitmap;
};

// Of a drawing that was done at once.
class FinishedRun final : public PictureRun
{
public:
    bool drawFor(double) override { return true; }
};
