#include "Drawing/Pictures/PICTFile.h"

#include "Images/PixelRows.h"

#include <algorithm>

namespace {

enum Comment
{
    PostScriptBegins = 190,
    PostScriptEnds = 191,
    PostScriptText = 192,
    CellText = 500
};

// Numbers begin with their highest byte, operations stand at even places.
class PICTWriter
{
public:
    void put(std::int64_t value, int size = 2)
    {
        while (--size >= 0)
            bytes += char(value >> (8 * size));
    }
    void putRect(int left, int top, int right, int bottom)
    {
        for (const int side : {top, left, bottom, right})
            put(side);
    }
    void startOperation(int operation)
    {
        bytes.resize((bytes.size() + 1) / 2 * 2);
        put(operation);
    }

    void comment(Comment kind)
    {
        constexpr int shortComment = 0xA0;
        startOperation(shortComment);
        put(kind);
    }
    // Long ones come in pieces.
    void comment(Comment kind, std::string_view text)
    {
        constexpr int longComment = 0xA1;
        constexpr std::size_t longest = 32'000;
        for (; !text.empty(); text.remove_prefix(std::min(longest, text.size()))) {
            const std::string_view piece = text.substr(0, longest);
            startOperation(longComment);
            put(kind);
            put(std::int64_t(piece.size()));
            bytes += piece;
        }
    }

    void startPicture(int width, int height)
    {
        constexpr int version = 0x11, secondVersion = 0x2FF, head = 0xC00, clip = 1;
        constexpr std::int64_t dotsPerInch = 72 << 16;
        put(0);
        putRect(0, 0, width, height);
        put(version);
        put(secondVersion);
        put(head);
        put(-2);
        put(0);
        put(dotsPerInch, 4);
        put(dotsPerInch, 4);
        putRect(0, 0, width, height);
        put(0, 4);
        startOperation(clip);
        put(10);
        putRect(0, 0, width, height);
    }

    // The pixels of these columns, at their place.
    void pixels(PixelBuffer const& bitmap, int left, int right, int pixelsPerPoint)
    {
        constexpr int directPixels = 0x9A, isPixelMap = 0x8000, packedColors = 4, direct = 16, colors = 3;
        constexpr std::int64_t dotsPerInch = 72 << 16;
        const int width = right - left, height = bitmap.height();
        startOperation(directPixels);
        put(0xFF, 4);
        put(4 * width | isPixelMap);
        putRect(0, 0, width, height);
        put(0);
        put(packedColors);
        put(0, 4);
        put(dotsPerInch, 4);
        put(dotsPerInch, 4);
        put(direct);
        put(32);
        put(colors);
        put(8);
        put(0, 4);
        put(0, 4);
        put(0, 4);
        putRect(0, 0, width, height);
        putRect(left / pixelsPerPoint, 0, right / pixelsPerPoint, height / pixelsPerPoint);
        put(0);
        for (int y = 0; y < height; ++y)
            row(bitmap.row(y) + 4 * std::size_t(left), std::size_t(width));
    }

    std::string finish()
    {
        constexpr int end = 0xFF;
        startOperation(end);
        return std::move(bytes);
    }

private:
    // All reds, then all greens, then all blues, packed; the narrowest rows as they are.
    void row(std::uint8_t const* pixels, std::size_t width)
    {
        constexpr std::size_t narrowest = 2, longestShortRow = 250;
        std::string colors;
        for (const int shift : {16, 8, 0})
            for (std::size_t x = 0; x < width; ++x)
                colors += char(PixelLayout<32>::get(pixels, x) >> shift);
        if (width < narrowest) {
            bytes += '\0' + colors;
            return;
        }
        const std::string packed = pack(colors);
        put(std::int64_t(packed.size()), 4 * width > longestShortRow ? 2 : 1);
        bytes += packed;
    }

    static std::string pack(std::string_view row)
    {
        constexpr std::size_t longest = 128, shortestRun = 3;
        std::string packed;
        const auto runAt = [&](std::size_t at) {
            std::size_t end = at;
            while (end < row.size() && end - at < longest && row[end] == row[at])
                ++end;
            return end - at;
        };
        for (std::size_t at = 0; at < row.size();) {
            if (const std::size_t run = runAt(at); run >= shortestRun) {
                packed += char(1 - int(run));
                packed += row[at];
                at += run;
                continue;
            }
            std::size_t end = at + 1;
            while (end < row.size() && end - at < longest && runAt(end) < shortestRun)
                ++end;
            packed += char(end - at - 1);
            packed += row.substr(at, end - at);
            at = end;
        }
        return packed;
    }

    std::string bytes;
};

}

std::string WritePICT(Bitmap const& bitmap, int pixelsPerPoint, PICTExtras const& extras)
{
    constexpr int longestSide = 16'374, widestPart = 4000;
    PixelBuffer const& pixels = *bitmap.pixels;
    if (pixels.width() > longestSide || pixels.height() > longestSide || !pixels.is32Bit())
        return {};
    PICTWriter writer;
    writer.startPicture(pixels.width() / pixelsPerPoint, pixels.height() / pixelsPerPoint);
    writer.comment(CellText, extras.cell);
    if (!extras.postScript.empty()) {
        // In such a picture lengths grow downward.
        const std::string height = std::to_string(pixels.height() / pixelsPerPoint);
        writer.comment(PostScriptBegins);
        writer.comment(PostScriptText, "save /showpage {} def 0 " + height + " translate 1 -1 scale\n" +
                                           std::string(extras.postScript) + "\nrestore\n");
    }
    for (int left = 0; left < pixels.width(); left += widestPart)
        writer.pixels(pixels, left, std::min(left + widestPart, pixels.width()), pixelsPerPoint);
    if (!extras.postScript.empty())
        writer.comment(PostScriptEnds);
    return writer.finish();
}
