#include "Images/BitmapText.h"

#include "Expressions/Text/CompressedData.h"
#include "Foundation/Streams/SixBitText.h"

#include <cstring>
#include <QImage>

namespace {

std::string sixBitTextOf(NBitmap const& bitmap, int lineLength)
{
    std::string text;
    SixBitLines lines(lineLength);
    WriteGraphicsFormatBitmap(
        [&](std::span<const std::uint8_t> block) {
            lines.add({reinterpret_cast<const char*>(block.data()), block.size()}, text);
        },
        &bitmap);
    lines.finish(text);
    return text;
}

std::string compressedTextOf(NBitmap const& bitmap, int lineLength)
{
    constexpr int usual = 60;
    return WriteCompressedText([&](BytesToCompress const& sink) { WriteGraphicsFormatBitmap(sink, &bitmap); },
                               "\n", lineLength > 0 ? lineLength : usual);
}

// The stream's settings while it takes the text of an image, which breaks its own lines.
class ImageTextScope
{
public:
    ImageTextScope(sNoteStream* stream, bool quoted)
        : stream_(stream), lineWidth_(GetNoteStreamLineWidth(stream)),
          indentLevel_(GetNoteStreamIndentLevel(stream)), indents_(GetNoteStreamIndentAfterNewline(stream))
    {
        SetNoteStreamLineWidth(stream, -1);
        if (quoted)
            SetNoteStreamPosition(stream, 0);
        SetNoteStreamIndentAfterNewline(stream, false);
    }
    ~ImageTextScope()
    {
        SetNoteStreamIndentAfterNewline(stream_, indents_);
        SetNoteStreamLineWidth(stream_, lineWidth_);
        SetNoteStreamPosition(stream_, indentLevel_);
    }
    ImageTextScope(ImageTextScope const&) = delete;
    ImageTextScope& operator=(ImageTextScope const&) = delete;

    int lineWidth() const { return lineWidth_; }

private:
    sNoteStream* const stream_;
    const int lineWidth_;
    const int indentLevel_;
    const bool indents_;
};

}

void WriteBitmapToNoteStream(sNoteStream* stream, const NBitmap* bitmap, int lineWidth, bool compressed)
{
    if (bitmap && bitmap->pixels)
        WriteStringToNoteStream(stream, compressed ? compressedTextOf(*bitmap, lineWidth)
                                                   : sixBitTextOf(*bitmap, lineWidth));
}

void WriteBitmapStringForm(const NBitmap* bitmap, sNoteStream* stream, bool quoted, bool compressed)
{
    if (quoted)
        WriteBytesToNoteStreamRaw(stream, "\"\\<\\", 4);
    {
        const ImageTextScope scope(stream, quoted);
        if (quoted)
            WriteBytesToNoteStreamRaw(stream, "\n", 1);
        WriteBitmapToNoteStream(stream, bitmap, scope.lineWidth(), compressed);
        if (quoted)
            WriteBytesToNoteStreamRaw(stream, "\\\n", 2);
    }
    if (quoted)
        WriteBytesToNoteStreamRaw(stream, "\\>\"", 3);
}

std::unique_ptr<NData> BitmapToText(const NBitmap* bitmap, int lineWidth, bool compressed)
{
    sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
    SetNoteStreamLineWidth(stream, lineWidth);
    WriteBitmapStringForm(bitmap, stream, false, compressed);
    return CloseNoteStream(stream);
}

std::function<std::string()> CompressedTextOf(NBitmap const& bitmap, std::string lineEnd)
{
    return [image = bitmap.pixels->image(), info = GetBitmapFormatInfo(&bitmap),
            lineEnd = std::move(lineEnd)] {
        const PixelRows rows{const_cast<std::uint8_t*>(image.constBits()), std::size_t(image.bytesPerLine()),
                             image.width(), image.height(), info.depth};
        return WriteCompressedText(
            [&](BytesToCompress const& sink) { WriteGraphicsFormatRows(sink, info, rows); }, lineEnd);
    };
}

GraphicsFormatReader ReadBitmapText(std::string_view text, bool compressed)
{
    return GraphicsFormatReader(compressed ? ReadCompressedText(text) : ReadSixBitText(text));
}

FERef<NBitmap> BitmapFromText(std::string_view text, bool compressed)
{
    GraphicsFormatReader reader = ReadBitmapText(text, compressed);
    reader.read(MacBitmap::LongestSide);
    return reader.takeBitmap();
}
