#include "Expressions/Text/Base64.h"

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

void Base64Lines::add(std::string_view bytes, std::string& text)
{
    if (!pending.empty()) {
        const std::size_t missing = std::min(3 - pending.size(), bytes.size());
        pending.append(bytes.substr(0, missing));
        bytes.remove_prefix(missing);
        if (pending.size() < 3)
            return;
        addGroups(pending, text);
    }
    const std::size_t whole = bytes.size() - bytes.size() % 3;
    addGroups(bytes.substr(0, whole), text);
    pending = bytes.substr(whole);
}

// Only the last group may be shorter than three bytes.
void Base64Lines::addGroups(std::string_view bytes, std::string& text)
{
    for (; !bytes.empty(); bytes.remove_prefix(std::min<std::size_t>(bytes.size(), 3))) {
        if (lineLength > 0 && column + 4 > lineLength) {
            text += lineEnd;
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
}

void Base64Lines::finish(std::string& text)
{
    addGroups(pending, text);
    pending.clear();
}

int Base64Reader::nextCharacter()
{
    if (rest.empty())
        return -1;
    const int character = std::uint8_t(rest.front());
    rest.remove_prefix(1);
    return character;
}

void Base64Reader::putBack(int character)
{
    if (character >= 0)
        rest = {rest.data() - 1, rest.size() + 1};
}

// The next six bits; -1 at the end.
int Base64Reader::nextValue()
{
    for (;;) {
        const int c = nextCharacter();
        if (const int value = Base64Value(c); value >= 0)
            return value;
        if (c == ' ' || c == '\t' || c == '\r' || c == '\n')
            continue;
        if (c == '\\') {
            const int next = nextCharacter();
            if (next == '\n' || next == '\r' || next == 'n')
                continue;
            putBack(next);
        }
        if (c != '=')
            putBack(c);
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
    bits <<= 6 * (4 - count);
    for (int i = 0; i < 3; ++i)
        group[i] = std::uint8_t(bits >> (16 - 8 * i));
    taken = 0;
    available = std::max(count - 1, 0);
    return available > 0;
}

// Whole groups of a text in memory are taken at once.
std::size_t Base64Reader::readGroups(std::span<std::uint8_t> room)
{
    std::size_t count = 0;
    for (; count + 3 <= room.size() && rest.size() >= 4; count += 3) {
        const auto value = [&](std::size_t i) { return int(Values[std::uint8_t(rest[i])]); };
        const int bits = value(0) << 18 | value(1) << 12 | value(2) << 6 | value(3);
        if (bits < 0)
            break;
        room[count] = std::uint8_t(bits >> 16);
        room[count + 1] = std::uint8_t(bits >> 8);
        room[count + 2] = std::uint8_t(bits);
        rest.remove_prefix(4);
    }
    return count;
}

std::size_t Base64Reader::read(std::span<std::uint8_t> room)
{
    std::size_t count = 0;
    while (count < room.size() && (taken < available || readGroup())) {
        room[count++] = group[taken++];
        if (taken == available && !hasEnded)
            count += readGroups(room.subspan(count));
    }
    return count;
}
