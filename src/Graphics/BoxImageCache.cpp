#include "Graphics/BoxImageCache.h"

#include "Drawing/Graphics.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Streams/TextStream.h"
#include "Images/BitmapDrawing.h"
#include "Images/BitmapText.h"

#include <string_view>

namespace {

// A picture has whole pixels.
Rect pixelArea(Point size, double pixelsPerPoint)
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
    CountedRef<Bitmap> picture = BitmapFromText(data->text(2), isCompressed);
    return picture ? std::unique_ptr<BoxImageCache>(new BoxImageCache(std::move(picture))) : nullptr;
}

std::unique_ptr<BoxImageCache> BoxImageCache::make(Point size, double pixelsPerPoint,
                                                   std::function<void(Graphics&)> const& draw)
{
    BitmapDrawing frames;
    const Rect area = pixelArea(size, pixelsPerPoint);
    if (area.isEmpty() || !BeginDrawingToBitmap(frames, area, true))
        return nullptr;
    frames.targetBitmap->pixels->clear({}, 0); // what it stands on, such as a panel, shows through
    Transform2D enlarge;
    enlarge.scale(FixCoordToPoints(area.right) / FixCoordToPoints(size.x),
                  FixCoordToPoints(area.bottom) / FixCoordToPoints(size.y));
    frames.targetGraphics->concatTransform(enlarge);
    draw(*frames.targetGraphics);
    EndDrawingToBitmap(frames);
    return std::unique_ptr<BoxImageCache>(new BoxImageCache(std::move(frames.targetBitmap)));
}

bool BoxImageCache::suits(Point size, double pixelsPerPoint) const
{
    return BitmapSizeRect(picture.get()) == pixelArea(size, pixelsPerPoint);
}

void BoxImageCache::draw(Graphics& graphics, Rect const& rect) const
{
    graphics.drawBitmap(picture.get(), rect);
}

void BoxImageCache::write(TextStream* stream, bool isCompressed) const
{
    WriteStringToTextStream(stream, ",\nImageCache->GraphicsData[\"");
    WriteStringToTextStream(stream, isCompressed ? "CompressedBitmap" : "Bitmap");
    WriteStringToTextStream(stream, "\", ");
    WriteBitmapStringForm(picture.get(), stream, isCompressed);
    WriteStringToTextStream(stream, "]");
}
