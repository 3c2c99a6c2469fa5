#include "Images/BitmapText.h"

#include "Expressions/Text/CompressedData.h"
#include "Foundation/Streams/SixBitText.h"

#include <cstring>
#include <QImage>

namespace {

std::string sixBitTextOf(Bitmap const& bitmap, int lineLength)
{
    std::string text;
    SixBitLines lines(lineLength);
    WriteQGF(
        [&](std::span<const std::uint8_t> block) {
            lines.add({reinterpret_cast<const char*>(block.data()), block.size()}, text);
        },
        &bitmap);
    lines.finish(text);
    return text;
}

std::string compressedTextOf(Bitmap const& bitmap, int lineLength)
{
    constexpr int usual = 60;
    return WriteCompressedText([&](BytesToCompress const& sink) { WriteQGF(sink, &bitmap); }, "\n",
                               lineLength > 0 ? lineLength : usual);
}

// The stream's settings while it takes the text of an image, which breaks its own lines.
class ImageTextScope
{
public:
    explicit ImageTextScope(TextStream* stream)
        : stream_(stream), lineWidth_(GetTextStreamLineWidth(stream)),
          indentLevel_(GetTextStreamIndentLevel(stream)), indents_(GetTextStreamIndentAfterNewline(stream))
    {
        SetTextStreamLineWidth(stream, -1);
        SetTextStreamIndentLevel(stream, 0);
        SetTextStreamIndentAfterNewline(stream, false);
    }
    ~ImageTextScope()
    {
        SetTextStreamIndentAfterNewline(stream_, indents_);
        SetTextStreamLineWidth(stream_, lineWidth_);
        SetTextStreamIndentLevel(stream_, indentLevel_);
    }
    ImageTextScope(ImageTextScope const&) = delete;
    ImageTextScope& operator=(ImageTextScope const&) = delete;

    int lineWidth() const { return lineWidth_; }

private:
    TextStream* const stream_;
    const int lineWidth_;
    const int indentLevel_;
    const bool indents_;
};

}

void WriteBitmapText(TextStream* stream, const Bitmap* bitmap, int lineWidth, bool compressed)
{
    if (bitmap && bitmap->pixels)
        WriteStringToTextStream(stream, compressed ? compressedTextOf(*bitmap, lineWidth)
                                                   : sixBitTextOf(*bitmap, lineWidth));
}

void WriteBitmapStringForm(const Bitmap* bitmap, TextStream* stream, bool compressed)
{
    WriteRawBytesToTextStream(stream, "\"\\<\\", 4);
    {
        const ImageTextScope scope(stream);
        WriteRawBytesToTextStream(stream, "\n", 1);
        WriteBitmapText(stream, bitmap, scope.lineWidth(), compressed);
        WriteRawBytesToTextStream(stream, "\\\n", 2);
    }
    WriteRawBytesToTextStream(stream, "\\>\"", 3);
}

std::unique_ptr<ByteArray> BitmapToText(const Bitmap* bitmap, int lineWidth, bool compressed)
{
    TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
    {
        const ImageTextScope scope(stream);
        WriteBitmapText(stream, bitmap, lineWidth, compressed);
    }
    return CloseTextStream(stream);
}

std::function<std::string()> CompressedTextOf(Bitmap const& bitmap, std::string lineEnd)
{
    return [image = bitmap.pixels->image(), info = PixelFormatOfBitmap(&bitmap),
            lineEnd = std::move(lineEnd)] {
        const PixelRows rows{const_cast<std::uint8_t*>(image.constBits()), std::size_t(image.bytesPerLine()),
                             image.width(), image.height(), info.depth};
        return WriteCompressedText([&](BytesToCompress const& sink) { WriteQGFRows(sink, info, rows); },
                                   lineEnd);
    };
}

QGFReader ReadBitmapText(std::string_view text, bool compressed)
{
    return QGFReader(compressed ? ReadCompressedText(text) : ReadSixBitText(text));
}

CountedRef<Bitmap> BitmapFromText(std::string_view text, bool compressed)
{
    QGFReader reader = ReadBitmapText(text, compressed);
    reader.read(PixelBuffer::LongestSide);
    return reader.takeBitmap();
}
