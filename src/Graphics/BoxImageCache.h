// The picture that a graphic keeps of itself, to be drawn in its place where drawing takes long. A file may
// bring one.
#pragma once

#include "Images/NBitmap.h"

#include <functional>

class ExprObject;
class NGraphics;
struct sNoteStream;

class BoxImageCache
{
public:
    // GraphicsData["CompressedBitmap", …]; null for anything else.
    static std::unique_ptr<BoxImageCache> fromFile(ExprObject const* data);
    // What is drawn into an area of that size with its corner at the origin. Null when there is no memory.
    static std::unique_ptr<BoxImageCache> make(NPoint size, double pixelsPerPoint,
                                               std::function<void(NGraphics&)> const& draw);

    // Whether it is as sharp as the graphic itself would be.
    bool suits(NPoint size, double pixelsPerPoint) const;
    void draw(NGraphics& graphics, NRect const& rect) const;
    // As an option rule, behind others.
    void write(sNoteStream* stream, bool isCompressed) const;

private:
    explicit BoxImageCache(FERef<NBitmap> picture) : picture(std::move(picture)) {}

    FERef<NBitmap> picture;
};
