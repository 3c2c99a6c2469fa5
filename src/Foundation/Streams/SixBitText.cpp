#include "Foundation/Streams/SixBitText.h"

#include "Foundation/ByteArray.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

namespace {

constexpr int BytesInLine = 48;

// The alphabet runs from "0" to "o", with "/" in place of the backslash.
char characterOf(int value)
{
    const char c = char('0' + value);
    return c == '\\' ? '/' : c;
}

// -1 for a character outside the alphabet.
int valueOf(int c)
{
    if (c == '/')
        return '\\' - '0';
    return c >= '0' && c <= 'o' && c != '\\' ? c - '0' : -1;
}

// Gives the characters of up to three bytes: one more than there are bytes.
std::array<char, 4> encodeGroup(const char* bytes, int n)
{
    const auto byteAt = [=](int i) { return i < n ? std::uint32_t((unsigned char)bytes[i]) : 0; };
    const std::uint32_t bits = byteAt(0) << 16 | byteAt(1) << 8 | byteAt(2);
    return {characterOf(bits >> 18), characterOf(bits >> 12 & 63), characterOf(bits >> 6 & 63),
            characterOf(bits & 63)};
}

// Collects the significant characters of a text into groups of four.
class GroupReader
{
public:
    // Reads a group from `next`, which gives characters and -1 at the end, and returns how many bytes it
    // holds.
    template <class Next>
    int read(Next next)
    {
        std::uint32_t bits = 0;
        int count = 0;
        while (count < 4) {
            const int c = next();
            if (c < 0)
                break;
            if (c == '\\') {
                // The opening of a box string: "\<", another backslash, and a line end.
                for (int skipped = 0; skipped < 3; ++skipped)
                    if (next() < 0)
                        break;
                continue;
            }
            const int value = valueOf(c);
            if (value < 0)
                continue;
            bits = bits << 6 | std::uint32_t(value);
            ++count;
        }
        bits <<= 6 * (4 - count);
        bytes = {char(bits >> 16), char(bits >> 8), char(bits)};
        return std::max(count - 1, 0);
    }

    std::array<char, 3> bytes{};
};

}

std::unique_ptr<ByteArray> EncodeAsSixBitText(const ByteArray* data)
{
    if (!data)
        return nullptr;
    const int size = data->getSize();
    std::string text;
    text.reserve(std::size_t(size) / 3 * 4 + std::size_t(size) / BytesInLine + 4);
    for (int i = 0; i < size; i += 3) {
        if (i > 0 && i % BytesInLine == 0)
            text += '\n';
        const int n = std::min(size - i, 3);
        text.append(encodeGroup(data->data() + i, n).data(), std::size_t(n) + 1);
    }
    return std::make_unique<ByteArray>(text);
}

std::unique_ptr<ByteArray> DecodeSixBitText(const ByteArray* text)
{
    if (!text)
        return nullptr;
    auto data = std::make_unique<ByteArray>(text->getSize() / 4 * 3 + 3);
    int position = 0;
    const auto next = [&] {
        return position < text->getSize() ? (unsigned char)text->data()[position++] : -1;
    };
    GroupReader group;
    while (const int n = group.read(next))
        data->append(group.bytes.data(), n);
    return data;
}

std::function<std::size_t(std::span<std::uint8_t> room)> ReadSixBitText(std::string_view text)
{
    return [text, group = GroupReader(), index = 0, available = 0](std::span<std::uint8_t> room) mutable {
        const auto next = [&] {
            if (text.empty())
                return -1;
            const int character = std::uint8_t(text.front());
            text.remove_prefix(1);
            return character;
        };
        for (std::size_t count = 0; count < room.size(); ++count) {
            if (index == available) {
                available = group.read(next);
                index = 0;
                if (available == 0)
                    return count;
            }
            room[count] = std::uint8_t(group.bytes[std::size_t(index++)]);
        }
        return room.size();
    };
}

void SixBitLines::addGroup(std::string_view bytes, std::string& text)
{
    text.append(encodeGroup(bytes.data(), int(bytes.size())).data(), 4);
    column += 4;
    if (lineLength > 0 && column >= lineLength) {
        text += '\n';
        column = 0;
    }
}

void SixBitLines::add(std::string_view bytes, std::string& text)
{
    if (!pending.empty()) {
        const std::size_t missing = std::min(3 - pending.size(), bytes.size());
        pending.append(bytes.substr(0, missing));
        bytes.remove_prefix(missing);
        if (pending.size() < 3)
            return;
        addGroup(std::exchange(pending, {}), text);
    }
    for (; bytes.size() >= 3; bytes.remove_prefix(3))
        addGroup(bytes.substr(0, 3), text);
    pending = bytes;
}

void SixBitLines::finish(std::string& text)
{
    if (!pending.empty())
        addGroup(std::exchange(pending, {}), text);
}
