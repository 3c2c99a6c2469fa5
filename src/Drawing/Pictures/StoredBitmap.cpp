#include "Drawing/Pictures/StoredBitmap.h"

#include "Drawing/NGraphics.h"
#include "Drawing/Pictures/BitmapPicture.h"
#include "Foundation/System/ThreadWork.h"
#include "Images/BitmapText.h"

#include <atomic>

namespace {

class DecodingRun final : public PictureRun
{
public:
    DecodingRun(BitmapLiteral const& text, bool isCompressed, FERef<NBitmap> decoded, NGraphics& graphics,
                FloatRect const& place)
        : bitmap(std::move(decoded)), graphics(graphics), place(place)
    {
        if (!bitmap)
            return;
        isDecoded = WorkOnThread([text, isCompressed, target = PixelTarget(*bitmap), isGivenUp = isGivenUp] {
            constexpr int rows = 32;
            GraphicsFormatReader reader = ReadBitmapText(*text.get(), isCompressed);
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
    FERef<NBitmap> const bitmap;
    std::shared_future<bool> isDecoded;
    NGraphics& graphics;
    const FloatRect place;
};

class LargeBitmap final : public Picture
{
public:
    LargeBitmap(BitmapLiteral text, bool isCompressed, GraphicsFormatReader const& head)
        : text(std::move(text)), isCompressed(isCompressed), width(head.width()), height(head.height()),
          hasAlpha(head.hasAlpha())
    {}

    FloatPoint size() const override { return {double(width), double(height)}; }
    std::unique_ptr<PictureRun> draw(NGraphics& graphics, FloatRect const& place,
                                     sCellStyle const*) const override
    {
        return std::make_unique<DecodingRun>(
            text, isCompressed, NBitmap::create(MacBitmap::create(width, height, true, hasAlpha)), graphics,
            place);
    }

private:
    BitmapLiteral const text;
    const bool isCompressed;
    const int width, height;
    const bool hasAlpha;
};

}

BitmapLiteral CompressInThread(NBitmap const& bitmap)
{
    return WorkOnThread([compress = CompressedTextOf(bitmap, "\\n\\\n")] {
        return std::make_shared<std::string const>(compress());
    });
}

BitmapLiteral BitmapLiteralOf(std::string text)
{
    std::promise<std::shared_ptr<std::string const>> literal;
    literal.set_value(std::make_shared<std::string const>(std::move(text)));
    return literal.get_future().share();
}

FERef<Picture> OpenStoredBitmap(BitmapLiteral const& text, bool isCompressed, std::string_view beginning)
{
    constexpr double mostPixelsAtOnce = 1 << 20;
    GraphicsFormatReader const head =
        ReadBitmapText(beginning.empty() ? std::string_view(*text.get()) : beginning, isCompressed);
    if (!head.isImage())
        return nullptr;
    if (double(head.width()) * head.height() > mostPixelsAtOnce)
        return FERef<LargeBitmap>::make(text, isCompressed, head);
    FERef<NBitmap> bitmap = BitmapFromText(*text.get(), isCompressed);
    return bitmap ? FERef<BitmapPicture>::make(std::move(bitmap)) : FERef<BitmapPicture>();
}
