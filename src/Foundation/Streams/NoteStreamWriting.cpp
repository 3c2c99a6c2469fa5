#include "Foundation/NData.h"
#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStreamRecord.h"
#include "Foundation/Streams/SixBitText.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <utility>

namespace {

// Changes the modes of a stream for as long as it lives.
class ModesGuard
{
public:
    explicit ModesGuard(sNoteStream* stream) : stream(stream), modes(stream->modes) {}
    ~ModesGuard() { stream->modes = modes; }
    ModesGuard(ModesGuard const&) = delete;
    ModesGuard& operator=(ModesGuard const&) = delete;

private:
    sNoteStream* const stream;
    const NoteStreamModes modes;
};

// Nothing turns large pieces of plain bytes into anything else, so they need no look at each of them.
bool passesUnchanged(sNoteStream const& stream, int byteLength)
{
    constexpr int smallestPiece = 200;
    const NoteStreamModes& modes = stream.modes;
    return byteLength > smallestPiece && !modes.wideInput && !stream.encoding && !stream.sourceFont &&
           !modes.translatesNewlines && (stream.indentLevel == 0 || modes.rawNewlines) &&
           stream.lineWidth < 0 && !modes.isUnit && modes.stringDepth == 0 && !modes.rawStar;
}

// What was typed in the encoding of the source font.
void writeFromSourceFont(sNoteStream* stream, std::u16string text)
{
    const StreamEncoding& encoding = GetStreamFonts().encodingOf(stream->sourceFont);
    text.resize(std::size_t(encoding.charactersOf(text.data(), int(text.size()))));
    const ModesGuard guard(stream);
    SetNoteStreamCharWidths(stream, true, true);
    stream->write(text);
}

// Writes a string literal. Its content is deeper by one string than its quotes.
template <class WriteContent>
void writeQuoted(sNoteStream* stream, bool boxString, bool wrap, WriteContent writeContent)
{
    const ModesGuard guard(stream);
    NoteStreamModes contentModes = stream->modes;
    contentModes.isUnit = true;
    contentModes.rawNewlines = boxString;
    NoteStreamModes quoteModes = contentModes;
    quoteModes.unicodeCharacters = quoteModes.wideInput = false;
    NoteStreamModes wrapModes = quoteModes;
    wrapModes.rawNewlines = true;

    const auto writeAs = [stream](NoteStreamModes const& modes, std::string_view text) {
        stream->modes = modes;
        stream->write(text);
    };
    writeAs(quoteModes, boxString ? "\"\\<" : "\"");
    if (wrap)
        writeAs(wrapModes, "\\\n");
    stream->modes = contentModes;
    SetNoteStreamIndent(stream, true, 1);
    writeContent();
    if (wrap)
        writeAs(wrapModes, "\\\n");
    writeAs(quoteModes, boxString ? "\\>\"" : "\"");
}

}

void WriteDataToNoteStream(sNoteStream* stream, const void* data, int byteLength)
{
    if (!data || byteLength <= 0)
        return;
    const std::string_view bytes(static_cast<const char*>(data), std::size_t(byteLength));
    if (passesUnchanged(*stream, byteLength)) {
        stream->flush();
        stream->sink.write(bytes);
    } else if (!stream->modes.wideInput) {
        if (stream->sourceFont)
            writeFromSourceFont(stream, std::u16string(NString(bytes.data(), byteLength, false)));
        else
            stream->write(bytes);
    } else {
        std::u16string text(bytes.size() / sizeof(Unicode), u'\0');
        std::memcpy(text.data(), data, text.size() * sizeof(Unicode));
        if (stream->sourceFont)
            writeFromSourceFont(stream, std::move(text));
        else
            stream->write(text);
    }
}

void WriteNDataToNoteStream(sNoteStream* stream, const NData* data)
{
    if (data)
        WriteDataToNoteStream(stream, data->data(), data->getSize());
}

void WriteStringToNoteStream(sNoteStream* stream, const char* text)
{
    if (text)
        WriteStringToNoteStream(stream, std::string_view(text));
}

void WriteStringToNoteStream(sNoteStream* stream, std::string_view text)
{
    WriteBytesToNoteStream(stream, text.data(), int(text.size()));
}

void WriteBytesToNoteStream(sNoteStream* stream, const char* bytes, int n)
{
    const ModesGuard guard(stream);
    SetNoteStreamCharWidths(stream, false, false);
    WriteDataToNoteStream(stream, bytes, n);
}

int WriteCharToNoteStream(int byte, sNoteStream* stream)
{
    const char c = char(byte);
    WriteDataToNoteStream(stream, &c, 1);
    return 1;
}

void PrintfToNoteStream(sNoteStream* stream, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    VPrintfToNoteStream(stream, format, arguments);
    va_end(arguments);
}

