#include "Graphics/BoxImageCache.h"

#include "Drawing/NGraphics.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Streams/NoteStream.h"
#include "Images/BitmapText.h"
#include "Images/OffscreenWorld.h"

#include <string_view>

namespace {

// A picture has whole pixels.
NRect pixelArea(NPoint size, double pixelsPerPoint)
{
    return {0, 0, CeilToPoint(PointsToFixCoord(FixCoordToPoints(size.x) * pixelsPerPoint)),
            CeilToPoint(PointsToFixCoord(FixCoordToPoints(size.y) * pixelsPerPoint))};
}

}

std::unique_ptr<BoxImageCache> BoxImageCache::fromFile(ExprObject const* data)
{
    if (!data->isCallOf("GraphicsData", 2) || !data->part(1)->isString() || !data->part(2)->isString())
        return nullptr;
    const std::string_view form = data->text(1);
    const bool isCompressed = form == "CompressedBitmap";
    if (!isCompressed && form != "Bitmap")
        return nullptr;
    FERef<NBitmap> picture = BitmapFromText(data->text(2), isCompressed);
    return picture ? std::unique_ptr<BoxImageCache>(new BoxImageCache(std::move(picture))) : nullptr;
}

std::unique_ptr<BoxImageCache> BoxImageCache::make(NPoint size, double pixelsPerPoint,
                                                   std::function<void(NGraphics&)> const& draw)
{
    OffscreenWorld world;
    const NRect area = pixelArea(size, pixelsPerPoint);
    if (area.isEmpty() || !BeginDrawingToBitmap(world, area, true))
        return nullptr;
    world.targetBitmap->pixels->clear({}, 0); // what it stands on, such as a panel, shows through
    Transform2D enlarge;
    enlarge.scale(FixCoordToPoints(area.right) / FixCoordToPoints(size.x),
                  FixCoordToPoints(area.bottom) / FixCoordToPoints(size.y));
    world.targetGraphics->concatTransform(enlarge);
    draw(*world.targetGraphics);
    EndDrawingToBitmap(world);
    return std::unique_ptr<BoxImageCache>(new BoxImageCache(std::move(world.targetBitmap)));
}

bool BoxImageCache::suits(NPoint size, double pixelsPerPoint) const
{
    return BitmapSizeRect(picture.get()) == pixelArea(size, pixelsPerPoint);
}

void BoxImageCache::draw(NGraphics& graphics, NRect const& rect) const
{
    graphics.drawBitmap(picture.get(), rect);
}

void BoxImageCache::write(sNoteStream* stream, bool isCompressed) const
{
    WriteStringToNoteStream(stream, ",\nImageCache->GraphicsData[\"");
    WriteStringToNoteStream(stream, isCompressed ? "CompressedBitmap" : "Bitmap");
    WriteStringToNoteStream(stream, "\", ");
    WriteBitmapStringForm(picture.get(), stream, true, isCompressed);
    WriteStringToNoteStream(stream, "]");
}
