// Copies the text that needs nothing but copying, many characters at a time.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <type_traits>

#ifdef __SSE2__
#include <bit>
#include <emmintrin.h>
#endif

// Printable ASCII is plain, but for up to three characters.
class PlainCharacters
{
public:
    constexpr explicit PlainCharacters(char first = None, char second = None, char third = None)
    {
        std::fill_n(special[0], BlockSize, first);
        std::fill_n(special[1], BlockSize, second);
        std::fill_n(special[2], BlockSize, third);
        for (char c = ' '; c < 0x7F; ++c)
            isPlain[std::size_t(c)] = c != first && c != second && c != third;
    }

    template <class Char>
    bool includes(Char c) const
    {
        const auto code = std::make_unsigned_t<Char>(c);
        return (code <= 0xFF) & isPlain[code & 0xFF];
    }

    // Copies up to the first character that is not plain and gives its position. The copy has room for n
    // bytes.
    template <class Char>
    [[gnu::always_inline]] std::size_t copy(const Char* text, std::size_t n, char* to) const
    {
        // Up to three characters are the first, the middle and the last one: most pieces are so short, and
        // their lengths follow no pattern.
        if (n - 1 < 3) {
            const Char first = text[0], middle = text[n / 2], last = text[n - 1];
            to[0] = char(first);
            to[n / 2] = char(middle);
            to[n - 1] = char(last);
            if (includes(first) & includes(middle) & includes(last)) [[likely]]
                return n;
        }
#ifdef __SSE2__
        if (n - 4 < BlockSize - 4 && (n >= 8 ? copyEnds<8>(text, n, to) : copyEnds<4>(text, n, to)))
            [[likely]]
            return n;
#endif
        return copyLong(text, n, to);
    }

    // The same, but goes on behind what `escape` writes in another way; it says whether it did. Every
    // character may take up to mostForOne bytes, at least a block.
    template <class Char, class Escape>
    std::size_t copyEscaped(const Char* text, std::size_t n, char*& to, Escape escape) const
    {
        std::size_t position = 0;
#ifdef __SSE2__
        // No block waits for what the escapes of the one before do to the place.
        for (; position + 2 * BlockSize <= n; position += BlockSize) {
            const __m128i bytes = load<BlockSize>(text + position);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(to), bytes);
            std::size_t done = 0;
            for (unsigned found = specialIn<true>(bytes); found; found &= found - 1) {
                const std::size_t next = std::size_t(std::countr_zero(found));
                to += next - done;
                if (!escape(text[position + next], to))
                    return position + next;
                done = next + 1;
                _mm_storeu_si128(reinterpret_cast<__m128i*>(to), load<BlockSize>(text + position + done));
            }
            to += BlockSize - done;
        }
#endif
        while (position < n) {
            const std::size_t copied = copy(text + position, n - position, to);
            position += copied;
            to += copied;
            if (position < n && !escape(text[position++], to))
                return position - 1;
        }
        return n;
    }

private:
    template <class Char>
    [[gnu::noinline]] std::size_t copyLong(const Char* text, std::size_t n, char* to) const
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

    static constexpr std::size_t BlockSize = 16;
    static constexpr char None = 0x7F; // is special anyway

#ifdef __SSE2__
    template <bool HasThird, class Char>
    std::size_t copyBlocks(const Char* text, std::size_t n, char* to) const
    {
        for (std::size_t position = 0; position < n; position += BlockSize) {
            // The last block may go over some characters again.
            const std::size_t start = std::min(position, n - BlockSize);
            const __m128i bytes = load<BlockSize>(text + start);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(to + start), bytes);
            if (const unsigned found = specialIn<HasThird>(bytes))
                return start + std::size_t(std::countr_zero(found));
        }
        return n;
    }

    // Copies up to twice so many characters, the first and the last ones of them. Whether all are plain.
    template <std::size_t Count, class Char>
    bool copyEnds(const Char* text, std::size_t n, char* to) const
    {
        const __m128i first = load<Count>(text), last = load<Count>(text + n - Count);
        const __m128i both = Count == 8 ? _mm_unpacklo_epi64(first, last) : _mm_unpacklo_epi32(first, last);
        std::memcpy(to, &first, Count);
        std::memcpy(to + n - Count, &last, Count);
        return (specialIn<true>(both) & ((1u << 2 * Count) - 1)) == 0;
    }

    // A bit for each byte that is not plain.
    template <bool HasThird>
    unsigned specialIn(__m128i bytes) const
    {
        const auto isOneOf = [&](int i) { return _mm_cmpeq_epi8(bytes, load<BlockSize>(special[i])); };
        // One more than 0x7F and than all beyond it is negative, or 0.
        const __m128i outside = _mm_cmplt_epi8(_mm_add_epi8(bytes, _mm_set1_epi8(1)), _mm_set1_epi8(' ' + 1));
        __m128i chosen = _mm_or_si128(isOneOf(0), isOneOf(1));
        if constexpr (HasThird)
            chosen = _mm_or_si128(chosen, isOneOf(2));
        return unsigned(_mm_movemask_epi8(_mm_or_si128(outside, chosen)));
    }

    // So many characters as bytes. Those beyond one byte become 0 or 255, which are not plain either.
    template <std::size_t Count, class Char>
    static __m128i load(const Char* text)
    {
        if constexpr (sizeof(Char) == 1)
            return loadBytes<Count>(text);
        else if constexpr (Count == BlockSize)
            return _mm_packus_epi16(loadBytes<BlockSize>(text), loadBytes<BlockSize>(text + Count / 2));
        else
            return _mm_packus_epi16(loadBytes<2 * Count>(text), _mm_setzero_si128());
    }
    template <std::size_t Count>
    static __m128i loadBytes(const void* bytes)
    {
        if constexpr (Count == 16)
            return _mm_loadu_si128(static_cast<const __m128i*>(bytes));
        else if constexpr (Count == 8)
            return _mm_loadl_epi64(static_cast<const __m128i*>(bytes));
        int word;
        std::memcpy(&word, bytes, sizeof word);
        return _mm_cvtsi32_si128(word);
    }
#endif

    alignas(16) char special[3][BlockSize] = {};
    bool isPlain[256] = {};
};

inline constexpr PlainCharacters PlainOutsideStrings;
inline constexpr PlainCharacters PlainInStrings{'"', '\\'};
inline constexpr PlainCharacters PlainInStringsOfComments{'"', '\\', '*'};
inline constexpr PlainCharacters PlainInFragments{'"', '\\', ' '}; // of linear syntax, outside strings
