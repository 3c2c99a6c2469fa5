#include "Drawing/Pictures/PhotographPicture.h"

#include "Drawing/Graphics.h"
#include "Drawing/Pictures/BitmapPicture.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/Text/QuotedBytes.h"
#include "Images/ImageFiles.h"
#include "Images/Photographs.h"

namespace {

class Run final : public PictureRun
{
public:
    Run(std::function<std::string()> const& file, Graphics& graphics, FloatRect const& place)
        : pixels(WorkOnThread([file] { return DecodeImage(file()); })), graphics(graphics), place(place)
    {}

    bool drawFor(double seconds) override
    {
        if (isFinished)
            return true;
        if (seconds < WholeRun && !IsReady(pixels))
            return false;
        if (const CountedRef<Bitmap> bitmap = pixels.get()())
            graphics.drawBitmapF(bitmap.get(), place);
        else
            isEmpty = true;
        pixels = {};
        return isFinished = true;
    }
    void drawPlaceholder() const override { DrawPicturePlaceholder(graphics, place, {}); }

private:
    bool hasNothing() const override { return isEmpty; }

    std::shared_future<std::function<CountedRef<Bitmap>()>> pixels;
    Graphics& graphics;
    const FloatRect place;
    bool isFinished = false, isEmpty = false;
};

}

std::unique_ptr<PictureRun> PhotographPicture::draw(Graphics& graphics, FloatRect const& place,
                                                    CellStyle const*) const
{
    if (!pixels)
        return std::make_unique<Run>(file, graphics, place);
    graphics.drawBitmapF(std::exchange(pixels, {}).get(), place);
    return std::make_unique<FinishedRun>();
}

CountedRef<Picture> OpenStoredPhotograph(std::shared_ptr<std::string const> text, std::string_view string)
{
    const std::optional<FloatPoint> size = SizeOfQuotedPhotograph(string);
    if (!size)
        return nullptr;
    return CountedRef<PhotographPicture>::make(*size, [text = std::move(text), string] {
        const std::optional<std::string> page = UnquoteBytes(string);
        return page ? PhotographInPage(*page) : std::string();
    });
}
