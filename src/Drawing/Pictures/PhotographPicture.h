// A photograph that notebooks keep as the file that it was.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Images/Bitmap.h"

#include <functional>
#include <string>

class PhotographPicture final : public Picture
{
public:
    // A thread asks for the file whenever the picture is drawn: nobody waits for it, and only what shows of
    // it takes memory. Who has the pixels already gives them along for the first time.
    PhotographPicture(FloatPoint const& size, std::function<std::string()> file,
                      CountedRef<Bitmap> pixels = {})
        : pageSize(size), file(std::move(file)), pixels(std::move(pixels))
    {}

    FloatPoint size() const override { return pageSize; }
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;

private:
    const FloatPoint pageSize;
    const std::function<std::string()> file;
    mutable CountedRef<Bitmap> pixels;
};

// As it stands in a string of the text; null for what is none.
CountedRef<Picture> OpenStoredPhotograph(std::shared_ptr<std::string const> text, std::string_view string);
