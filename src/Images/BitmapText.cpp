#include "Images/BitmapText.h"

#include "Foundation/Streams/ByteStream.h"

#include <cstring>

namespace {

ByteStreamKind kindOf(bool compressed)
{
    return compressed ? ByteStreamKind::Compressed : ByteStreamKind::SixBitText;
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
    std::unique_ptr<ByteStream> bytes = OpenByteStream(stream, kindOf(compressed), lineWidth);
    if (!bytes)
        return;
    WriteGraphicsFormatBitmap(
        [&](std::span<const std::uint8_t> block) { bytes->write(block.data(), 1, int(block.size())); },
        bitmap);
    CloseByteStream(std::move(bytes));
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

FERef<NBitmap> BitmapFromText(std::string_view text, bool compressed)
{
    BitmapTextReader reader(text, compressed);
    if (!reader.image())
        return nullptr;
    reader.image()->read(MacBitmap::LongestSide);
    return reader.image()->takeBitmap();
}

BitmapTextReader::BitmapTextReader(std::string_view text, bool compressed)
    : data(text), stream(OpenNoteStreamOnData(&data, "r")),
      bytes(OpenByteStream(stream.get(), kindOf(compressed), GetNoteStreamLineWidth(stream.get())))
{
    if (bytes)
        reader.emplace([this](std::span<std::uint8_t> room) {
            return std::size_t(std::max(0, bytes->read(room.data(), 1, int(room.size()))));
        });
}

BitmapTextReader::~BitmapTextReader() = default;
