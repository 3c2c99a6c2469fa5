// Copies the text that needs nothing but copying, many characters at a time.
#pragma once

#include <algorithm>
#include <cstddef>

#ifdef __SSE2__
#include <bit>
#include <emmintrin.h>
#endif

// Printable ASCII is plain, but for up to three characters.
class PlainText
{
public:
    constexpr explicit PlainText(char first = None, char second = None, char third = None)
    {
        std::fill_n(special[0], BlockSize, first);
        std::fill_n(special[1], BlockSize, second);
        std::fill_n(special[2], BlockSize, third);
    }

    template <class Char>
    bool includes(Char c) const
    {
        return c >= ' ' && c < 0x7F && c != Char(special[0][0]) && c != Char(special[1][0]) &&
               c != Char(special[2][0]);
    }

    // Copies up to the first character that is not plain and gives its position. The copy has room for n
    // bytes.
    template <class Char>
    std::size_t copy(const Char* text, std::size_t n, char* to) const
    {
#ifdef __SSE2__
        if (n >= BlockSize)
            return special[2][0] == None ? copyBlocks<false>(text, n, to) : copyBlocks<true>(text, n, to);
#endif
        std::size_t position = 0;
        for (; position < n && includes(text[position]); ++position)
            to[position] = char(text[position]);
        return position;
    }

private:
    static constexpr std::size_t BlockSize = 16;
    static constexpr char None = 0x7F; // is special anyway

#ifdef __SSE2__
    template <bool HasThird, class Char>
    std::size_t copyBlocks(const Char* text, std::size_t n, char* to) const
    {
        const __m128i first = load(special[0]), second = load(special[1]), third = load(special[2]);
        for (std::size_t position = 0; position < n; position += BlockSize) {
            // The last block may go over some characters again.
            const std::size_t start = std::min(position, n - BlockSize);
            const __m128i bytes = load(text + start);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(to + start), bytes);
            // One more than 0x7F and than all beyond it is negative, or 0.
            const __m128i outside =
                _mm_cmplt_epi8(_mm_add_epi8(bytes, _mm_set1_epi8(1)), _mm_set1_epi8(' ' + 1));
            __m128i chosen = _mm_or_si128(_mm_cmpeq_epi8(bytes, first), _mm_cmpeq_epi8(bytes, second));
            if constexpr (HasThird)
                chosen = _mm_or_si128(chosen, _mm_cmpeq_epi8(bytes, third));
            if (const unsigned found = unsigned(_mm_movemask_epi8(_mm_or_si128(outside, chosen))))
                return start + std::size_t(std::countr_zero(found));
        }
        return n;
    }

    static __m128i load(const char* text)
    {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(text));
    }
    // Characters beyond one byte become 0 or 255, which are not plain either.
    static __m128i load(const char16_t* text)
    {
        const auto* const halves = reinterpret_cast<const __m128i*>(text);
        return _mm_packus_epi16(_mm_loadu_si128(halves), _mm_loadu_si128(halves + 1));
    }
#endif

    alignas(16) char special[3][BlockSize] = {};
};

inline constexpr PlainText PlainOutsideStrings;
inline constexpr PlainText PlainInStrings{'"', '\\'};
inline constexpr PlainText PlainInStringsOfComments{'"', '\\', '*'};
inline constexpr PlainText PlainInFragments{'"', '\\', ' '}; // of linear syntax, outside strings
