// The one form of a token, in memory, in files and between processes: a first byte that names the kind, a
// length or a small number, and its contents. All numbers are little-endian.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

enum class TokenKind : char
{
    Function = 'F',    // argument count; the head and the arguments follow as tokens
    Symbol = '#',      // a name in link text
    ByteString = '"',  // a string whose characters are all below 256
    WideString = 'U',  // any other string, 16 bits a character
    Integer = '+',     // one of 64 bits: 0, -1, 1, -2… as 0, 1, 2, 3…
    LongInteger = 'I', // its decimal digits
    Real = '*',        // a double
    PreciseReal = 'R', // the text of any other real
    Array = 'A',       // element kind, depth, dimensions, elements
};

inline constexpr int LongestVarint = 10;
inline constexpr int DeepestArray = 64;
inline constexpr int LongestTokenHead = 3 + DeepestArray * LongestVarint;
inline constexpr std::int64_t LongestSymbol = 65'535;
inline constexpr std::int64_t MostElements = 0x7FFFFFFF; // characters, arguments, numbers in an array
// Contents from this size on stand in a block of their own, aligned and shared.
inline constexpr std::uint64_t OwnBlockSize = 4096;

// What a token says of itself before its contents begin.
struct TokenHead
{
    TokenKind kind;
    std::uint32_t length;   // in bytes, with the first one
    std::uint64_t number;   // arguments, characters, elements, or the bits of a number
    std::uint64_t contents; // in bytes

    std::uint64_t following() const { return kind == TokenKind::Function ? number + 1 : 0; }
    bool hasOwnBlock() const { return contents >= OwnBlockSize; }
};

enum class HeadReading
{
    Whole,
    Cut,
    Damaged,
    TooLarge
};

HeadReading ReadLongVarint(const char*& at, const char* end, std::uint64_t& value);
inline HeadReading ReadVarint(const char*& at, const char* end, std::uint64_t& value)
{
    if (end - at >= 2) {
        value = static_cast<unsigned char>(at[0]);
        if (value < 0x80) {
            at += 1;
            return HeadReading::Whole;
        }
        if (at[1] >= 0) {
            value += std::uint64_t(at[1] - 1) * 0x80;
            at += 2;
            return HeadReading::Whole;
        }
    }
    return ReadLongVarint(at, end, value);
}

HeadReading ReadRareTokenHead(const char* at, const char* end, TokenHead& head);

// Reads the head of the token at `at`. With anything but Whole, nothing of it may be used.
inline HeadReading ReadTokenHead(const char* const start, const char* end, TokenHead& head)
{
    if (start == end)
        return HeadReading::Cut;
    head.kind = TokenKind(*start);
    const bool isCommon = head.kind == TokenKind::Integer || head.kind == TokenKind::Symbol ||
                          head.kind == TokenKind::Function || head.kind == TokenKind::ByteString;
    if (!isCommon)
        return ReadRareTokenHead(start, end, head);
    const char* at = start + 1;
    const HeadReading reading = ReadVarint(at, end, head.number);
    head.length = std::uint32_t(at - start);
    head.contents = head.kind == TokenKind::Symbol || head.kind == TokenKind::ByteString ? head.number : 0;
    const bool isTooLarge = head.number > std::uint64_t(MostElements) && head.kind != TokenKind::Integer;
    return reading == HeadReading::Whole && isTooLarge ? HeadReading::TooLarge : reading;
}

// The same for a token that is known to be there: the bound falls away.
inline void ReadStoredTokenHead(const char* at, TokenHead& head)
{
    ReadTokenHead(at, at + LongestTokenHead, head);
}

inline char* WriteVarint(char* at, std::uint64_t value)
{
    for (; value >= 0x80; value >>= 7)
        *at++ = char(value | 0x80);
    *at++ = char(value);
    return at;
}

constexpr std::uint64_t EncodeSigned(std::int64_t value)
{
    return std::uint64_t(value) << 1 ^ std::uint64_t(value >> 63);
}
constexpr std::int64_t DecodeSigned(std::uint64_t bits)
{
    return std::int64_t(bits >> 1 ^ (0 - (bits & 1)));
}

// A value at any address.
template <class T>
T ReadUnaligned(const void* at)
{
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}
