#include "Drawing/Pictures/StoredBitmap.h"

#include "Drawing/Graphics.h"
#include "Drawing/Pictures/BitmapPicture.h"
#include "Foundation/System/ThreadWork.h"
#include "Images/BitmapText.h"

#include <atomic>

namespace {

class DecodingRun final : public PictureRun
{
public:
    DecodingRun(DataLiteral const& text, bool isCompressed, CountedRef<Bitmap> decoded, Graphics& graphics,
                FloatRect const& place)
        : bitmap(std::move(decoded)), graphics(graphics), place(place)
    {
        if (!bitmap)
            return;
        isDecoded = WorkOnThread([text, isCompressed, target = PixelTarget(*bitmap), isGivenUp = isGivenUp] {
            constexpr int rows = 32;
            QGFReader reader = ReadBitmapText(*text.get(), isCompressed);
            reader.readInto(target);
            while (!*isGivenUp && reader.read(rows)) {
            }
            return !reader.isRefused();
        });
    }
    ~DecodingRun() override { *isGivenUp = true; }

    bool drawFor(double seconds) override
    {
        if (!bitmap)
            return true;
        if (seconds < WholeRun && !IsReady(isDecoded))
            return false;
        if (isDecoded.get())
            graphics.drawBitmapF(bitmap.get(), place);
        return true;
    }

private:
    std::shared_ptr<std::atomic<bool>> const isGivenUp = std::make_shared<std::atomic<bool>>(false);
    CountedRef<Bitmap> const bitmap;
    std::shared_future<bool> isDecoded;
    Graphics& graphics;
    const FloatRect place;
};

class LargeBitmap final : public Picture
{
public:
    LargeBitmap(DataLiteral text, bool isCompressed, QGFReader const& head)
        : text(std::move(text)), isCompressed(isCompressed), width(head.width()), height(head.height()),
          hasAlpha(head.hasAlpha())
    {}

    FloatPoint size() const override { return {double(width), double(height)}; }
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const*) const override
    {
        return std::make_unique<DecodingRun>(text, isCompressed,
                                             Bitmap::create(PixelBuffer::create(width, height, hasAlpha)),
                                             graphics, place);
    }

private:
    DataLiteral const text;
    const bool isCompressed;
    const int width, height;
    const bool hasAlpha;
};

}

DataLiteral CompressInThread(Bitmap const& bitmap)
{
    return WorkOnThread([compress = CompressedTextOf(bitmap, "\\n\\\n")] {
        return std::make_shared<std::string const>(compress());
    });
}

DataLiteral DataLiteralOf(std::string text)
{
    std::promise<std::shared_ptr<std::string const>> literal;
    literal.set_value(std::make_shared<std::string const>(std::move(text)));
    return literal.get_future().share();
}

CountedRef<Picture> OpenStoredBitmap(DataLiteral const& text, bool isCompressed, std::string_view beginning)
{
    constexpr double mostPixelsAtOnce = 1 << 20;
    QGFReader const head =
        ReadBitmapText(beginning.empty() ? std::string_view(*text.get()) : beginning, isCompressed);
    if (!head.isImage())
        return nullptr;
    if (double(head.width()) * head.height() > mostPixelsAtOnce)
        return CountedRef<LargeBitmap>::make(text, isCompressed, head);
    CountedRef<Bitmap> bitmap = BitmapFromText(*text.get(), isCompressed);
    return bitmap ? CountedRef<BitmapPicture>::make(std::move(bitmap)) : CountedRef<BitmapPicture>();
}
