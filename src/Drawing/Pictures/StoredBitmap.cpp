#include "Drawing/Pictures/StoredBitmap.h"

#include "Drawing/NGraphics.h"
#include "Drawing/Pictures/BitmapPicture.h"
#include "Images/BitmapText.h"

#include <chrono>

namespace {

class DecodingRun final : public PictureRun
{
public:
    DecodingRun(std::string_view text, bool isCompressed, NGraphics& graphics, FloatRect const& place)
        : reader(text, isCompressed), graphics(graphics), place(place)
    {}

    bool drawFor(double seconds) override
    {
        using Clock = std::chrono::steady_clock;
        constexpr int rows = 32;
        const Clock::time_point start = Clock::now();
        while (reader.image()->read(rows))
            if (std::chrono::duration<double>(Clock::now() - start).count() > seconds)
                return false;
        if (const FERef<NBitmap> bitmap = reader.image()->takeBitmap())
            graphics.drawBitmapF(bitmap.get(), place);
        return true;
    }

private:
    BitmapTextReader reader;
    NGraphics& graphics;
    const FloatRect place;
};

class LargeBitmap final : public Picture
{
public:
    LargeBitmap(ExprRef text, bool isCompressed, FloatPoint size)
        : text(std::move(text)), isCompressed(isCompressed), pixels(size)
    {}

    FloatPoint size() const override { return pixels; }
    std::unique_ptr<PictureRun> draw(NGraphics& graphics, FloatRect const& place,
                                     sCellStyle const*) const override
    {
        return std::make_unique<DecodingRun>(text->text(), isCompressed, graphics, place);
    }

private:
    const ExprRef text;
    const bool isCompressed;
    const FloatPoint pixels;
};

}

FERef<Picture> OpenStoredBitmap(ExprRef text, bool isCompressed)
{
    constexpr std::size_t longestHead = 1 << 20;
    constexpr double mostPixelsAtOnce = 1 << 20;
    const std::string_view stored = text->text();
    FloatPoint size;
    {
        BitmapTextReader head(stored.substr(0, longestHead), isCompressed);
        if (!head.image() || !head.image()->isImage())
            return nullptr;
        size = {double(head.image()->width()), double(head.image()->height())};
    }
    if (size.x * size.y > mostPixelsAtOnce)
        return FERef<LargeBitmap>::make(std::move(text), isCompressed, size);
    FERef<NBitmap> bitmap = BitmapFromText(stored, isCompressed);
    return bitmap ? FERef<BitmapPicture>::make(std::move(bitmap)) : FERef<BitmapPicture>();
}
