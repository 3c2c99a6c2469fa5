// The characters of expression text by what they begin, and fast ways over runs of them. All of these may
// read up to TextPadding bytes behind a text; its readers see to it that they are there, and that the first
// is 0.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

inline constexpr int TextPadding = 32;

enum class TextClass : std::uint8_t
{
    Operator, // or nothing that text may hold
    Blank,
    LineEnd,
    Letter,
    Digit,
    Quote,
    Open,
    Close,
    Comma,
    Escape, // a backslash or a byte beyond ASCII: what it begins depends on the character
    End
};

inline constexpr std::array<TextClass, 256> TextClasses = [] {
    std::array<TextClass, 256> classes{};
    const auto set = [&](char const* characters, TextClass textClass) {
        for (; *characters; ++characters)
            classes[std::uint8_t(*characters)] = textClass;
    };
    set(" \t\f", TextClass::Blank);
    set("\n\r", TextClass::LineEnd);
    set("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz$`", TextClass::Letter);
    set("0123456789", TextClass::Digit);
    set("\"", TextClass::Quote);
    set("{([", TextClass::Open);
    set("})]", TextClass::Close);
    set(",", TextClass::Comma);
    set("\\", TextClass::Escape);
    for (int c = 128; c < 256; ++c)
        classes[std::size_t(c)] = TextClass::Escape;
    classes[0] = TextClass::End;
    return classes;
}();

inline TextClass ClassOf(char c)
{
    return TextClasses[std::uint8_t(c)];
}
inline bool IsNameCharacter(char c)
{
    return ClassOf(c) == TextClass::Letter || ClassOf(c) == TextClass::Digit;
}

// Sixteen bytes at once. Each test gives a mask with a bit for every byte that passes.
class TextBlock
{
public:
    static constexpr int size = 16;

#ifdef __SSE2__
    explicit TextBlock(char const* at) : bytes(_mm_loadu_si128(reinterpret_cast<__m128i const*>(at)))
    {}
    void copyTo(char* to) const
    {
        _mm_storeu_si128(reinterpret_cast<__m128i*>(to), bytes);
    }

    // A quote, a backslash, a carriage return, or a byte beyond ASCII.
    unsigned stringEnds() const
    {
        const __m128i found = _mm_or_si128(equal('"'), _mm_or_si128(equal('\\'), equal('\r')));
        return mask(_mm_or_si128(found, bytes));
    }
    // Anything but letters, digits, "$" and backquotes.
    unsigned nameEnds() const
    {
        const __m128i lower = _mm_or_si128(bytes, _mm_set1_epi8(0x20));
        const __m128i letter = _mm_and_si128(_mm_cmpgt_epi8(lower, _mm_set1_epi8('a' - 1)),
                                             _mm_cmplt_epi8(lower, _mm_set1_epi8('z' + 1)));
        const __m128i digit = _mm_and_si128(_mm_cmpgt_epi8(bytes, _mm_set1_epi8('0' - 1)),
                                            _mm_cmplt_epi8(bytes, _mm_set1_epi8('9' + 1)));
        const __m128i name = _mm_or_si128(_mm_or_si128(letter, digit), _mm_or_si128(equal('$'), equal('`')));
        return ~mask(name) & 0xFFFF;
    }

private:
    __m128i equal(char c) const
    {
        return _mm_cmpeq_epi8(bytes, _mm_set1_epi8(c));
    }
    static unsigned mask(__m128i found)
    {
        return unsigned(_mm_movemask_epi8(found));
    }

    __m128i bytes;
#else
    explicit TextBlock(char const* at)
    {
        std::memcpy(bytes, at, size);
    }
    void copyTo(char* to) const
    {
        std::memcpy(to, bytes, size);
    }

    unsigned stringEnds() const
    {
        return maskOf([](char c) { return c == '"' || c == '\\' || c == '\r' || c < 0; });
    }
    unsigned nameEnds() const
    {
        return maskOf([](char c) { return !IsNameCharacter(c); });
    }

private:
    template <class Test>
    unsigned maskOf(Test test) const
    {
        unsigned mask = 0;
        for (int i = 0; i < size; ++i)
            mask |= unsigned(test(bytes[i])) << i;
        return mask;
    }

    char bytes[size];
#endif
};
