// The picture that a graphic keeps of itself, to be drawn in its place where drawing takes long. A file may
// bring one.
#pragma once

#include "Images/Bitmap.h"

#include <functional>

class ExprObject;
class Graphics;
struct TextStream;

class BoxImageCache
{
public:
    // GraphicsData["CompressedBitmap", …]; null for anything else.
    static std::unique_ptr<BoxImageCache> fromFile(ExprObject const* data);
    // What is drawn into an area of that size with its corner at the origin. Null when there is no memory.
    static std::unique_ptr<BoxImageCache> make(Point size, double pixelsPerPoint,
                                               std::function<void(Graphics&)> const& draw);

    // Whether it is as sharp as the graphic itself would be.
    bool suits(Point size, double pixelsPerPoint) const;
    void draw(Graphics& graphics, Rect const& rect) const;
    // As an option rule, behind others.
    void write(TextStream* stream, bool isCompressed) const;

private:
    explicit BoxImageCache(CountedRef<Bitmap> picture) : picture(std::move(picture)) {}

    CountedRef<Bitmap> picture;
};
