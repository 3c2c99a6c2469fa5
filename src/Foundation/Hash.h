// The mixing hashes behind the program's tables. No file, link or caller may depend on their values.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

// For small numbers. Neighbours get neighbouring hashes, so that walks over them stay in the cache, and the
// golden ratio spreads any stride.
constexpr std::uint32_t HashWord(std::uint64_t word)
{
    return std::uint32_t(((word + (word >> 32)) * 0x19E3779B9) >> 32);
}

// Most objects lie 32 bytes apart or more.
inline std::uint32_t HashAddress(void const* address)
{
    return HashWord(reinterpret_cast<std::uintptr_t>(address)) >> 5;
}

// Folds one more word into the hash of those before.
constexpr std::uint64_t MixHash(std::uint64_t hash, std::uint64_t word)
{
    const auto product =
        static_cast<unsigned __int128>(hash ^ 0x9E3779B97F4A7C15) * (word ^ 0xE7037ED1A0B428DB);
    return std::uint64_t(product) ^ std::uint64_t(product >> 64);
}

// Differs from run to run, with the place where the program stands: so nobody can write a file whose texts
// all have the same hash.
inline std::uint64_t HashSeed()
{
    static constexpr char place = 0;
    return reinterpret_cast<std::uintptr_t>(&place) * 0x9E3779B97F4A7C15;
}

inline std::uint32_t HashBytes(void const* data, std::size_t size)
{
    const auto word = [bytes = static_cast<unsigned char const*>(data),
                       seed = HashSeed()](std::size_t at, std::size_t width) {
        std::uint64_t value = 0;
        std::memcpy(&value, bytes + at, width);
        return value ^ seed;
    };
    std::uint64_t hash = size;
    std::size_t at = 0;
    for (; at + 8 < size; at += 8)
        hash = MixHash(hash, word(at, 8));
    // The last words may overlap, which spares a loop over single bytes.
    if (size >= 8)
        hash = MixHash(hash, word(size - 8, 8));
    else if (size >= 4)
        hash = MixHash(hash, word(0, 4) | word(size - 4, 4) << 32);
    else if (size > 0)
        hash = MixHash(hash, word(0, 1) | word(size / 2, 1) << 8 | word(size - 1, 1) << 16);
    return std::uint32_t(hash >> 32);
}
