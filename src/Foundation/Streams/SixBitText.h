// Bytes as printable text without backslashes and quotes, for pictures inside box strings: three bytes become
// four characters from "0" to "o", six bits each.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string_view>

class NData;
struct sNoteStream;

// A whole buffer at once; null for null. Lines of 64 characters; the last group is cut short.
std::unique_ptr<NData> EncodeNDataAsSixBitText(const NData* data);
// Line ends do not matter, and neither does the opening of a box string.
std::unique_ptr<NData> DecodeSixBitTextToNData(const NData* text);

// The bytes of such a text as they are asked for, fewer than there is room for only at the end. For any
// thread; the text must outlive it.
std::function<std::size_t(std::span<std::uint8_t> room)> ReadSixBitText(std::string_view text);

// The same through a stream, which stays the caller's: a writable one is written, any other is read. The last
// group is filled up with zero bytes, so whoever reads must know how many bytes there are.
class SixBitCoder;

struct SixBitCoderCloser
{
    void operator()(SixBitCoder* coder) const;
};
using SixBitCoderHandle = std::unique_ptr<SixBitCoder, SixBitCoderCloser>;

// Lines end after the first group that reaches the line length; 0 for no line ends.
SixBitCoderHandle Create6BitCoder(sNoteStream* stream, int lineLength);
void Write6BitByte(int byte, SixBitCoder* coder);
int Write6BitBlock(const void* bytes, int size, int count, SixBitCoder* coder);
// -1 at the end of the text.
int Read6BitByte(SixBitCoder* coder);
// How many bytes there were.
int Read6BitBlock(void* bytes, int size, int count, SixBitCoder* coder);
