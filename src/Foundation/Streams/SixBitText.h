// Bytes as printable text without backslashes and quotes, for pictures inside box strings: three bytes become
// four characters from "0" to "o", six bits each.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

class ByteArray;

// A whole buffer at once; null for null. Lines of 64 characters; the last group is cut short.
std::unique_ptr<ByteArray> EncodeAsSixBitText(const ByteArray* data);
// Line ends do not matter, and neither does the opening of a box string.
std::unique_ptr<ByteArray> DecodeSixBitText(const ByteArray* text);

// The bytes of such a text as they are asked for, fewer than there is room for only at the end. For any
// thread; the text must outlive it.
std::function<std::size_t(std::span<std::uint8_t> room)> ReadSixBitText(std::string_view text);

// Appends to a text, in lines that end with the first group that reaches the line length; without line ends
// when it is 0. The last group is filled up with zero bytes, so whoever reads must know how many there are.
class SixBitLines
{
public:
    explicit SixBitLines(int lineLength) : lineLength(lineLength) {}

    void add(std::string_view bytes, std::string& text);
    void finish(std::string& text);

private:
    void addGroup(std::string_view bytes, std::string& text);

    int const lineLength;
    int column = 0;
    std::string pending; // fewer than three bytes
};
