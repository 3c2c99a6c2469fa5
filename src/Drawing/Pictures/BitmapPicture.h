// Pictures that consist of pixels.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Images/NBitmap.h"

class BitmapPicture final : public Picture
{
public:
    explicit BitmapPicture(FERef<NBitmap> bitmap) : bitmap(std::move(bitmap)) {}

    FERef<NBitmap> const& getBitmap() const { return bitmap; }

    // A point for each pixel.
    FloatPoint size() const override;
    std::unique_ptr<PictureRun> draw(NGraphics& graphics, FloatRect const& place,
                                     sCellStyle const* style) const override;

private:
    const FERef<NBitmap> bitmap;
};

// Of a drawing that was done at once.
class FinishedRun final : public PictureRun
{
public:
    bool drawFor(double) override { return true; }
};
