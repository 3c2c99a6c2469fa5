#include "Expressions/Text/Base64.h"

#include "Foundation/Streams/NoteStream.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<std::int8_t, 256> Values = [] {
    std::array<std::int8_t, 256> values{};
    values.fill(-1);
    for (std::size_t i = 0; i < Alphabet.size(); ++i)
        values[std::uint8_t(Alphabet[i])] = std::int8_t(i);
    return values;
}();

}

int Base64Value(int character)
{
    return character >= 0 && character < 256 ? Values[std::size_t(character)] : -1;
}

void Base64Writer::write(std::string_view bytes)
{
    if (!pending.empty()) {
        const std::size_t missing = std::min(3 - pending.size(), bytes.size());
        pending.append(bytes.substr(0, missing));
        bytes.remove_prefix(missing);
        if (pending.size() < 3)
            return;
        writeGroups(pending);
    }
    const std::size_t whole = bytes.size() - bytes.size() % 3;
    writeGroups(bytes.substr(0, whole));
    pending = bytes.substr(whole);
}

// Only the last group may be shorter than three bytes.
void Base64Writer::writeGroups(std::string_view bytes)
{
    std::string text;
    for (; !bytes.empty(); bytes.remove_prefix(std::min<std::size_t>(bytes.size(), 3))) {
        if (lineLength > 0 && column + 4 > lineLength) {
            text += '\n';
            column = 0;
        }
        const auto byteAt = [=](std::size_t i) -> std::uint32_t {
            return i < bytes.size() ? std::uint8_t(bytes[i]) : 0;
        };
        const std::uint32_t bits = byteAt(0) << 16 | byteAt(1) << 8 | byteAt(2);
        const char characters[] = {Alphabet[bits >> 18], Alphabet[bits >> 12 & 63],
                                   bytes.size() > 1 ? Alphabet[bits >> 6 & 63] : '=',
                                   bytes.size() > 2 ? Alphabet[bits & 63] : '='};
        text.append(characters, 4);
        column += 4;
    }
    WriteStringToNoteStream(stream, text);
}

void Base64Writer::finish()
{
    writeGroups(pending);
    pending.clear();
}

// The next six bits; -1 at the end.
int Base64Reader::nextValue()
{
    for (;;) {
        const int c = ReadNoteStreamChar(stream);
        if (const int value = Base64Value(c); value >= 0)
            return value;
        if (c == ' ' || c == '\t' || c == '\r' || c == '\n')
            continue;
        if (c == '\\' && (PeekNoteStreamChar(stream) == '\n' || PeekNoteStreamChar(stream) == '\r'))
            continue;
        if (c >= 0 && c != '=')
            UnreadNoteStreamChar(c, stream);
        return -1;
    }
}

bool Base64Reader::readGroup()
{
    std::uint32_t bits = 0;
    int count = 0;
    for (; count < 4 && !hasEnded; ++count) {
        const int value = nextValue();
        hasEnded = value < 0;
        if (hasEnded)
            break;
        bits = bits << 6 | std::uint32_t(value);
    }
    hasDamage = count == 1;
    bits <<= 6 * (4 - count);
    for (int i = 0; i < 3; ++i)
        group[i] = std::uint8_t(bits >> (16 - 8 * i));
    taken = 0;
    available = std::max(count - 1, 0);
    return available > 0;
}

std::size_t Base64Reader::read(std::span<std::uint8_t> room)
{
    std::size_t count = 0;
    while (count < room.size() && (taken < available || readGroup()))
        room[count++] = group[taken++];
    return count;
}

void WriteBase64ToNoteStream(sNoteStream* stream, void const* bytes, int length, int lineLength)
{
    Base64Writer writer(stream, lineLength);
    writer.write({static_cast<char const*>(bytes), std::size_t(std::max(length, 0))});
    writer.finish();
}