void VPrintfToNoteStream(sNoteStream* stream, const char* format, va_list arguments)
{
    std::array<char, 256> buffer;
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(buffer.data(), buffer.size(), format, arguments);
    if (length >= int(buffer.size())) {
        std::string text(std::size_t(length) + 1, '\0');
        std::vsnprintf(text.data(), text.size(), format, again);
        WriteBytesToNoteStream(stream, text.data(), length);
    } else {
        WriteBytesToNoteStream(stream, buffer.data(), length);
    }
    va_end(again);
}

void WriteUnicodeToNoteStream(sNoteStream* stream, const Unicode* characters, int n)
{
    if (characters && n > 0)
        WriteUnicodeToNoteStream(stream, {characters, std::size_t(n)});
}

void WriteUnicodeToNoteStream(sNoteStream* stream, std::u16string_view text)
{
    const ModesGuard guard(stream);
    SetNoteStreamCharWidths(stream, true, true);
    if (stream->sourceFont)
        writeFromSourceFont(stream, std::u16string(text));
    else
        stream->write(text);
}

void WriteUnicodeNDataToNoteStream(sNoteStream* stream, const NData* data)
{
    WriteUnicodeToNoteStream(stream, NString(data, true));
}

void WriteLinkStringToNoteStream(sNoteStream* stream, const char* linkText)
{
    if (linkText)
        WriteUnicodeToNoteStream(stream, NString(linkText));
}

void WriteEscapedBytesToNoteStream(sNoteStream* stream, const char* bytes, int n)
{
    if (!bytes || n <= 0)
        return;
    const ModesGuard guard(stream);
    const bool isBreakable = std::exchange(stream->modes.isBreakable, false);
    WriteBytesToNoteStream(stream, bytes, n - 1);
    // A line may end behind the unit.
    stream->modes.isBreakable = isBreakable;
    WriteBytesToNoteStream(stream, bytes + n - 1, 1);
}

void WriteQuotedDataToNoteStream(sNoteStream* stream, const void* data, int byteLength, bool boxString,
                                 bool wrap, bool linkEncoded)
{
    if (!data)
        return;
    writeQuoted(stream, boxString, wrap, [=] {
        if (linkEncoded)
            WriteUnicodeToNoteStream(stream, NString(static_cast<const char*>(data), byteLength));
        else
            WriteDataToNoteStream(stream, data, byteLength);
    });
}

void WriteQuotedStringToNoteStream(sNoteStream* stream, const char* text, bool boxString, bool wrap,
                                   bool linkEncoded)
{
    if (text)
        WriteQuotedDataToNoteStream(stream, text, int(std::strlen(text)), boxString, wrap, linkEncoded);
}

void WriteQuotedNDataToNoteStream(sNoteStream* stream, const NData* data, bool boxString, bool wrap,
                                  bool linkEncoded)
{
    if (data)
        WriteQuotedDataToNoteStream(stream, data->data() ? data->data() : "", data->getSize(), boxString,
                                    wrap, linkEncoded);
}

void WriteQuotedUnicodeToNoteStream(sNoteStream* stream, std::u16string_view text)
{
    writeQuoted(stream, false, false, [=] { WriteUnicodeToNoteStream(stream, text); });
}

void WriteQuotedUnicodeNDataToNoteStream(sNoteStream* stream, const NData* data)
{
    if (data)
        WriteQuotedUnicodeToNoteStream(stream, NString(data, true));
}

void WriteRawBoxStringToNoteStream(sNoteStream* stream, const NData* data)
{
    if (!data)
        return;
    const ModesGuard guard(stream);
    const int width = GetNoteStreamLineWidth(stream), level = GetNoteStreamIndentLevel(stream);
    SetNoteStreamLineWidth(stream, -1);
    SetNoteStreamPosition(stream, 0);
    SetNoteStreamRawNewlines(stream, true);
    WriteStringToNoteStream(stream, "\"\\<\\\n");
    WriteStringToNoteStream(stream, EncodeNDataAsSixBitText(data)->text());
    WriteStringToNoteStream(stream, "\\>\"");
    SetNoteStreamPosition(stream, level);
    SetNoteStreamLineWidth(stream, width);
}

void WriteBytesToNoteStreamRaw(sNoteStream* stream, const void* bytes, int n)
{
    stream->flush();
    if (bytes && n > 0)
        stream->sink.write({static_cast<const char*>(bytes), std::size_t(n)});
}

void WriteNDataToNoteStreamRaw(sNoteStream* stream, const NData* data)
{
    if (data)
        WriteBytesToNoteStreamRaw(stream, data->data(), data->getSize());
}

int WriteNoteStreamBlock(const void* bytes, int size, int count, sNoteStream* stream)
{
    stream->flush();
    return stream->sink.writeItems(bytes, size, count);
}

void FlushNoteStream(sNoteStream* stream)
{
    stream->flush();
}

bool CanDiveIntoNoteStream(const sNoteStream* stream)
{
    return stream->pending.empty();
}

void EnsureNoteStreamCapacity(sNoteStream* stream, int n)
{
    stream->sink.reserve(n);
}
