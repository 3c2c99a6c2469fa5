// bench on canvas
// A large bitmap in the program's raster format, beside a plain copy of its pixels.
#include "Bench.h"

#include "Images/QGF.h"

#include <cstring>
#include <random>
#include <vector>

namespace {

constexpr int Side = 4000;

void fillRows(Bitmap& bitmap, std::uint32_t (*pixel)(int x, int y))
{
    const PixelRows rows = RowsOfBitmap(*bitmap.pixels);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x)
            PixelLayout<32>::put(rows.row(y), std::size_t(x), pixel(x, y));
}

void measure(std::string const& what, std::uint32_t (*pixel)(int x, int y))
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(Side, Side, true);
    fillRows(*bitmap, pixel);
    const std::uint8_t* const pixels = bitmap->pixels->row(0);
    const std::size_t size = std::size_t(Side) * Side * 4;
    std::vector<std::uint8_t> copy(size), encoded(size + size / 50);

    std::size_t length = 0;
    const auto encode = [&] {
        length = 0;
        WriteQGF(
            [&](std::span<const std::uint8_t> block) {
                std::memcpy(encoded.data() + length, block.data(), block.size());
                length += block.size();
            },
            bitmap.get());
    };
    const auto decode = [&] {
        std::size_t at = 0;
        QGFReader reader([&](std::span<std::uint8_t> room) {
            const std::size_t part = std::min(room.size(), length - at);
            std::memcpy(room.data(), encoded.data() + at, part);
            at += part;
            return part;
        });
        reader.read(PixelBuffer::LongestSide);
        bench::keep(reader.takeBitmap());
    };
    const auto plainCopy = [&] {
        std::memcpy(copy.data(), pixels, size);
        bench::keep(copy[size / 2]);
    };
    const auto copyToNewBitmap = [&] {
        const CountedRef<PixelBuffer> made = PixelBuffer::create(Side, Side, true);
        std::memcpy(made->row(0), pixels, size);
        bench::keep(made->row(0)[size / 2]);
    };
    bench::compare("write " + what + ", 4000 x 4000, to a copy", 4, encode, plainCopy);
    bench::compare("read " + what + " into a new bitmap, to a copy", 4, decode, copyToNewBitmap);
}

}

int main()
{
    measure("a drawing", [](int x, int y) { return (x / 97 + y / 31) % 5 ? 0xFFFFFFFFu : 0xFF203040u; });
    measure("a gradient", [](int x, int y) { return 0xFF000000u | std::uint32_t(x / 16 << 8 | y / 16); });
    measure("a photograph",
            [](int x, int y) { return 0xFF000000u | std::uint32_t(x * 2654435761u ^ y * 40503u) >> 8; });
}
