// Rows of pixels in memory, of any depth that images come in.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

struct PixelRows
{
    std::uint8_t* top = nullptr;
    std::size_t stride = 0;
    int width = 0;
    int height = 0;
    int depth = 32; // 1, 2, 4, 8, 16, 24 or 32 bits a pixel

    std::uint8_t* row(int y) const { return top + std::size_t(y) * stride; }
};

// Where a pixel lies in its row. Several pixels to a byte begin with the most significant bits, 16 and 24
// bits with the most significant byte; 32 bits are one word of the machine.
template <int depth>
struct PixelLayout
{
    static constexpr int PerByte = depth < 8 ? 8 / depth : 1;
    static constexpr int Bytes = depth < 8 ? 1 : depth / 8;
    static constexpr std::uint32_t Mask = ~std::uint32_t(0) >> (32 - depth);

    static std::uint32_t get(const std::uint8_t* row, std::size_t x)
    {
        if constexpr (depth < 8) {
            return row[x / PerByte] >> shift(x) & Mask;
        } else if constexpr (depth == 32) {
            std::uint32_t value;
            std::memcpy(&value, row + 4 * x, sizeof value);
            return value;
        } else {
            std::uint32_t value = 0;
            for (int i = 0; i < Bytes; ++i)
                value = value << 8 | row[Bytes * x + i];
            return value;
        }
    }

    static void put(std::uint8_t* row, std::size_t x, std::uint32_t value)
    {
        if constexpr (depth < 8) {
            std::uint8_t& byte = row[x / PerByte];
            byte = std::uint8_t((byte & ~(Mask << shift(x))) | (value & Mask) << shift(x));
        } else if constexpr (depth == 32) {
            std::memcpy(row + 4 * x, &value, sizeof value);
        } else {
            for (int i = Bytes; i-- > 0; value >>= 8)
                row[Bytes * x + i] = std::uint8_t(value);
        }
    }

private:
    static int shift(std::size_t x) { return int(PerByte - 1 - x % PerByte) * depth; }
};

// Words of the machine to and from bytes that begin with the most significant one.
inline void CopyBigEndianWords(std::uint8_t* to, const std::uint8_t* from, int count)
{
    if constexpr (std::endian::native == std::endian::big) {
        std::memmove(to, from, std::size_t(count) * 4);
        return;
    }
    // Four at once, as halves that change places and turn.
    using Halves [[gnu::vector_size(16)]] = std::uint16_t;
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        Halves words;
        std::memcpy(&words, from + 4 * i, sizeof words);
        words = __builtin_shufflevector(words, words, 1, 0, 3, 2, 5, 4, 7, 6);
        words = words << 8 | words >> 8;
        std::memcpy(to + 4 * i, &words, sizeof words);
    }
    for (; i < count; ++i) {
        std::uint32_t word;
        std::memcpy(&word, from + 4 * i, 4);
        word = __builtin_bswap32(word);
        std::memcpy(to + 4 * i, &word, 4);
    }
}

inline void FillWords(std::uint8_t* to, std::uint32_t word, int count)
{
    for (int i = 0; i < count; ++i)
        std::memcpy(to + 4 * i, &word, 4);
}

// Calls `use` with the layout of the depth; false for a depth that no image has.
template <class Use>
bool WithPixelLayout(int depth, Use use)
{
    switch (depth) {
    case 1:
        use(PixelLayout<1>());
        return true;
    case 2:
        use(PixelLayout<2>());
        return true;
    case 4:
        use(PixelLayout<4>());
        return true;
    case 8:
        use(PixelLayout<8>());
        return true;
    case 16:
        use(PixelLayout<16>());
        return true;
    case 24:
        use(PixelLayout<24>());
        return true;
    case 32:
        use(PixelLayout<32>());
        return true;
    }
    return false;
}
